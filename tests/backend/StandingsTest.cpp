/*
 * Checks that the standings agree with the eventJoins table after random changes in nested
 * transactions, some of them dropped. Each of 300 rounds changes rows outside and inside an inner
 * transaction, asks for a rank halfway, and then compares the whole list with a query. At the end
 * the score and rank of each entry are checked too.
 */
#include "backend/Standings.h"

#include <gtest/gtest.h>

#include "backend/World.h"
#include "base/Random.h"
#include "support/Client.h"

using namespace backend;

// Some of the changes come to nothing, as those of a refused command do, and some of those lie
// within others.
TEST(Standings, AreThoseOfTheFileWhateverBecameOfAChange) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  const LiveEvent week = *LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now());
  // A fixed seed, so a failing round can be repeated.
  Random chance{7};
  // There are few numbers to draw from, so the same ones recur and ties come about.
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
      // Asking here makes the standings take in changes that may yet be dropped with the outer
      // transaction.
      Standings(world, week).rankOf(10);
      change();
      if (chance.whole(0, 2)) outer.keep();
    }
    std::vector<std::pair<int64_t, int64_t>> told;
    for (auto [score, who] : Standings(world, week).entries()) told.emplace_back(score, who);
    // Stops at the first difference, since later rounds build on this one.
    ASSERT_EQ(told, inFile()) << round;
  }
  const Standings standings(world, week);
  for (auto [score, who] : inFile()) {
    EXPECT_EQ(standings.scoreOf(who), score);
    // Ties share a rank: scores of 30, 30 and 20 rank 1, 1 and 3.
    EXPECT_EQ(standings.rankOf(score), 1 + std::ranges::count_if(inFile(), [&](auto& other) {
                                         return other.first > score;
                                       }));
  }
}
