#include <gtest/gtest.h>

#include <cstdlib>

#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "support/ClubRoom.h"
#include "support/Wanderer.h"

// A member without a plan, who keeps coming back to the board while another one plays.
// CLUB_WALKS=40 makes more walks.
class ClubWalk : public testing::TestWithParam<int> {};

TEST_P(ClubWalk, MeetsNoErrorAndNoDeadEnd) {
  RealGame game;
  ClubRoom club(game);
  club.seasoned();
  club.hold("GARDEN");
  club.open();
  Wanderer wanderer(game, GetParam(), GetParam() % 2 == 0);
  for (int round = 0; round < 6; ++round) {
    if (auto nav = MainUserInterface::Navigator()) nav->tapClub();
    if (round == 3) club.fillBoard();
    club.play(club.member(), club.anyWord(club.onServer()));
    wanderer.walk(10);
  }
}

static int clubWalks() { return getenv("CLUB_WALKS") ? atoi(getenv("CLUB_WALKS")) : 2; }
INSTANTIATE_TEST_SUITE_P(Seed, ClubWalk, testing::Range(1, 1 + clubWalks()),
                         testing::PrintToStringParamName());
