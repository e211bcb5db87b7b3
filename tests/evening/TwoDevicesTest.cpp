// The same player on two devices. What one of them has used up is true on the other with the next tap that needs it.
#include "backend/Club.h"
#include "backend/Gate.h"
#include "club_board/board/ClubBoard.h"
#include "support/ClubRoom.h"
#include "support/Lobby.h"
#include "support/Shopping.h"

namespace {
// Another device on which the player of the game has signed in.
Client secondDevice(RealGame& game) {
  backend::World& world = game.backend.world();
  world.database.run("INSERT INTO accounts VALUES ('DeviceID', 'tablet', ?, ?)",
                     {backend::Secret::Hash("tablet"), game.me()});
  Client tablet(world.keys, Client::To(game.backend.services().gate));
  tablet.signIn("tablet");
  return tablet;
}
}  // namespace

TEST(TwoDevices, WhatOneHasSpentTheOtherDoesNotOffer) {
  Shopping shop;
  Client tablet = secondDevice(shop);
  ASSERT_EQ(tablet.send("ShopBuy", {{"id", "24"}})["code"], 1);  // for all of his coins
  shop.openShop();
  EXPECT_EQ(shop.text("coinReceiver/amount"), "500");
  shop.buy(21);
  shop.message();
  shop.run(2);
  EXPECT_EQ(shop.text("coinReceiver/amount"), "0");
  EXPECT_EQ(shop.inApp("currencies", "6"), 10) << "what it was spent on";
}

TEST(TwoDevices, WhatOneHasLaidIsNotInTheOthersHand) {
  RealGame game;
  ClubRoom club(game);
  club.seasoned();
  club.hold("CATSE");
  club.open();
  club.lay("CATS", 10, 10);
  Client tablet = secondDevice(game);
  ASSERT_EQ(tablet.send("ClubTileDiscard", {{"clubTileIds", "[3]"}})["code"], 1);
  game.touch("sharedPanelClub/StateClub/bottom/submit");
  game.run(2);
  EXPECT_EQ(club.board().tilesHand.size(), 4u);
}
