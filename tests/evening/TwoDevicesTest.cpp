// The same player on two devices. What one of them has used up is true on the other with the next
// tap that needs it.
#include "backend/gate/Gate.h"
#include "backend/people/Club.h"
#include "club_board/board/ClubBoard.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "economy/sales/SalePackages.h"
#include "support/ClubRoom.h"
#include "support/Lobby.h"
#include "support/Shopping.h"

namespace {
// Another device on which the player of the game has signed in.
Client secondDevice(RealGame& game) {
  // Ties the digest of "tablet" to the player's own id. The row has to be there before the client
  // signs in, as it is what makes the tablet the same player.
  backend::World& world = game.backend.world();
  const std::string digest = backend::Secret::Hash("tablet");
  world.database.run("INSERT INTO accounts VALUES ('DeviceID', ?, ?, ?)",
                     {digest, digest, game.me()});
  Client tablet = game.backend.client();
  tablet.signIn("tablet");
  return tablet;
}
}  // namespace

TEST(TwoDevices, WhatOneHasSpentTheOtherDoesNotOffer) {
  Shopping shop;
  Client tablet = secondDevice(shop);
  ASSERT_EQ(tablet.send("ShopBuy", {{"id", "24"}})["code"], 1);  // for all of his coins
  shop.openShop();
  // The app still shows the 500 that the tablet has already spent, so it lets him try. The refusal
  // comes after the tap, and the amount is then put right to 0.
  EXPECT_EQ(shop.text("coinReceiver/amount"), "500");
  shop.buy(21);
  EXPECT_EQ(shop.message(), "You cannot afford this action.");
  shop.run(2);
  EXPECT_EQ(shop.text("coinReceiver/amount"), "0");
  EXPECT_EQ(shop.inApp("currencies", "6"), 10) << "what it was spent on";

  ASSERT_EQ(tablet.send("BonusCode", {{"code", "OWL"}})["code"], 1);
  shop.enter();
  shop.run(3);
  EXPECT_EQ(shop.text("coinReceiver/amount"), "200") << "each arrival tells what he has";
}

TEST(TwoDevices, WhatOneHasGotTheOtherCanSpend) {
  Shopping shop;
  Client tablet = secondDevice(shop);
  shop.openShop();
  shop.buy(24);  // for all of his coins
  shop.claim();
  // Here the app does not enter again after the code, so the purchase has to go through although
  // the coins came by way of the tablet.
  ASSERT_EQ(tablet.send("BonusCode", {{"code", "OWL"}})["code"], 1);
  shop.buy(21);  // for 60 of the 200 coins that the code has brought
  shop.claim();
  // The first purchase left nothing, the code added 200 and the second took 60.
  EXPECT_EQ(shop.inApp("currencies", "1"), 140);
}

TEST(TwoDevices, TheOfferThatOneHasBoughtOutTheOtherNoLongerMakes) {
  Shopping shop;
  const auto offers = Context::Get<SalePackages>();
  const size_t before = offers->activeSalePackages().size();
  const std::string chest = std::to_string(offers->activeSalePackages().front()->id());
  // Marks the offer as bought 100 times in the server's rows, in place of buying it. The app sees
  // it on entering again.
  shop.backend.change([&](backend::Rows& rows) {
    rows.row(backend::player(shop.me()), "sale_packages", chest)
        .set("buys", 100)
        .set("buy_time", RealGame::Noon);
  });
  shop.enter();
  shop.run(3);
  // The packages are asked for afresh and not through the pointer from before the entering.
  EXPECT_EQ(Context::Get<SalePackages>()->activeSalePackages().size(), before - 1);
}

TEST(TwoDevices, TheSparePieceThatOneHasGivenAwayTheOtherDoesNot) {
  RealGame game;
  game.start();
  Neighbour friendOfBoth(game, "Kofi");
  game.backend.change([&](backend::Rows& rows) {
    // Two pieces make one spare. The first gift takes it, the second must be refused, and one
    // piece remains.
    rows.row(backend::player(game.me()), "collection_pieces", "1|2|3").set("amount", 2);
  });
  const Map piece{{"giftingType", "1"},
                  {"recipient", std::to_string(friendOfBoth.id())},
                  {"amount", "1"},
                  {"rowKey", "1|2|3"},
                  {"spare", "1"}};
  Client tablet = secondDevice(game);
  EXPECT_EQ(tablet.send("GiftingSendAmount", piece)["code"], 1);
  EXPECT_NE(tablet.send("GiftingSendAmount", piece)["code"], 1) << "the last one stays";
  EXPECT_EQ(game.backend.row(game.me(), "collection_pieces", "1|2|3")["amount"], 1);
}

TEST(TwoDevices, WhatOneHasLaidIsNotInTheOthersHand) {
  RealGame game;
  ClubRoom club(game);
  club.seasoned();
  club.hold("CATSE");
  club.open();
  club.lay("CATS", 10, 10);
  Client tablet = secondDevice(game);
  // Tile 3 is the C of the word that lies on the board unsubmitted. The submit is refused as a
  // whole, and the hand becomes the four that are left on the server: A, T, S and E.
  ASSERT_EQ(tablet.send("ClubTileDiscard", {{"clubTileIds", "[3]"}})["code"], 1);
  game.touch("sharedPanelClub/StateClub/bottom/submit");
  game.await("modalMessage");
  EXPECT_EQ(game.text("modalMessage/body"), "You no longer have all of these tiles.");
  game.run(2);
  EXPECT_EQ(club.board().tilesHand.size(), 4u);
}

TEST(TwoDevices, WhatOneHasDiscardedOfTooManyTilesTheOtherDoesNotDiscardAgain) {
  RealGame game;
  ClubRoom club(game);
  club.seasoned();
  club.hold("AEEBCDF");
  club.open();
  // The eighth tile is one too many and calls up the dialog in which the player picks what to
  // discard.
  club.hold("G");
  game.await("modalTileResolver");
  game.run(0.4f);
  Client tablet = secondDevice(game);
  // Discards an E, letter 5, as surplus, which brings the hand from eight to seven while the app's
  // dialog is still open.
  ASSERT_EQ(tablet.send("ClubTileDiscard", {{"clubTileIds", "[5]"}, {"surplus", "1"}})["code"], 1);
  game.tap(game.node("modalTileResolver/body/tiles/content").child(0)->toScreen());
  game.touch("modalTileResolver/buttons/confirm");
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalTileResolver"));
  // Had the app's own choice been carried out as well, six would be left. Both sides must agree on
  // seven.
  EXPECT_EQ(club.handOnServer(game.me()), 7);
  EXPECT_EQ(club.board().tilesHand.size(), 7u);
}

TEST(TwoDevices, TheClubThatOneHasLeftIsLeftOnTheOther) {
  RealGame game;
  ClubRoom club(game);
  club.seasoned();
  club.hold("CATS");
  club.open();
  club.lay("CATS", 10, 10);
  Client tablet = secondDevice(game);
  game.backend.cutSockets();  // or the club's chat would tell it
  ASSERT_EQ(tablet.send("AllianceLeave")["code"], 1);
  game.touch("sharedPanelClub/StateClub/bottom/submit");
  game.await("modalMessage");
  EXPECT_EQ(game.text("modalMessage/body"), "You are no longer a member of this club.");
  game.touch("modalMessage/buttons/okay");
  game.await("sharedPanelClub/StateNoClub/join");
}

class TwoDevicesAtHome : public Lobby {};

TEST_F(TwoDevicesAtHome, WhatOneHasClaimedTheOtherDoesNotOffer) {
  settleIn();
  game.give("achievements", "1", {{"claimed", 1}});
  game.enter();
  game.await(arrived);
  game.run(3);
  // High counts on the server make missions ready to be claimed, so that the badge appears.
  for (auto stat : {"plays", "wins", "words_played", "total_points", "spells", "pp_found"})
    game.give("stats", stat, {{"c", 900}});
  game.await("missionBadge/StateReady");
  Client tablet = secondDevice(game);
  // The tablet claims all missions the player has, not just one, so none is left that could
  // rightly keep the badge in sight.
  for (const auto& mission : Game::Me->getRowSet("missions").toList())
    tablet.send("MissionClaim", {{"missionType", mission->getString("type")}});
  // The badge is still up because the app has not heard of the claims. The touch brings the
  // refusal, and after it the badge must go.
  game.touch("missionBadge/StateReady");
  EXPECT_EQ(message(), "You have already collected this.");
  game.run(1);
  EXPECT_FALSE(Scene::Find("missionBadge/StateReady"));
}
