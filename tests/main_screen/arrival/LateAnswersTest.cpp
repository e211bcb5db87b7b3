// A player goes on to a match while the server still owes the main screen an answer. When it comes
// he stays in the match, and nothing of the main screen opens over it.
#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRowSet.h"
#include "economy/achievements/SharedAchievementToast.h"
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"
#include "economy/rewards/ModalBonusCode.h"
#include "main_screen/events/EventSync.h"
#include "support/Lobby.h"

namespace {
// One way to leave a request open. begin starts it on the main screen, the named command is
// answered late, and afterwards is the dialog that must still come once the player is back.
struct Errand {
  const char *name, *command;  // whose answer takes three seconds
  void (*begin)(RealGame&);
  const char* afterwards;  // what he sees when he is back; none
  RealServer::Trouble trouble = RealServer::Trouble::Delay;
};

class LateAnswers : public Lobby, public testing::WithParamInterface<Errand> {};

void pickLanguage(RealGame& game) {
  game.touch("buttonSettings");
  game.touch("doors/language");
  game.run(0.6f);
  game.tap(game.node("body/languages").child(1)->toScreen());
}
void signIn(RealGame& game) {
  game.touch("buttonSettings");
  // Both answers are laid ready before the button that raises the questions is touched.
  for (int question = 0; question < 2; ++question) game.answer("Allow");
  game.touch("facebook/connect");
}
void earnTournamentPoints(RealGame& game) {
  game.give("currencies", "9", {{"amount", 300}});
  game.run(0.5f);
}
void claimPuzzle(RealGame& game) {
  const auto puzzle = EventSync::Current(EventSync::Puzzle);
  const std::string collection = std::to_string(puzzle->subType());
  // Pieces 0 to 8 complete the picture. Their keys carry the event's id, so they count for the
  // puzzle that runs now.
  for (int piece = 0; piece < 9; ++piece)
    game.give("collection_pieces", OstrandRowSet::toKey(collection, piece, puzzle->id()),
              {{"amount", 1}});
  game.touch("claimPuzzle");
  game.touch("page/StateReady/claim");
}
void claimPuzzleOfTheOtherDevice(RealGame& game) {
  game.backend.change([&](backend::Rows& rows) {
    const auto puzzle = EventSync::Current(EventSync::Puzzle);
    auto& record =
        rows.row(backend::player(game.me()), "collections", std::to_string(puzzle->subType()));
    // Marks the puzzle as completed in the server's rows alone. The game still offers the claim,
    // and the server refuses it.
    record.set("last_completion_event", puzzle->id());
  });
  claimPuzzle(game);
}
}  // namespace

TEST_P(LateAnswers, LeaveAMatchAlone) {
  arrive();
  game.give("spells", "1", {{"amount", 50}});
  // The trouble has to be set before begin sends the command.
  game.backend.next(GetParam().command, GetParam().trouble);
  GetParam().begin(game);
  game.run(0.5f);
  // A dialog left open by the errand would cover the play button. Not every errand leaves one,
  // hence the check.
  for (auto dialog : {"modalSettings/close", "modalPuzzle/close"})
    if (RealGame::CanTouch(dialog)) game.tap(dialog);
  game.run(0.6f);
  game.tap("sharedPanelPlay/play");
  game.goOnUntil("contextPlay");
  // Six seconds outlast the delay of three, so the answer arrives during the match.
  game.run(6);
  EXPECT_TRUE(Scene::Find("contextPlay")) << "thrown out of the match";
  EXPECT_FALSE(Scene::First<SharedAnimatedLeaderboard>());
  // The message is built only when the check fails, so the first element is not read from an empty
  // list.
  EXPECT_TRUE(MonoModal::OpenModals().empty()) << MonoModal::OpenModals()[0]->node().name;

  // What waits for him outlasts an arrival that is broken off.
  game.give("freebies", "1", {{"last", 0}});
  Game::reloadScene("contextMain");
  game.await("modalFreebie");
  // Breaks the arrival off while the gift is open. The dialog that the late answer owes him must
  // survive this second reload too.
  Game::reloadScene("contextMain");
  game.run(1);
  game.goOnUntil([] { return arrived(); });
  if (GetParam().afterwards) game.await(GetParam().afterwards);
}
// The prefix is left blank, and the lambda names each case after its errand, so the names have to
// be unique and made of letters and digits only.
INSTANTIATE_TEST_SUITE_P(
    , LateAnswers,
    testing::Values(Errand{"Language", "LangSet", pickLanguage, nullptr},
                    Errand{"RefusedLanguage", "LangSet", pickLanguage, "modalMessage",
                           RealServer::Trouble::LateRefusal},
                    Errand{"SignIn", "", signIn, nullptr},
                    Errand{"Standings", "EventAnimatedLeaderboard", earnTournamentPoints, nullptr},
                    Errand{"Puzzle", "CollectionComplete", claimPuzzle, "modalItemsReceived"},
                    Errand{"Refusal", "CollectionComplete", claimPuzzleOfTheOtherDevice,
                           "modalMessage"}),
    [](const auto& info) { return std::string(info.param.name); });

class LateGifts : public Lobby {};

// Follows the coins in two places. The server counts 500 + 250 + 200 = 950 as soon as it has
// answered, while the counter on the screen goes up only with each claim.
TEST_F(LateGifts, ComeOneAfterTheOtherAndCountFromThenOn) {
  arrive();
  game.give("spells", "1", {{"amount", 50}});
  const int before = 500, fromPuzzle = 250, fromCode = 200, forPack = 150;  // coins
  game.backend.trouble = [](const std::string& command) {
    const bool isLate = command == "CollectionComplete" || command == "BonusCode";
    return isLate ? RealServer::Trouble::Delay : RealServer::Trouble::None;
  };
  claimPuzzle(game);
  ModalBonusCode::ApplyCode("OWL");
  MonoModal::CloseAll();
  game.run(0.6f);
  game.tap("sharedPanelPlay/play");
  game.goOnUntil("contextPlay");
  // Long enough for both delayed answers, even if one waits for the other: twice three seconds.
  game.run(8);
  EXPECT_EQ(game.backend.row(game.me(), "currencies", "1")["amount"],
            before + fromPuzzle + fromCode);
  Game::reloadScene("contextMain");
  // The first dialog opens over 500 + 150 = 650 coins. Claiming the puzzle makes it 900 when the
  // second opens, and the code's 200 lead to the 1100 checked at the end.
  for (int coins : {before + forPack, before + forPack + fromPuzzle}) {
    game.goOnUntil("modalItemsReceived");
    game.run(5);  // what was claimed before has landed
    // The second gift has to wait until the first is claimed.
    EXPECT_EQ(MonoModal::OpenModals().size(), 1u);
    EXPECT_EQ(game.text("coinReceiver/amount"), Numbers::Grouped(coins));
    game.tap("modalItemsReceived/StateSkippable/skip");
    game.touch("modalItemsReceived/StateDone/claim");
  }
  game.run(5);
  EXPECT_EQ(game.text("coinReceiver/amount"), "1,100");
}

TEST_F(LateGifts, AnAchievementIsToldOfAfterTheMatch) {
  arrive();
  game.backend.next("AchievementClaim", RealServer::Trouble::Delay);
  game.give("stats", "plays", {{"c", 1}});
  Game::reloadScene("contextPlay");
  // Looks once a second, past the three seconds of the delay, so that a toast that comes and goes
  // during the match is noticed too.
  for (int second = 0; second < 5; ++second) {
    game.run(1);
    EXPECT_FALSE(Scene::First<SharedAchievementToast>());
  }
  Game::reloadScene("contextMain");
  game.await("sharedAchievementToast(Clone)");
}

TEST_F(LateGifts, OfOnePlayerAreNotShownToWhoSignsInNext) {
  arrive();
  Game::reloadScene("contextPlay");
  game.run(1);
  int shown = 0;
  // The first reveal opens a dialog that holds the second one back. That leaves time to change the
  // player while something of his is still waiting.
  MainQueue::Reveal([] { ModalMessage::Make("Hello"); });
  MainQueue::Reveal([&] { ++shown; });
  Game::reloadScene("contextMain");
  game.await("modalMessage");
  const Held<User> before = *Game::Me;
  Game::Me = OstrandAuthorityServer::Singleton().get<User>(305);
  message();
  game.run(1);
  // What was queued for the former player is dropped when its turn comes under another one.
  EXPECT_EQ(shown, 0);
  Game::Me = before;
}
