// A new player's first minutes, by real touches, with all that can happen to him.
#include <set>

#include "base/Random.h"
#include "core/dialogs/ModalConnectionError.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/system/Screen.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Interface.h"
#include "main_screen/arrival/MainQueue.h"
#include "match/board/GameBoardManager.h"
#include "match/computer/AITurnManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/TurnTimeManager.h"
#include "match_screen/controls/SharedPlayerUI.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"
#include "support/Table.h"
#include "tutorial/engine/Tutorial.h"
#include "tutorial/guides/TutorialArrow.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/speech/SharedTutorialDialog.h"

namespace {
class Onboarding : public testing::Test {
 protected:
  Onboarding() {
    game.withTutorials = true;
    game.launch();
  }

  // Does what the screen asks for, until the main screen is his. `atNewStep` runs when he first sees a step wait.
  void playThrough(const std::function<void(int step)>& atNewStep = {}) {
    std::set<int> seen;
    for (double since = Clock::App().utc; !Scene::Find("modalFreebie");) {
      if (auto script = Tutorial::Playing("mainTutorial"); script && seen.insert(script->playingStep()).second) {
        lastStep = script->playingStep();
        script = nullptr;
        if (atNewStep) atNewStep(lastStep);
        since = Clock::App().utc;
      }
      if (Clock::App().utc - since > 900 || HasFailure()) {
        game.picture("gave_up.png");
        FAIL() << "He gets no further than step " << lastStep << "; see build/pictures/gave_up.png";
      }
      act();
      wait(0.2f);
    }
    expectFreedom();
  }

  void wait(float seconds) { game.frame(int(seconds * 15), 1.0f / 15); }

  static bool reachable(const char* path) {
    const Node* target = Scene::Find(path);
    if (!target) return false;
    const auto under = Interface::Under(target->toScreen());
    return !under.empty() && under.front()->below(*target);
  }

  void act() {
    EXPECT_FALSE(Scene::Find("sharedPreMinigame"));
    for (const char* button : {"accept", "guest", "modalConnectionError/buttons/retry", "modalMessage/buttons/okay",
                               "modalInspiration/close", "modalSettingsInGame/close", "modalConfirm/buttons/cancel"})
      if (reachable(button)) return look(), game.tap(button);
    if (reachable("modalSetField/buttons/save")) {
      if (InputField* input = InputField::Focused()) input->insert("Mira <b>Moon");
      return look(), game.tap("modalSetField/buttons/save");
    }
    if (!MonoModal::OpenModals().empty()) return;
    if (Scene::Find("DialogTapBlocker")) return wait(readingTime), look(), game.tap(Vector{540, 900});
    if (Ref<TutorialArrow> arrow = Scene::First<TutorialArrow>()) {
      wait(1);
      if (arrow) look(), game.tap(arrow->node().toScreen());
      return;
    }
    auto turns = Context::Get<LocalTurnManager>();
    if (turns && turns->isMyTurn() && !turns->restrictTileMovement() && reachable("submitArea/submit")) playTurn();
  }

  void playTurn() {
    const Ref<LocalTurnManager> turns = Context::Get<LocalTurnManager>();
    if (!firstTurn) firstTurn = Clock::App().utc;
    if (!playsOnTime && Context::Get<TurnTimeManager>()->timersActive()) return;
    wait(2.5f);
    if (!turns || !reachable("submitArea/submit")) return;
    look();
    if (Scene::Find("sharedTutorialSpellDrag"))
      return table.drag(table.me().spellSlots()[0]->spell->visual->node().toScreen(), Table::At(table.cell(4, 4)));
    if (Context::Get<GameBoardManager>()->isForceGhosting()) {
      table.lay("MOON", 2, 4, Table::Down);
      wait(1), look();
    } else if (!findsWords) {
      return turns->forceOutOfTime();
    } else {
      turns->recallTiles(false);
      wait(1);
      if (!table.layBestMove()) return;  // the coach or the clock ends it
    }
    if (reachable("submitArea/submit")) game.tap("submitArea/submit");
  }

  void expectFreedom() {
    EXPECT_FALSE(Scene::First<TutorialBlock>() || Scene::Find("sharedTutorialCutscene"));
    EXPECT_TRUE(*SharedPlayerUI::AllowSubmit);
    EXPECT_EQ(*AITurnManager::ThinkingTime, -1);
    const Map personal = game.backend.row(game.me(), "personal");
    EXPECT_EQ(personal["mainTutorial"], 1);
    EXPECT_EQ(personal["in_room"], "0");
    game.touch("modalFreebie/buttons");
    game.await([] { return Game::Me->getRowSet("spells").sum("amount") >= 8; });
    game.await([] { return !Scene::First<SharedTutorialDialog>(); }, 1);
  }

  void look() {
    if (getenv("PICTURES")) game.picture("onboarding_" + std::to_string(++pictures) + ".png");
  }

  // At every ninth step; EVERY_STEP=1 leaves none out.
  void playThroughDespite(const std::function<void()>& mishap) {
    playThrough([&, met = 0](int) mutable {
      if (++met % 9 == 0 || getenv("EVERY_STEP")) mishap();
    });
  }

  RealGame game;
  Table table{game};
  float readingTime = 0;
  bool findsWords = true, playsOnTime = true;
  double firstTurn = 0;
  int lastStep = -1, pictures = 100;
};

// PICTURES=1920 or 2340, the height of the screen, shows all that he sees.
TEST_F(Onboarding, ANewcomerFreesTheOwl) {
  if (const char* height = getenv("PICTURES")) game.screen(1080, float(atof(height)));
  readingTime = 3;
  playThrough();
  EXPECT_LT(firstTurn - RealGame::Noon, 50);
  EXPECT_EQ(game.backend.row(game.me(), "users")["name"], "Mira <b>Moon");
  EXPECT_EQ(game.backend.row(game.me(), "stats", "wins")["c"], 2);
  EXPECT_EQ(game.backend.count("WingiftTutorial"), 1);
  EXPECT_EQ(game.backend.count("GameInspire"), 0);

  game.launch();
  game.touch("guest");
  game.await([] { return Context::Get<MainQueue>() != nullptr; });
  game.run(1);
  EXPECT_FALSE(Tutorial::Playing("mainTutorial"));
}

TEST_F(Onboarding, HeMayLoseBothMatchesAndLetTheClockRunOut) {
  findsWords = playsOnTime = false;
  playThrough();
  EXPECT_EQ(game.backend.row(game.me(), "stats", "plays")["c"], 2);
  EXPECT_EQ(game.backend.row(game.me(), "stats", "wins")["c"].toInt().value_or(0), 0);
}

TEST_F(Onboarding, AfterARestartTheStoryGoesOnWithItsChapter) {
  playThroughDespite([this] { game.launch(lastStep % 2 ? 5 : 900); });
  EXPECT_LE(game.backend.row(game.me(), "stats", "plays")["c"].toInt(), 4);
}

TEST_F(Onboarding, ItOutlastsACutConnection) {
  playThroughDespite([this] { game.backend.cutSockets(); });
}

TEST_F(Onboarding, ItOutlastsAServerThatIsGoneForAWhile) {
  playThroughDespite([this] {
    game.backend.reachable = false;
    game.backend.cutSockets();
    act();
    wait(20);
    if (Scene::Find("modalConnectionError") && !Scene::Find("modalSetField")) {
      EXPECT_EQ(Scene::All<ModalConnectionError>().size(), 1u);
      EXPECT_TRUE(reachable("modalConnectionError/buttons/retry"));
      EXPECT_EQ(game.alpha("sharedTutorialCutscene"), 0);
    }
    game.backend.reachable = true;
  });
}

TEST_F(Onboarding, ItOutlastsWildTapping) {
  Random random(7);
  auto anywhere = [&] { return Vector{float(random.real(0, Screen::Width)), float(random.real(0, Screen::Height))}; };
  playThrough([&](int) {
    for (int i = 0; i < 12; ++i) {
      const Vector from = anywhere(), to = i % 3 ? from : anywhere();
      table.carry(from, to);
      game.lift();
    }
  });
}

TEST_F(Onboarding, ItsEndIsToldAgainUntilTheServerHasIt) {
  game.await([] { return Scene::Find("guest") != nullptr; });
  game.give("personal", "", {{"seen_chapter3", 1}});
  game.backend.next("TutorialSeen", RealServer::Trouble::Refusal, 2);
  game.give("personal", "", {{"in_room", "0"}});
  playThrough();
  EXPECT_EQ(game.backend.count("TutorialSeen"), 3);
}
}  // namespace
