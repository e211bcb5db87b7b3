/*
 * Checks the ranges, the fairness and the repeatability of Random, and that sorted keeps equal
 * elements in order and loses none. Fixed seeds make the statistical checks come out alike in
 * every run.
 */
#include "base/Random.h"

#include <gtest/gtest.h>

#include <set>

#include "base/Sorted.h"

TEST(Random, StaysInItsRange) {
  Random random(1);
  std::set<int> seen;
  for (int i = 0; i < 1000; ++i) {
    // The upper end is excluded: whole(-2, 2) gives -2 to 1. A range without width gives its
    // start.
    seen.insert(random.whole(-2, 2));
    double x = random.real(1, 3);
    EXPECT_TRUE(x >= 1 && x < 3);
  }
  EXPECT_EQ(seen, (std::set{-2, -1, 0, 1}));
  EXPECT_EQ(random.whole(5, 5), 5);
  // The distance between these ends does not fit an int; the call only has to come through.
  random.whole(INT32_MIN, INT32_MAX);
}

TEST(Random, EveryOrderIsEquallyLikely) {
  Random random(2);
  std::map<std::vector<int>, int> count;
  for (int i = 0; i < 6000; ++i) {
    std::vector<int> list{1, 2, 3};
    random.shuffle(list);
    ++count[list];
  }
  EXPECT_EQ(count.size(), 6u);
  // Six orders in 6000 rounds make 1000 each. The standard deviation is about 29, so 150 leaves
  // room for five of them.
  for (auto& [list, times] : count) EXPECT_NEAR(times, 1000, 150);
}

TEST(Random, RepeatsForTests) {
  Random::Repeat(7);
  // Repeat governs both the shared generator and those made afterwards without a seed.
  auto first = std::pair(Random::App().bits(), Random().bits());
  Random::Repeat(7);
  EXPECT_EQ(std::pair(Random::App().bits(), Random().bits()), first);
  EXPECT_NE(Random().bits(), Random().bits());
  EXPECT_EQ(Random::Secure(16).size(), 16u);
}

TEST(Sorted, IsStableAndSurvivesContradictions) {
  using Pair = std::pair<int, char>;
  // The letters are not compared, so they reveal whether equal numbers kept their order.
  auto byNumber = [](const Pair& a, const Pair& b) { return a.first < b.first; };
  EXPECT_EQ(sorted(std::vector<Pair>{{2, 'a'}, {1, 'a'}, {2, 'b'}, {1, 'b'}, {0, 'a'}}, byNumber),
            (std::vector<Pair>{{0, 'a'}, {1, 'a'}, {1, 'b'}, {2, 'a'}, {2, 'b'}}));

  std::vector<int> list(1000);
  for (int i = 0; i < 1000; ++i) list[size_t(i)] = i;
  Random random(3);
  // Neither function is a valid order, the first even puts an element before itself, which
  // std::sort must not be given. The result may stand in any order but must hold the same
  // elements. The plus turns both lambdas into plain function pointers, so that one list can hold
  // them.
  for (auto before :
       {+[](int, int) { return true; }, +[](int a, int b) { return (a * 7 + b * 13) % 5 < 2; }}) {
    auto result = sorted(list, before);
    EXPECT_EQ(std::multiset(result.begin(), result.end()), std::multiset(list.begin(), list.end()));
  }
}
