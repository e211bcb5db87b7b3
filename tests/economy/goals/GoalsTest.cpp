/*
 * Takes the player through puzzles, missions and achievements as he meets them in the lobby. The
 * tests write rows into the backend's data, wait for the client to show them, and touch their way
 * to the reward. Where a request is to be refused, that is arranged before the step that sends it.
 * Game::Me tells what the client knows, stored() what the backend has kept, and several tests
 * compare a reward on both sides. Moving the clock on by three days brings the next puzzle, by one
 * day the next missions.
 */
#include "backend/events/Events.h"
#include "base/Clock.h"
#include "core/assets/FactoryHelpers.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "economy/achievements/ModalAchievements.h"
#include "economy/achievements/SharedAchievementToast.h"
#include "economy/missions/MissionSync.h"
#include "economy/puzzles/ModalPuzzle.h"
#include "economy/puzzles/ModalPuzzleBook.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "economy/puzzles/SharedPuzzleExchange.h"
#include "economy/puzzles/SharedPuzzlePiece.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "server/commands/ServerBase.h"
#include "social/chat/SharedChatClient.h"
#include "support/ClubRoom.h"
#include "support/Lobby.h"

namespace {
class Goals : public Lobby {
 protected:
  // Reads from the backend and not from the client. A value that is no number counts as 0, so a
  // test can wait for a column that has yet to be filled.
  int stored(const char* set, const std::string& key, const char* column = "amount") {
    return game.backend.row(game.me(), set, key)[column].toInt().value_or(0);
  }
  // Sets the copies of the pieces by place, from 0, and replaces what was there rather than adding
  // to it. Places beyond the end of the list are left alone. The key contains the event, so the
  // pieces belong to this run of the puzzle only; one must be running.
  void givePieces(const std::vector<int>& copies) {
    const RunningPuzzle puzzle = RunningPuzzle::Now().value();
    for (size_t index = 0; index < copies.size(); ++index)
      game.give("collection_pieces",
                OstrandRowSet::toKey(puzzle.id(), int(index), puzzle.eventKey()),
                {{"amount", copies[index]}});
  }
};

TEST_F(Goals, TokensBecomePiecesThePuzzleIsClaimedAndItsRestIsScrapped) {
  arrive();
  // Six of these places are above 0, and the ninth is not given at all, hence 6/9. Spare are one
  // copy of place 0 and two of place 3, which the page calls A1 and A2: the letter is the column,
  // the digit the row.
  givePieces({2, 0, 1, 3, 1, 1, 0, 1});
  game.touch("puzzleBadge");
  look("puzzle_open");
  EXPECT_EQ(game.text("page/found"), "6/9");
  EXPECT_EQ(game.reads("page/payout"), "250 | 1");
  EXPECT_EQ(game.reads("page/extras"), "A1 | A2 | x2");
  EXPECT_EQ(game.reads("page/time"), "2d 11h");
  const Node& spare = Scene::First<SharedPuzzlePiece>()->node();
  EXPECT_EQ(spare.find("picture")->need<Image>().mask()->name, "puzzleMask/puzzle_0")
      << "A1 shows the first part of the picture";
  EXPECT_FALSE(Scene::Find("page/StateInProgress/ask")) << "there is no club";
  EXPECT_EQ(game.reads("puzzleBadge"), "2d 11h | 6/9");
  MonoModal::CloseAll();

  // The client exchanges tokens by itself, one piece for each: the 9 pieces from above become 12,
  // and three of them are heard to land.
  game.give("currencies", "3", {{"amount", 3}});
  game.await("sharedPuzzleExchange");
  game.run(1.2f);
  look("puzzle_exchange");
  game.touch("sharedPuzzleExchange/panel/skip");
  game.await([] { return !Scene::Find("sharedPuzzleExchange"); });
  EXPECT_EQ(Game::Me->getRowSet("collection_pieces").sum("amount"), 12);
  EXPECT_EQ(game.played("sfxPuzzlePieceSlam"), 3);

  // Now all nine places are filled and the first one twice, which makes ten pieces for the
  // scrapping below.
  givePieces({2, 1, 1, 1, 1, 1, 1, 1, 1});
  // A streak of 4 from event 1 does not touch the running event, so the claim starts again at 1.
  // The club test below has the opposite case.
  game.give("personal", "", {{"puzzle_streak", 4}, {"puzzle_event", 1}});
  game.touch("claimPuzzle");
  // Only the first claim is refused. The button must still work after the message, as the second
  // touch shows.
  game.backend.next("CollectionComplete", RealServer::Trouble::Refusal);
  look("puzzle_ready");
  game.touch("page/StateReady/claim");
  message();
  game.touch("page/StateReady/claim");
  game.await("modalItemsReceived/StateDone");
  EXPECT_FALSE(Scene::Find("modalPackOpen")) << "it is still in the gift";
  game.touch("modalItemsReceived/StateDone/claim");
  game.await("page/StateComplete");
  EXPECT_EQ(game.node("page/puzzle/foreground").need<Image>().sprite()->name, "scene_fox");
  EXPECT_EQ(stored("stats", "puzzle_count", "c"), 1);
  EXPECT_EQ(stored("personal", "", "puzzle_streak"), 1) << "the one before was long ago";
  game.touch("modalPackOpen/StateDone/claim");
  game.touch("page/book");
  look("puzzle_book");
  EXPECT_EQ(game.reads("modalPuzzleBook/body"),
            "Places to visit | Castle on the Hill | Evening Harbour | Swan Lake | "
            "Complete all for | 25 | 1 | Claim");
  EXPECT_FALSE(game.node("reward/StateClaimable").need<Button>().interactable());
  // Names the picture at a place of the page that is open. A puzzle not yet done shows a
  // silhouette, a completed one its scene.
  auto picture = [&](size_t place) {
    const Node* puzzle = game.node("modalPuzzleBook/body/page/puzzles").child(place);
    return puzzle->find("picture")->need<Image>().sprite()->name;
  };
  EXPECT_EQ(picture(0), "silhouette_castle");
  game.touch("page/right");
  EXPECT_EQ(picture(1), "scene_fox");
  EXPECT_FALSE(game.node("page/right").need<Button>().interactable()) << "the last page";

  const int dust = stored("currencies", "6");
  game.start(3 * 86400);
  // Written after the start, so that it carries the time three days later.
  game.give("freebies", "1", {{"last", Clock::App().utc}});
  game.enter();
  game.await("modalPuzzleScrap");
  look("puzzle_scrap");
  // Each copy is worth 1: the double piece gives 2 and the eight others 1 each, 10 together. The
  // claim adds them to currency 6 and removes the rows of the pieces.
  EXPECT_TRUE(game.reads("modalPuzzleScrap/body/list").starts_with("x2 | 2 | x1 | 1 | "));
  EXPECT_EQ(game.reads("modalPuzzleScrap/body/total"), "10");
  game.touch("modalPuzzleScrap/buttons/claim");
  game.await([] { return !Scene::Find("modalPuzzleScrap"); });
  EXPECT_EQ(stored("currencies", "6"), dust + 10);
  EXPECT_EQ(Game::Me->getRowSet("collection_pieces").count(), 0u);
}

TEST_F(Goals, WhoHasNotClaimedACompletePuzzleIsToldWhatHeIsPaidFor) {
  arrive();
  givePieces({1, 1, 1, 1, 1, 1, 1, 1, 1});
  // Taken before the next start, so that the reward cannot be in it yet.
  const int coins = stored("currencies", "1");
  game.start(3 * 86400);
  game.give("freebies", "1", {{"last", Clock::App().utc}});
  game.enter();
  game.touch("modalPuzzleScrap/buttons/claim");
  game.await("modalMessage");
  look("puzzle_unclaimed");
  // The same 250 | 1 that the puzzle's own page promises; the pack among it is opened after the
  // message.
  EXPECT_EQ(game.reads("modalMessage/body/reward"), "250 | 1");
  EXPECT_EQ(message(), "Your last puzzle was complete. Here is its reward!");
  EXPECT_EQ(stored("currencies", "1"), coins + 250);
  game.touch("modalPackOpen/StateDone/claim");
}

TEST_F(Goals, TheClubIsAskedForPiecesGetsASpareOneAndHearsOfTheEnd) {
  ClubRoom club(game);
  Neighbour& ines = club.member();
  // A spare piece goes to a friend, so she asks and the player's side accepts before he enters the
  // game.
  ines.send("FriendListAsk", {{"userId", std::to_string(game.me())}});
  ServerBase::FriendListReply(std::to_string(ines.id()), 1);
  game.enter();
  game.await(arrived);
  // Three copies of place 2, which is C1: giving one away leaves 2. Places 0, 1, 3 and 4 are empty
  // and are asked for as A1, B1, A2 and B2, sorted by name in the message.
  givePieces({0, 0, 3, 0, 0, 1, 1, 1, 0});
  game.touch("puzzleBadge");
  game.touch("page/extras/list/pieces/chickletPuzzlePieceExtra(Clone)");
  game.touch("modalConfirm/buttons/okay");
  game.touch("chickletFriends(Clone)");
  EXPECT_EQ(message(), "C1 sent to Ines.");
  EXPECT_EQ(RunningPuzzle::Now()->copies(2), 2);

  game.touch("page/StateInProgress/ask");
  game.touch("modalConfirm/buttons/okay");
  look("puzzle_asked");
  EXPECT_EQ(ines.last("said")["message"], "I need these puzzle pieces! A1, A2, B1, B2.");
  EXPECT_FALSE(game.node("page/StateInProgress/ask").need<Button>().interactable())
      << "not again at once";

  givePieces({1, 1, 1, 1, 1, 1, 1, 1, 1});
  MonoModal::CloseAll();
  const auto event = backend::LiveEvent::Current(
      game.backend.world().tables, backend::LiveEvent::Puzzle, int64_t(Clock::App().utc));
  // Here the streak comes from the event directly before the running one, so 6 becomes 7 and the
  // club gets its points.
  game.give("personal", "", {{"puzzle_streak", 6}, {"puzzle_event", event->previousId()}});
  Ref<ModalPuzzle> dialog = ModalPuzzle::Make();
  // The dialog is closed while its request is still under way. Gift, pack and the message to the
  // club must come without it.
  dialog->tapClaim();
  dialog->close();  // before the answer
  game.touch("modalItemsReceived/StateDone/claim");
  game.await("modalPackOpen/StateDone/claim");
  EXPECT_FALSE(SharedChatClient::Singleton()->visible()) << "over the pack";
  game.touch("modalPackOpen/StateDone/claim");
  game.await([] { return SharedChatClient::Singleton()->visible(); });
  look("puzzle_told");
  EXPECT_TRUE(ines.last("said")["message"].text().ends_with(
      "ranked 1. +50 Club Points for a 7 day streak!"));
}

// The backend already has both copies when the animation starts. The list must hold the spare one
// back, as StateEmpty, until the piece has landed.
TEST_F(Goals, ASparePieceThatHasComeIsCountedWhenItLands) {
  arrive();
  givePieces({2});
  const RunningPuzzle puzzle = RunningPuzzle::Now().value();
  SharedPuzzleExchange::MakeAnimationOnly({}, puzzle.id(), 0, puzzle.eventKey());
  game.run(1);
  EXPECT_TRUE(Scene::Find("chickletPuzzlePieceExtra(Clone)/StateEmpty"));
  game.await("chickletPuzzlePieceExtra(Clone)/StateNormal");
}

TEST_F(Goals, ThePictureIsWholeOnceItsLastPieceHasLanded) {
  arrive();
  givePieces({1, 1, 1, 1, 1, 1, 1, 1, 1});
  const RunningPuzzle puzzle = RunningPuzzle::Now().value();
  // Place 8 is the last of the nine. All are stored, yet the whole picture must not cover the
  // puzzle while this one is in flight.
  SharedPuzzleExchange::MakeAnimationOnly({}, puzzle.id(), 8, puzzle.eventKey());
  game.run(1);
  EXPECT_FALSE(Scene::Find("panel/puzzle/foreground"));
  game.await("panel/puzzle/foreground");
}

TEST_F(Goals, ThePuzzleDialogGoesWithItsPuzzle) {
  arrive();
  const std::string puzzle = std::to_string(RunningPuzzle::Now()->id());
  // A completion from an earlier event must not count for this one: the claim is still offered
  // below.
  game.give("collections", puzzle,
            {{"completions", 1}, {"last_completion_event", 1}});  // when it ran before
  givePieces({1, 1, 1, 1, 1, 1, 1, 1, 1});
  game.touch("claimPuzzle");
  game.await("modalPuzzle");
  // The next puzzle begins three days after this one, so the badge shows the same 2d 11h again,
  // but no pieces.
  game.pass(3 * 86400);
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalPuzzle"));
  EXPECT_FALSE(Scene::Find("claimPuzzle"));
  game.run(4);
  EXPECT_EQ(game.reads("puzzleBadge"), "2d 11h | 0/9") << "the next one";
}

TEST_F(Goals, APageOfThePuzzleBookIsClaimedOnceAllItsPuzzlesHaveBeenDone) {
  arrive();
  // Every puzzle of group 1 is marked as done, without any pieces, since the page asks only for
  // completions.
  for (TypeRow& puzzle : TypeSelect::Select("collections")->where("collection_group", "=", 1))
    game.give("collections", std::to_string(puzzle.id()), {{"completions", 1}});
  ModalPuzzleBook::Make();
  game.touch("reward/StateClaimable");
  game.touch("modalItemsReceived/StateDone/claim");
  game.await("reward/StateClaimed");
}

TEST_F(Goals, ARefusedExchangeEnds) {
  arrive();
  // Refuses far more often than needed: a client that kept trying would raise the count within the
  // ten seconds. It must stop after one request, although both tokens are still there.
  game.backend.next("CollectionConvert", RealServer::Trouble::Refusal, 100);
  game.give("currencies", "3", {{"amount", 2}});
  game.run(10);
  EXPECT_FALSE(Scene::Find("sharedPuzzleExchange"));
  EXPECT_EQ(game.backend.count("CollectionConvert"), 1);
}

TEST_F(Goals, MissionsCountFromTheirDayAndAreRenewedWithTheNext) {
  settleIn();
  // Stands at 0 before the missions are drawn, so that the matches below count from there.
  game.give("stats", "plays", {{"c", 0}});
  game.enter();
  game.await([] { return arrived() && Context::Get<MissionSync>()->activeMissionCount() == 4; });
  // The missions that were drawn are switched off and four known ones put in their place, so that
  // the texts can be foretold.
  for (OstrandRow& drawn : Game::Me->getRowSet("missions"))
    game.give("missions", drawn.rowKey(), {{"active", 0}});
  for (int id : {2, 5, 10, 15})  // in their place
    game.give("missions", std::to_string(id), {{"type", id}, {"active", 1}, {"claimed", 0}});
  game.enter();
  look("missions_open");
  EXPECT_EQ(game.reads("missionBadge/mission"), "Play 2 matches | 0/2");
  EXPECT_EQ(game.node("missionBadge/mission/reward").need<Image>().sprite()->name,
            "icons/currency/coin");
  game.give("stats", "plays", {{"c", 1}});
  game.run(0.2f);
  EXPECT_EQ(game.reads("missionBadge/mission"), "Play 2 matches | 1/2");
  // Five matches still show as 2/2, as the count stops at the goal. The ten spells make a second
  // mission ready, which moves up once the first has been claimed.
  game.give("stats", "plays", {{"c", 5}});
  game.give("stats", "spells", {{"c", 10}});
  game.run(0.2f);
  EXPECT_EQ(game.reads("missionBadge/mission"), "Play 2 matches | 2/2");
  game.backend.next("MissionClaim", RealServer::Trouble::Refusal);
  game.touch("missionBadge/StateReady");
  EXPECT_EQ(message(), "The reward could not be claimed.");
  look("missions_ready");
  game.touch("missionBadge/StateReady");
  game.touch("modalItemsReceived/StateDone/claim");
  // Heard once for two touches: the refused claim plays nothing.
  EXPECT_EQ(game.played("sfxMissionComplete"), 1);
  game.run(1);
  EXPECT_TRUE(game.reads("missionBadge/mission").starts_with("Cast "))
      << "what is ready comes first";
  EXPECT_EQ(Context::Get<MissionSync>()->activeMissionCount(), 3);
  // The first dot leads back to the mission that was just claimed, which no longer counts as
  // active.
  game.tap(game.node("missionBadge/mission/dots").child(0)->toScreen());
  EXPECT_TRUE(Scene::Find("missionBadge/StateDone"));

  game.pass(86400);
  game.await([] { return Context::Get<MissionSync>()->activeMissionCount() == 4; });
  game.run(6);
  // The 5 matches and 10 spells are still in the stats, but the new missions start from them and
  // not from 0, so none is ready.
  EXPECT_EQ(Context::Get<MissionSync>()->claimableCount(), 0);
  EXPECT_EQ(stored("stats", "streak_best", "c"), 2);
}

TEST_F(Goals, AchievementsAreClaimedOneAfterTheOtherAlsoAcrossAReload) {
  settleIn();
  // Three achievements are reached at once. Only the first is claimed while its toast shows; the
  // others must not be lost when the game is entered anew.
  for (const char* stat : {"plays", "wins"}) game.give("stats", stat, {{"c", 1}});
  game.give("stats", "streak_best", {{"c", 7}});  // of no group
  game.enter();
  game.await("sharedAchievementToast(Clone)");
  game.run(1);
  EXPECT_EQ(game.backend.count("AchievementClaim"), 1);
  EXPECT_EQ(game.reads("sharedAchievementToast(Clone)"), "Achievement | First Flight");
  game.touch("sharedAchievementToast(Clone)/container");
  look("achievements");
  const std::string list = game.reads("modalAchievements/body/list");
  EXPECT_TRUE(list.starts_with("Regular | First Flight | Play your first match | Claim |"));
  EXPECT_TRUE(list.ends_with("| 0/100 | League Climber | Out of the Egg | Collect 100 trophies"));
  const std::string regular = "chickletAchievementGroup(Clone)/";
  for (const char* arrow : {"right", "right"}) game.touch(regular + arrow);
  game.await(regular + "StateFuture", 3);
  // Two steps to the right and two to the left end at First Flight again. It has been claimed in
  // the meantime, hence StateHistoric.
  for (const char* arrow : {"left", "left"}) game.touch(regular + arrow);
  game.await(regular + "StateHistoric", 3);
  EXPECT_FALSE(game.node(regular + "left").need<Button>().interactable()) << "the first step";
  game.enter();
  game.await([&] { return stored("achievements", "45", "claimed"); });
  // One claim for each of the three: the reload has not sent the first one again.
  EXPECT_EQ(game.backend.count("AchievementClaim"), 3);
}

TEST_F(Goals, AnAchievementThatWasRefusedIsClaimedByHand) {
  settleIn();
  game.give("stats", "plays", {{"c", 1}});
  // The claim that the client sends by itself is refused. The list must then offer the
  // achievement, so that a touch can claim it.
  game.backend.next("AchievementClaim", RealServer::Trouble::Refusal);
  game.enter();
  game.await([&] { return game.backend.count("AchievementClaim") == 1; });
  ModalAchievements::Make();
  game.touch("chickletAchievementGroup(Clone)/StateClaimReady/claim");
  game.await("chickletAchievementGroup(Clone)/StateHistoric");
}

TEST_F(Goals, ACompleteGroupOfAchievementsCanBeLeafedThroughAndAToastLeadsToItsOwn) {
  arrive();
  // The toast belongs to 44, the last of these four steps, and all are claimed, so its group has
  // nothing left to do.
  for (const char* step : {"41", "42", "43", "44"})
    game.give("achievements", step, {{"claimed", 1}});
  FactoryHelpers::create<SharedAchievementToast>("shared/sharedAchievementToast")->make(44, {});
  game.touch("sharedAchievementToast/container");
  game.run(0.6f);
  // Rows in the list share one name. The blink marks the one the toast leads to, and a name of its
  // own lets the paths below find it after that.
  Node& row = *game.node("blink").parent();
  row.name = "climber";
  EXPECT_EQ(game.text("climber/name"), "Rise of the Phoenix");
  game.touch("climber/right");
  game.await("climber/StateGroupComplete");
  game.touch("climber/left");
  game.await("climber/StateHistoric");
}
}  // namespace
