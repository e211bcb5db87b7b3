#include <cstdlib>
#include <iostream>

#include "core/root/Game.h"
#include "core/root/User.h"
#include "support/PretendLanguage.h"
#include "support/Seeds.h"
#include "support/Wanderer.h"

namespace {
// A few short walks; on request many long ones: WANDER=1-200 WANDER_MINUTES=30 ./test -R Wander
float minutesOfAWalk() {
  const char* asked = getenv("WANDER_MINUTES");
  return asked ? float(atof(asked)) : 4.0f;
}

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
  wanderer.walk(minutesOfAWalk() * 60);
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
  for (float minute = 0; minute < minutesOfAWalk(); ++minute) {
    if (Game::Me) language.watch(game);  // again, since he restarts the app now and then
    wanderer.walk(60);
  }
  EXPECT_TRUE(language.report().empty()) << "never translated:" << language.report();
}

INSTANTIATE_TEST_SUITE_P(Seed, Wander, seedsOf("WANDER", 4), testing::PrintToStringParamName());
}  // namespace
