/*
 * Checks how the game fetches, joins and reports on the timed events and how the road of rewards
 * counts, against a simulated server whose clock the tests move. Most tests arrive on the main
 * screen, change rows or time, and then compare the current event and its entry with the number of
 * commands the server received. Those counts matter as much as the values, since they show that
 * lists are reused and reports held back. One test goes round the game and sends commands as a
 * plain client, to see what the server itself refuses.
 */
#include "backend/events/Events.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardManager.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "main_screen/events/RewardMilestonesSync.h"
#include "support/Lobby.h"

namespace {
using Trouble = RealServer::Trouble;

class EventsTest : public Lobby {
 protected:
  // The key holds the puzzle's type, the piece and the event's id, so a puzzle must be running and
  // the piece counts for that one alone.
  void findPiece(int index) {
    auto puzzle = EventSync::Current(EventSync::Puzzle);
    game.give("collection_pieces", OstrandRowSet::toKey(puzzle->subType(), index, puzzle->id()),
              {{"amount", 1}});
  }
  // Needs a running puzzle that the player has joined.
  static float puzzleScore() { return EventSync::Current(EventSync::Puzzle)->join()->score(); }
};

TEST_F(EventsTest, AtMidnightTheOpenScreenGoesOverToTheNextEvents) {
  arrive();
  auto today = EventSync::Current(EventSync::Tournament);
  EXPECT_TRUE(today->hasJoin());
  EXPECT_FALSE(EventSync::Current(EventSync::ClubBoard)->hasJoin()) << "only with a club";
  const std::string cup = game.text("tournament/name");

  const int tiersAsked = game.backend.count("EventTierInfo");
  // Two seconds past the end of today's event. The new one has then just under a full day left,
  // which is the 23h 59m expected below.
  game.pass(today->timeLeft() + 2);
  game.run(0.5f);
  EXPECT_GT(game.backend.count("EventTierInfo"), tiersAsked) << "yesterday's is still shown";
  auto tomorrow = EventSync::Current(EventSync::Tournament);
  EXPECT_FALSE(today->running());
  EXPECT_TRUE(tomorrow->hasJoin());
  EXPECT_NE(game.text("tournament/name"), cup);
  EXPECT_TRUE(game.text("ends/time").starts_with("23h 59m"));

  findPiece(0);
  game.run(0.5f);
  EXPECT_EQ(puzzleScore(), 1);
  findPiece(1);
  findPiece(2);
  // The first piece was reported at once. The next two wait: after 20 seconds the score is still
  // 1, and after 35 it is 3. Both go out in one report, which makes two in all.
  wait(20);
  EXPECT_EQ(puzzleScore(), 1) << "at most one report in 30 seconds";
  wait(15);
  EXPECT_EQ(puzzleScore(), 3);
  EXPECT_EQ(game.backend.count("EventScoreUpdate"), 2);
}

TEST_F(EventsTest, AfterDaysInTheBackgroundTheClockTellsTodaysTournament) {
  arrive();
  App::Paused(true);
  // Three whole days from noon lead to noon again, so about twelve hours are left. A clock that
  // stood still in the background would not know today's tournament.
  game.pass(3 * 86400);
  App::Paused(false);
  game.run(1);
  EXPECT_TRUE(game.text("tournament/ends/time").starts_with("11h 59m"))
      << game.text("tournament/ends/time");
}

TEST_F(EventsTest, TheListsOutliveTheScreenAndARefusedFetch) {
  arrive();
  findPiece(0);
  game.run(0.5f);
  game.enter();
  // Entering again at once reuses the list instead of fetching it a second time.
  EXPECT_EQ(game.backend.count("EventSync"), 1);
  game.pass(30);
  game.backend.next("EventSync", Trouble::Refusal);
  // The first of these arrivals fetches and is refused, the second does not ask again. Both still
  // show the old list with its score, and the count stays at two.
  for (int arrival = 0; arrival < 2; ++arrival) {
    game.enter();
    game.run(0.5f);
    EXPECT_EQ(puzzleScore(), 1);
  }
  EXPECT_EQ(game.backend.count("EventSync"), 2);
  EXPECT_EQ(game.backend.count("EventJoin"), 2);
  EXPECT_EQ(game.backend.count("EventScoreUpdate"), 1);
}

TEST_F(EventsTest, AfterARefusedFirstFetchTheyComeToTheOpenScreen) {
  game.backend.next("EventSync", Trouble::Refusal);
  arrive();
  EXPECT_FALSE(EventSync::Current(EventSync::Tournament));
  // Without a new arrival: the open screen itself has to ask again within this time.
  wait(35);
  EXPECT_TRUE(game.node("tournament/name").shown());
  EXPECT_TRUE(ClubBoardManager::Board());
}

TEST_F(EventsTest, AnotherPlayerStartsWithoutTheEntriesOfTheOneBefore) {
  arrive();
  Game::Me = OstrandAuthorityServer::Singleton().get<User>(4711);
  // With each answer delayed there is a moment in which the former player's entries would show if
  // they were kept.
  game.backend.trouble = [](const std::string&) { return Trouble::Delay; };
  game.enter();
  EXPECT_TRUE(Context::Get<EventSync>()->events().empty());
  game.await([] { return bool(EventSync::Current(EventSync::Tournament)); });
}

TEST_F(EventsTest, ARefusedJoinIsTriedAgainOnTheNextScreen) {
  game.backend.trouble = [](const std::string& sent) {
    return sent == "EventJoin" ? Trouble::Refusal : Trouble::None;
  };
  arrive();
  EXPECT_FALSE(EventSync::Current(EventSync::Tournament)->hasJoin());
  // One attempt each for the tournament and the puzzle; the club board is not tried without a
  // club. The refused ones are not repeated on the same screen.
  EXPECT_EQ(game.backend.count("EventJoin"), 2);
  game.backend.trouble = nullptr;
  game.enter();
  game.await([] { return EventSync::Current(EventSync::Tournament)->hasJoin(); });
}

TEST_F(EventsTest, TheServerLetsNobodyIntoWhatDoesNotRunOrIsNotTheirs) {
  using backend::LiveEvent;
  Client ann = game.backend.player("Annabel");
  const auto& tables = game.backend.world().tables;
  const LiveEvent cup = *LiveEvent::Current(tables, LiveEvent::Tournament, int64_t(RealGame::Noon));
  const LiveEvent board =
      *LiveEvent::Current(tables, LiveEvent::ClubBoard, int64_t(RealGame::Noon));
  // An event's last second belongs to it, so the next one starts one second later, without gap or
  // overlap.
  EXPECT_EQ(LiveEvent::Find(tables, cup.nextId())->start, cup.end + 1);
  auto code = [&](const char* command, int64_t event) {
    return ann.send(command, {{"eventId", std::to_string(event)}})["code"];
  };
  EXPECT_EQ(code("EventScoreUpdate", cup.id), -1) << "not joined";
  // The event before, the one after, the board of a club she does not have, and an id that is not
  // in the tables.
  for (int64_t event : {cup.previousId(), cup.nextId(), board.id, int64_t(99)})
    EXPECT_EQ(code("EventJoin", event), -1);
  // A second join must return the entry that exists with its 70 points, and not a new one that
  // starts from nothing.
  backend::EventJoin{.event = cup.id, .who = ann.user, .score = 70}.save(game.backend.world());
  EXPECT_EQ(ann.send("EventJoin", {{"eventId", std::to_string(cup.id)}})["join"]["score"], 70)
      << "joining twice";
}

// Road 1: a target at 250, and at 1000, 2000 and 3000 of every 3000 points.
TEST_F(EventsTest, ARoadOfRewardsLoops) {
  arrive();
  // Last claim, points, progress since that claim, and total progress. With 250 claimed and 400
  // points the next target is 1000, so 400 - 250 = 150 of 1000 - 250 = 750 are done. At 4500 the
  // second round is running, and its next target is 3000 + 2000 = 5000.
  const std::tuple<int, int, const char*, const char*> cases[] = {
      {0, 100, "100/250", "100/250"},
      {250, 400, "150/750", "400/1000"},
      {4000, 4500, "500/1000", "4500/5000"}};
  for (auto [lastClaim, points, since, total] : cases) {
    game.give("reward_milestones", "1", {{"last_claim", lastClaim}});
    game.give("stats", "total_points", {{"c", points}});
    EXPECT_EQ(RewardMilestonesSync::Info(1).progressHumanText, since);
    EXPECT_EQ(RewardMilestonesSync::Info(1).totalProgressHumanText, total);
  }
  // The last claim is at 4000, so the current round ends at 6000. The second argument looks one
  // round further, to 9000.
  EXPECT_EQ(RewardMilestonesSync::RewardList(1, 0).back().target, 6000);
  EXPECT_EQ(RewardMilestonesSync::RewardList(1, 1).back().target, 9000);

  std::vector<bool> told;
  Context::Get<RewardMilestonesSync>()->getRewardMilestoneDispatcher(1, [&](auto* road) {
    road->onClaimedUpdated.listen(nullptr, [&](bool ready) { told.push_back(ready); });
  });
  for (int points : {4999, 5000, 5001}) {
    game.give("stats", "total_points", {{"c", points}});
    // The comparison serves as the length of the list: empty at 4999, a single true from 5000 on.
    // At 5001 the listener must not be told again.
    EXPECT_EQ(told, std::vector<bool>(points >= 5000, true)) << points;
  }

  // With a modulus of 0 the road does not loop, so its four targets are all there is, even when
  // further rounds are asked for.
  TypeSelect::SetOverrides(Map{{"reward_milestones", Map{{"1", Map{{"loop_modulus", 0}}}}}});
  EXPECT_EQ(RewardMilestonesSync::RewardList(1, 3).size(), 4u)
      << "all claimed, and nothing to come";
}
}  // namespace
