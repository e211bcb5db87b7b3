#include "backend/events/Standings.h"

#include <gtest/gtest.h>

#include <set>

#include "backend/World.h"
#include "backend/gate/Gate.h"
#include "backend/store/Samples.h"
#include "base/Clock.h"
#include "base/Random.h"
#include "support/Client.h"

using namespace backend;

// Some of the changes come to nothing, as those of a refused command do, and some of those lie
// within others.
TEST(Standings, AreThoseOfTheFileWhateverBecameOfAChange) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  const LiveEvent week = *LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now());
  Random chance{7};
  auto change = [&] { EventJoin{week.id, chance.whole(1, 40), chance.whole(0, 30)}.save(world); };
  auto inFile = [&] {
    std::vector<std::pair<int64_t, int64_t>> entries;
    for (const List& row : world.database.run("SELECT score, who FROM eventJoins WHERE event = ? "
                                              "AND score > 0 ORDER BY score DESC, who",
                                              {week.id}))
      entries.emplace_back(*row[0].toLong(), *row[1].toLong());
    return entries;
  };
  for (int round = 0; round < 300; ++round) {
    {
      Transaction outer(world.database);
      change();
      {
        Transaction inner(world.database);
        change();
        if (chance.whole(0, 2)) inner.keep();
      }
      if (round % 100 == 50) world.standings.clear();  // and read anew in the middle of it
      Standings(world, week).rankOf(10);
      change();
      if (chance.whole(0, 2)) outer.keep();
    }
    std::vector<std::pair<int64_t, int64_t>> told;
    for (auto [score, who] : Standings(world, week).entries()) told.emplace_back(score, who);
    ASSERT_EQ(told, inFile()) << round;
  }
  const Standings standings(world, week);
  for (auto [score, who] : inFile()) {
    EXPECT_EQ(standings.scoreOf(who), score);
    EXPECT_EQ(standings.rankOf(score), 1 + std::ranges::count_if(inFile(), [&](auto& other) {
                                         return other.first > score;
                                       }));
  }
}

TEST(LiveEvent, FollowsTheLastOneWithoutAPauseAndBringsSomethingElse) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  for (auto type : {LiveEvent::Puzzle, LiveEvent::Tournament, LiveEvent::ClubBoard}) {
    const LiveEvent now = *LiveEvent::Current(world.tables, type, World::Now()),
                    next = *LiveEvent::Find(world.tables, now.nextId());
    EXPECT_TRUE(now.runsAt(World::Now()));
    EXPECT_EQ(next.start, now.end + 1);
    EXPECT_EQ(next.asDictionary()["end_time"], next.end);
    EXPECT_EQ(next.previousId(), now.id);
    EXPECT_TRUE(next.subtype != now.subtype || next.theme != now.theme);
  }
}

TEST(LiveEvent, PointsThatComeLateBringNoSecondPrize) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  const int64_t week = LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now())->id;
  EventJoin{.event = week, .who = 7, .score = 50, .settled = true}.save(world);
  EventJoin::AddPoints(world, week, 7, 8);
  const EventJoin join = *EventJoin::Find(world, week, 7);
  EXPECT_TRUE(join.settled);
  EXPECT_EQ(join.asDictionary()["score"], 58);
}

TEST(Standings, ATierIsForItsShareOfThePlayersAndRisesWithTheHours) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  const LiveEvent day = *LiveEvent::Current(world.tables, LiveEvent::Tournament, World::Now());
  constexpr int64_t ann = 1000;
  EventJoin{day.id, ann, 1}.save(world);
  const auto tiers = Standings(world, day).tiersFor(ann);
  for (size_t i = 1; i < tiers.size(); ++i) {
    EXPECT_EQ(tiers[i - 1].exitScore, tiers[i].enterScore);
    const TableRow tier = world.tables.row("tiered_rewards", tiers[i].id);
    for (const bool lacksOne : {false, true}) {
      const int64_t score = tiers[i].enterScore - lacksOne;
      EventJoin{day.id, ann, score}.save(world);
      const Standings standings(world, day);
      const double share = double(standings.rankOf(score)) / double(standings.entries().size());
      EXPECT_EQ(standings.tierOf(ann), tiers[i - lacksOne].id);
      EXPECT_EQ(share <= tier["cohort_max"].toDouble(), !lacksOne) << tiers[i].id;
    }
  }
  EventJoin{day.id, ann, 1000000}.save(world);
  EXPECT_EQ(Standings(world, day).tiersFor(ann).back().enterScore, tiers.back().enterScore)
      << "nobody competes with himself";
  Clock::App().utc += 3600;
  EXPECT_GT(Standings(world, day).tiersFor(ann).back().enterScore, tiers.back().enterScore);
}

TEST(Leaders, ComputerPlayersClimbAndFallFromWeekToWeek) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  auto best = [&] {
    std::vector<int64_t> players;
    for (const auto& entry : world.leaders.players().entries()) players.push_back(entry.who);
    players.resize(10);
    return players;
  };
  const auto before = best();
  Clock::App().utc += 28 * 86400;
  Samples::MoveInhabitants(world);
  EXPECT_NE(best(), before);
  EXPECT_EQ(World("http://127.0.0.1:8080").leaders.players().entries().size(),
            world.leaders.players().entries().size())
      << "after a restart";
  Rows rows(world);
  for (auto [trophies, who] : world.leaders.players().entries()) {
    const Row& user = rows.row(player(who), "users");
    EXPECT_EQ(user["trophies"], trophies);
    EXPECT_EQ(rows.row(player(who), "currencies", "7")["amount"], trophies);
    const TableRow league = world.tables.row("elo_tiers", user.whole("elo_tier")),
                   next = world.tables.row("elo_tiers", user.whole("elo_tier") + 1);
    EXPECT_LE(league.whole("min_count"), trophies);
    EXPECT_TRUE(next.empty() || trophies < next.whole("min_count"));
  }
}

TEST(Prospects, ASearchGoesOnForThoseWhoMayComeAndThenForAnotherComputerPlayer) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  Gate gate(world);
  Client ann(world.keys, Client::To(gate)), bob = ann;
  ann.signIn("Ann's");
  bob.signIn("Bob's");
  bob.send("TutorialSeen", {{"tutorial", "mainTutorial"}});
  EXPECT_GT(ann.send("SearchProspects")["longer"].toInt(), 0);
  Clock::App().utc += 80;
  const Map alone = ann.send("SearchProspects");
  EXPECT_EQ(alone["longer"], 0) << "Bob has gone";
  Rows rows(world);
  rows.row(player(ann.user), "personal").set("in_opponent", alone["computer"]);
  rows.save();
  EXPECT_NE(ann.send("SearchProspects")["computer"], alone["computer"]);
}

TEST(Prospects, WhoHasClimbedHighStillMeetsMoreThanAFew) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  Gate gate(world);
  Client ann(world.keys, Client::To(gate));
  ann.signIn("device");
  std::set<std::string> met;
  for (int day = 0; day < 30; ++day, Clock::App().utc += 86400) {
    Samples::MoveInhabitants(world);
    Rows rows(world);
    rows.row(player(ann.user), "users").set("trophies", 4000);
    rows.row(player(ann.user), "stats", "plays").set("c", day);
    rows.save();
    met.insert(*ann.send("SearchProspects")["computer"].toText());
  }
  EXPECT_GT(met.size(), 20u);
}
