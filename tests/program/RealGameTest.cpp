#include "support/RealGame.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "server/socket/SocketManager.h"

TEST(RealGame, ADeviceStaysItsPlayerAndKeepsWhatHeOwns) {
  RealGame game;
  game.start();
  int64_t first = game.me();
  game.give("currencies", "2", {{"amount", 777}});
  EXPECT_EQ(Game::Me->getRowSet("currencies").get(2)->getInt("amount"), 777);
  game.enter();
  game.await([] { return SocketManager::ChatRooms().size() > 0; });

  game.start(0, "second");
  EXPECT_NE(game.me(), first);
  game.backend.restart();
  game.start(86400);
  EXPECT_EQ(game.me(), first);
  EXPECT_EQ(Game::Me->getRowSet("currencies").get(2)->getInt("amount"), 777);
}
