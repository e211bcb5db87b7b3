#include "match/board/SmallTable.h"
#include "match/players/LocalMultiplayerSettings.h"

using Players = SmallTable;

TEST_F(Players, TheHumanSitsBelow) {
  using enum Player::Controllability;
  for (auto [first, second, lower] :
       {std::tuple{Local, Remote, 1}, {Remote, Local, 2}, {LocalAI, Local, 2}, {Local, Local, 1}}) {
    auto& players = get<LocalPlayerManager>();
    players.assignPlayers(std::make_shared<Player>(1, first, "1000", nullptr),
                          std::make_shared<Player>(2, second, "7", nullptr));
    EXPECT_EQ(players.lowerPlayer().playerId(), lower);
    EXPECT_EQ(&players.upperPlayer(), &players.lowerPlayer().opponent());
  }
}

TEST_F(Players, HavePlayedTheirLastTurnOnlyInTheLastRound) {
  auto& rounds = get<RoundManager>();
  std::string done;
  auto note = [&] {
    done += std::to_string(player(1).hasPlayedLastTurn() + player(2).hasPlayedLastTurn());
  };
  while (rounds.roundsRemaining() > 0) {
    note();
    rounds.reportPostTurnEntered(*turn);
    note();
    rounds.turnOver([] {});
  }
  EXPECT_EQ(done, "00000000000000000112");
}

TEST_F(Players, SettingsOfAMatchOnOneDeviceComeBackFromTheirText) {
  auto settings = LocalMultiplayerSettings::Deserialize(R"([301, false, "1000", true])");
  ASSERT_TRUE(settings);
  EXPECT_EQ(settings->serialize(), R"(["301",false,"1000",true])");
  for (const char* damaged :
       {"", "0", "{}", R"(["1",true,"2"])", R"(["1",1,"2",0])", R"([[],true,"2",false])"})
    EXPECT_FALSE(LocalMultiplayerSettings::Deserialize(damaged)) << damaged;

  int loaded = 0;
  stage.server().answer("GetPlayerCard", Map{{"code", -1}});
  settings->loadPlayerData([&] { ++loaded; });
  EXPECT_EQ(loaded, 0);
  stage.frame(5);
  EXPECT_EQ(loaded, 1);
  EXPECT_EQ(stage.server().commands(), std::vector<std::string>{"GetPlayerCard"});
}
