/*
 * Plays rewarded advertisements from the tap to the payout, in the shop, on a button of its own
 * and before a match. view() either sits through one or breaks it off, and only the first may earn
 * anything. Around that the tests move the clock, the connection and the counters of the day to
 * see when a placement is on offer, and count callbacks and commands to see that a reward comes
 * once.
 */
#include "backend/store/Ledger.h"
#include "base/Json.h"
#include "core/canvas/TransformExtensions.h"
#include "data/expressions/OstrandML.h"
#include "economy/ads/AdPlacement.h"
#include "economy/ads/AdWatchButton.h"
#include "economy/ads/ModalPreGameAdPlacement.h"
#include "economy/shop/ResolveML.h"
#include "engine/scene/Template.h"
#include "engine/sound/Mixer.h"
#include "engine/system/Device.h"
#include "presentation/sound/MusicPlayer.h"
#include "server/transport/ServerTime.h"
#include "support/Shopping.h"

static constexpr int freeGems = 13;  // row of "shop_items"

// The same close button ends both kinds of view; only the time before it differs. 3.2 seconds pass
// for a whole view, half a second does not.
static void view(Shopping& game, bool toTheEnd) {
  game.await("advertisement");
  EXPECT_EQ(Mixer::Volume(SoundGroup::Music), 0) << "it has a sound of its own";
  game.run(toTheEnd ? 3.2f : 0.5f);
  game.touch("advertisement/card/buttons/close");
}

TEST(Ads, TheShopGivesGemsForAWholeViewAndThenRests) {
  constexpr int placement = 10;
  Shopping game;
  const int64_t gems = game.onServer("currencies", "2");
  // Muted by choice. The end of an advertisement must not turn the music on again, which is
  // checked further down.
  MusicPlayer::SetMute(true);
  game.openShop();
  game.buy(freeGems);
  view(game, false);
  // Time enough for a command to arrive, if the broken-off view wrongly sent one.
  game.run(1.5f);
  EXPECT_EQ(game.backend.count("VideoAdWatched"), 0);

  // A whole view that the server refuses. It must neither pay nor use up the placement: the next
  // one ends at exactly 3 gems more and one use.
  game.backend.next("VideoAdWatched", RealServer::Trouble::Refusal);
  game.buy(freeGems);
  view(game, true);
  game.touch("modalMessage/buttons/okay");
  game.run(1.5f);

  game.buy(freeGems);
  view(game, true);
  game.claim();
  EXPECT_EQ(game.inApp("currencies", "2"), gems + 3);
  EXPECT_EQ(AdPlayer::GetPlacement(placement)->usedToday(), 1);
  // item() throws for an article that is not on the shelf, and this one leaves it while the
  // placement rests.
  EXPECT_THROW(game.item(freeGems), std::runtime_error);
  EXPECT_EQ(Mixer::Volume(SoundGroup::Music), 0) << "still muted";

  // The rest is two hours: after 7100 seconds it still holds, and 100 more make 7200.
  game.pass(7100);
  EXPECT_FALSE(AdPlayer::GetPlacement(placement)->isAvailable());
  game.pass(100);
  EXPECT_TRUE(AdPlayer::GetPlacement(placement)->isAvailable());
  game.run(1);
  EXPECT_NO_THROW(game.item(freeGems)) << "it is back on its shelf";
  // Now the rest is over, but two views are all that this placement allows in a day.
  game.give("ad_placements", "10", {{"used_today", 2}});
  EXPECT_FALSE(AdPlayer::GetPlacement(placement)->isAvailable());
  // Twelve hours lead into another day, in which the two views no longer count.
  game.pass(12 * 3600);
  EXPECT_TRUE(AdPlayer::GetPlacement(placement)->isAvailable());
  EXPECT_TRUE(game.node("buttonShop/badge").child(0)->shown());
  // Written to another placement, yet it closes this one: the views of all placements are added up
  // against a common limit.
  game.give("ad_placements", "3", {{"last_used", ServerTime::Now()}, {"used_today", 20}});
  EXPECT_FALSE(AdPlayer::GetPlacement(placement)->isAvailable()) << "enough of all for a day";
  EXPECT_FALSE(game.node("buttonShop/badge").child(0)->shown());
}

TEST(Ads, WhatWasTooDearIsPaidOnceAViewHasBroughtWhatWasMissing) {
  Shopping game;
  game.give("currencies", "2", {{"amount", 0}});
  bool paid = false;
  // The price is 3 gems and the purse is empty. One view brings just 3, after which the waiting
  // purchase goes through by itself and its dialog closes.
  ResolveML(OstrandML::Make(backend::Ledger::Amount("currencies", 2, 3)), [&] { paid = true; });
  game.run(2);
  game.buy(freeGems);
  view(game, true);
  game.claim();
  game.await([&] { return paid; });
  EXPECT_FALSE(Scene::Find("modalQuickBuy"));
}

TEST(Ads, AButtonComesBackWhenAnAdvertisementHasLoadedAtLast) {
  Shopping game;
  Node& offer = *Template::FromJson(*Json::Read(R"({"rect": {},
    "components": [{"type": "AdWatchButton", "_button": "@watch", "_placementID": 3, "_successArt": "@thanks"}],
    "children": [{"use": "parts/buttonPrimary", "name": "watch"}, {"name": "thanks", "hidden": true}]})"),
                                    "offer")
                     ->make();
  offer.name = "offer";
  TransformExtensions::SetCanvasLayer(offer, CanvasManager::Layer::Modal);
  int paid = 0;
  offer.need<AdWatchButton>().onMLPayout.listen(nullptr, [&](const auto&) { ++paid; });

  game.touch("offer/watch");
  // Cut off while the first advertisement runs, so no other can be loaded after it and the offer
  // has to hide.
  Device::Online = false;
  view(game, false);
  game.run(3);
  EXPECT_FALSE(offer.shown());
  Device::Online = true;
  game.touch("offer/watch");
  view(game, true);
  game.await("offer/thanks");
  // Two views were begun, but only the whole one pays.
  EXPECT_EQ(paid, 1);
}

TEST(Ads, TheOfferBeforeAMatchGoesOnOnceAfterItsReward) {
  Shopping game;
  game.give("stats", "plays", {{"c", 3}});
  game.pass(61);
  // The rewards are shown by different dialogs, and the match has to wait for either.
  for (auto [placement, reward] : {std::pair{4, "modalItemsReceived"}, {2, "modalPackOpen"}}) {
    int started = 0;
    game.await([id = placement] { return AdPlayer::GetPlacement(id)->isAvailable(); });
    ModalPreGameAdPlacement::Make(AdPlayer::GetPlacement(placement), [&] { ++started; });
    game.run(0.5f);
    game.picture("ad_before_match.png");
    game.touch("modalPreGameAdPlacement/buttons/watch");
    view(game, false);
    // A broken-off view leaves the offer open. It can be tapped again once the next advertisement
    // is ready.
    game.await([id = placement] { return AdPlayer::GetPlacement(id)->isAvailable(); });
    EXPECT_EQ(started, 0) << "nothing was earned yet";
    game.touch("modalPreGameAdPlacement/buttons/watch");
    view(game, true);
    game.touch(reward + std::string("/StateSkippable/skip"));
    game.touch(reward + std::string("/StateDone/claim"));
    // Goes on for a while after the claim, so that a second start would be noticed, too.
    game.run(4);
    EXPECT_EQ(started, 1);
    EXPECT_EQ(Mixer::Volume(SoundGroup::Music), 1) << "it is heard again";
  }
  // Of the two rewards only the pack needs converting.
  EXPECT_EQ(game.backend.count("SpellConvertAll"), 1);
  bool started = false;
  ModalPreGameAdPlacement::Make(AdPlayer::GetPlacement(4), [&] { started = true; });
  game.touch("modalPreGameAdPlacement/buttons/no");
  EXPECT_TRUE(started) << "without a reward, too";
}
