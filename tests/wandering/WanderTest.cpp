#include <cstdio>
#include <cstdlib>
#include <iostream>

#include "core/root/Game.h"
#include "core/root/User.h"
#include "support/PretendLanguage.h"
#include "support/Wanderer.h"

namespace {
// A few short walks; on request many long ones: WANDER=1-200 WANDER_MINUTES=30 ./test -R Wander
struct Walks {
  int first = 1, last = 4;
  float minutes = 4;

  Walks() {
    if (const char* seeds = getenv("WANDER"); seeds && sscanf(seeds, "%d-%d", &first, &last) == 1)
      last = first;
    if (const char* length = getenv("WANDER_MINUTES")) minutes = float(atof(length));
  }
};

class Wander : public testing::TestWithParam<int> {};

// Even seeds meet a server in trouble; every other pair is rich, to get behind what costs
// something; every third is a newcomer who meets the tutorials.
TEST_P(Wander, MeetsNoErrorAndNoDeadEnd) {
  const int seed = GetParam();
  RealGame game;
  game.withTutorials = seed % 3 == 0;
  game.start();
  if (seed / 2 % 2)
    for (const char* currency : {"1", "2", "5", "6"})
      game.give("currencies", currency, {{"amount", 20000}});
  Wanderer wanderer(game, seed, seed % 2 == 0);
  wanderer.walk(Walks().minutes * 60);
  if (getenv("WANDER")) std::cout << wanderer.report();
}

// On request, PRETEND=1, in a language that shows what was never translated.
TEST_P(Wander, MeetsNoPlainEnglish) {
  if (!getenv("PRETEND")) GTEST_SKIP();
  PretendLanguage language;
  RealGame game;
  game.start();
  for (const char* currency : {"1", "2", "5", "6"})
    game.give("currencies", currency, {{"amount", 20000}});
  Wanderer wanderer(game, GetParam(), false);
  for (float minute = 0; minute < Walks().minutes; ++minute) {
    if (Game::Me) language.watch(game);  // again, since he restarts the app now and then
    wanderer.walk(60);
  }
  EXPECT_TRUE(language.report().empty()) << "never translated:" << language.report();
}

INSTANTIATE_TEST_SUITE_P(Seed, Wander, testing::Range(Walks().first, Walks().last + 1),
                         testing::PrintToStringParamName());
}  // namespace
