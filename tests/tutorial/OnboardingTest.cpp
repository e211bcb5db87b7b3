// A new player's first minutes, by real touches, with all that can happen to him.
#include "base/Random.h"
#include "core/dialogs/ModalConnectionError.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeRow.h"
#include "engine/system/Screen.h"
#include "engine/ui/Image.h"
#include "main_screen/arrival/MainQueue.h"
#include "match/board/GameBoardManager.h"
#include "match/computer/AITurnManager.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/challenges/ModalP2PChallenge.h"
#include "match_screen/controls/SharedPlayerUI.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"
#include "support/Neighbour.h"
#include "support/Newcomer.h"
#include "tutorial/engine/Tutorial.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/speech/SharedTutorialDialog.h"

namespace {
// Holds one app with its server and one newcomer who plays on it. The newcomer is built from the
// game, so the game has to be declared first; it is then also destroyed last.
class Onboarding : public testing::Test {
 protected:
  // Lets the newcomer play to the end, with atNewStep called on the way, then checks that the
  // story has given everything back: no veil or cutscene, words may be submitted, the computer's
  // thinking time is -1 again. Last it opens the gift dialog and waits for the spells. A fatal
  // failure in here leaves only this function, so the calling test still runs its remaining lines.
  void playThrough(const std::function<void()>& atNewStep = {}) {
    ASSERT_NO_FATAL_FAILURE(he.playThrough(atNewStep));
    EXPECT_FALSE(Scene::First<TutorialBlock>() || Scene::Find("sharedTutorialCutscene"));
    EXPECT_TRUE(*SharedPlayerUI::AllowSubmit);
    EXPECT_EQ(*AITurnManager::ThinkingTime, -1);
    const Map personal = game.backend.row(game.me(), "personal");
    EXPECT_EQ(personal["mainTutorial"], 1);
    EXPECT_EQ(personal["in_room"], "0");
    game.await([this] {  // a stray tap may have asked what one of the gifts is
      he.act();
      return RealGame::CanTouch("modalFreebie/buttons");
    });
    game.touch("modalFreebie/buttons");
    game.await([] { return Game::Me->getRowSet("spells").sum("amount") >= 8; });
    game.await([] { return !Scene::First<SharedTutorialDialog>(); }, 1);
  }

  // At every ninth step; EVERY_STEP=1 leaves none out.
  void playThroughDespite(const std::function<void()>& mishap) {
    // The count starts at 0 with each play-through, so mishaps come at steps 9, 18, 27 and so on.
    // EVERY_STEP only has to be set; even EVERY_STEP=0 leaves none out.
    playThrough([&, met = 0]() mutable {
      if (++met % 9 == 0 || getenv("EVERY_STEP")) mishap();
    });
  }

  RealGame game;
  Newcomer he{game};
};

// PICTURES=1920 or 2340, the height of the screen, shows all that he sees.
TEST_F(Onboarding, ANewcomerFreesTheOwl) {
  if (const char* height = getenv("PICTURES")) game.screen(1080, float(atof(height)));
  // The unclosed tag must reach the server as plain characters, which the users row shows below.
  he.name = "Mira <b>Moon";
  he.readingTime = 3;
  playThrough([this] {
    const auto board = Context::Get<GameBoardManager>();
    // Outside a match there is no board, hence the null check before the question.
    if (board && board->isForceGhosting()) {
      EXPECT_FALSE(RealGame::CanTouch("sharedScoreboard/settings"));
    }
    if (const Node* hand = Scene::Find("sharedTutorialSpellDrag")) {
      // The hand demonstrates the first slot, so its card must carry that spell's picture.
      const auto spell = Context::Get<LocalPlayerManager>()->lowerPlayer().spellSlots()[0]->spell;
      EXPECT_EQ(hand->find("container/card")->need<Image>().sprite(),
                spell->type->getSprite("sprite"));
    }
    // Once the owl is out of its cage the chat may show; the 0 then makes the check pass without
    // looking at the chat.
    const bool isCaged = Scene::Find("sharedTutorialCutscene/owl/sitting");
    EXPECT_EQ(isCaged ? game.alpha("sharedChatClient") : 0, 0) << "nobody chats in the story";
  });
  EXPECT_LT(he.firstTurn - RealGame::Noon, 50);
  EXPECT_EQ(game.backend.row(game.me(), "users")["name"], "Mira <b>Moon");
  EXPECT_EQ(game.backend.row(game.me(), "stats", "wins")["c"], 2);
  EXPECT_EQ(game.backend.row(game.me(), "stats", "spells")["c"], 1);
  EXPECT_EQ(game.backend.count("WingiftTutorial"), 1);
  EXPECT_EQ(game.backend.count("GameInspire"), 0);

  // The server now holds mainTutorial 1, as playThrough has checked, so a second login must not
  // begin the story again.
  game.launch();
  game.touch("guest");
  game.await([] { return Context::Get<MainQueue>() != nullptr; });
  game.run(1);
  EXPECT_FALSE(Tutorial::Playing("mainTutorial"));
}

// He finds no words and lets his time run out, yet must get through. The first line of each step
// is collected, and the two consolations must be among them.
TEST_F(Onboarding, HeMayLoseBothMatchesAndLetTheClockRunOut) {
  he.findsWords = he.playsOnTime = false;
  std::string told;
  playThrough([&] {
    const auto script = Tutorial::Playing("mainTutorial");
    told += script->steps()[size_t(he.lastStep)]["dialogs"].at(0).text();
  });
  for (const char* line : {"No win this time", "No win, but"})
    EXPECT_NE(told.find(line), told.npos) << line;
  EXPECT_EQ(game.backend.row(game.me(), "stats", "plays")["c"], 2);
  // Without a win the stat may be missing altogether, so no number counts as 0 too.
  EXPECT_EQ(game.backend.row(game.me(), "stats", "wins")["c"].toInt().value_or(0), 0);
}

TEST_F(Onboarding, AfterARestartTheStoryGoesOnWithItsChapter) {
  playThroughDespite([this] { game.launch(he.lastStep % 2 ? 5 : 900); });
  // Undisturbed, the story takes two matches; the bound leaves room for two more begun after
  // restarts.
  EXPECT_LE(game.backend.row(game.me(), "stats", "plays")["c"].toInt(), 4);
}

TEST_F(Onboarding, AfterALostMatchTheNewSceneHasItsLocks) {
  game.await([] { return Scene::Find("guest") != nullptr; });
  game.give("personal", "", {{"seen_chapter2", 1}});
  while (!Tutorial::Playing("mainTutorial")) he.act(), he.wait(0.2f);
  Game::reloadScene("contextMain");
  game.run(1);  // the old scene has gone
  game.await("lock1", 5);
  game.await("sharedTutorialCutscene/ambervale", 5);
}

TEST_F(Onboarding, ItOutlastsACutConnection) {
  playThroughDespite([this] { game.backend.cutSockets(); });
}

TEST_F(Onboarding, ItOutlastsAServerThatIsGoneForAWhile) {
  playThroughDespite([this] {
    // Goes first, or the app could reconnect between the cut and the outage.
    game.backend.reachable = false;
    game.backend.cutSockets();
    he.act();
    he.wait(20);
    // While he is being asked for his name these checks are skipped. Otherwise there must be a
    // single error dialog, not a pile of them, with the story hidden behind it and the retry
    // button within reach.
    if (Scene::Find("modalConnectionError") && !Scene::Find("modalSetField")) {
      EXPECT_EQ(Scene::All<ModalConnectionError>().size(), 1u);
      EXPECT_TRUE(RealGame::CanTouch("modalConnectionError/buttons/retry"));
      EXPECT_EQ(game.alpha("sharedTutorialCutscene"), 0);
    }
    game.backend.reachable = true;
  });
}

TEST_F(Onboarding, ItOutlastsWildTapping) {
  Random random(7);
  auto anywhere = [&] {
    return Vector{float(random.real(0, Screen::Width)), float(random.real(0, Screen::Height))};
  };
  playThrough([&] {
    for (int i = 0; i < 12; ++i) {
      // Of the twelve gestures those with i = 0, 3, 6 and 9 are drags to a second point; the other
      // eight stay where they began and are taps. The fixed seed repeats the same points.
      const Vector from = anywhere(), to = i % 3 ? from : anywhere();
      Table(game).carry(from, to);
      game.lift();
    }
  });
}

TEST_F(Onboarding, AFriendsChallengeIsDeclinedForHim) {
  while (!Scene::Find("DialogTapBlocker")) he.act(), he.wait(0.2f);
  Neighbour host(game, "Marisol");
  host.connect();
  // Carries the current version, so that an outdated one cannot be the reason for the decline.
  host.tell({{"c", "p2p"},
             {"cmd", "P2P"},
             {"to", std::to_string(game.me())},
             {"room", std::string(32, 'a')},
             {"region", "eu"},
             {"v", ModalP2PChallenge::Version}});
  game.run(1);
  EXPECT_FALSE(Scene::First<ModalP2PChallenge>());
  EXPECT_EQ(host.last("p2p")["cmd"], "P2PDecline");
}

TEST_F(Onboarding, ItsEndIsToldAgainUntilTheServerHasIt) {
  game.await([] { return Scene::Find("guest") != nullptr; });
  game.give("personal", "", {{"seen_chapter3", 1}});
  game.backend.next("TutorialSeen", RealServer::Trouble::Refusal, 2);
  game.give("personal", "", {{"in_room", "0"}});
  playThrough();
  // Two refusals and the one that gets through make three.
  EXPECT_EQ(game.backend.count("TutorialSeen"), 3);
}
}  // namespace
