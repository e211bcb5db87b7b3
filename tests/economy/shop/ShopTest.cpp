/*
 * Drives the shop, the sale dialogs and the payments of the app through its screens, and compares
 * what they show with what the server has stored. Each test starts a game of its own, sets up the
 * player's rows, and arranges the store's answer or the server's trouble before the tap that meets
 * it. The tap is followed by waiting for a dialog or running some seconds. Then onServer() reads
 * the server's side and inApp() the app's copy, which can differ while a purchase is under way.
 * Restarts and a moving clock cover payments that are delivered late and offers that end.
 */
#include "backend/store/Ledger.h"
#include "base/Files.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Context.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "economy/purchases/PublishingIAP.h"
#include "economy/sales/ChickletSalePackage.h"
#include "economy/sales/ModalSaleMainQueue.h"
#include "economy/sales/SharedDailySale.h"
#include "economy/shop/ResolveML.h"
#include "engine/draw/Sprite.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/welcome/BootStrap.h"
#include "support/Shopping.h"
#include "support/Wanderer.h"

namespace {
// Ids of rows in the shop_items table; item() and buy() find the goods by them, so they have to
// match the game's tables.
constexpr int coinsForMoney = 1, fewCoinsForGems = 6, gemsForAView = 13, spellsForGems = 14,
              hintForCoins = 21, clubTilesForGems = 27;
constexpr const char* dialogBuy = "modalSaleMainQueue/body/buy";
// The address already has a query, so tests append further parameters with an ampersand.
constexpr const char* portal = "https://portal.example/?kongregate=1";
}  // namespace

TEST(Shop, WhatCannotBeAffordedIsBoughtOnceTheCoinsAreThere) {
  Shopping game;
  // 10 coins are too few for the hint, which costs 60, so the tap on it leads to the quick buy
  // dialog.
  game.give("currencies", "1", {{"amount", 10}});
  const int64_t hints = game.onServer("currencies", "5");
  game.openShop();
  game.picture("shop.png");
  game.buy(hintForCoins);
  game.await("modalQuickBuy");
  game.run(0.5f);
  game.picture("quick_buy.png");
  EXPECT_EQ(game.text("modalQuickBuy/ribbon"), "Buy Coins");
  EXPECT_EQ(game.text("modalQuickBuy/body/why"), "Your purse is too light for this. Fill it up?");
  EXPECT_EQ(game.reads("modalQuickBuy/body/purse"), "10 | 20");

  game.buy(coinsForMoney);
  game.run(0.5f);
  game.picture("store.png");
  game.touch("question/panel/body/choice3");  // the card is refused
  EXPECT_EQ(game.message(), "Transaction failed, please try again.");
  EXPECT_EQ(game.onServer("currencies", "1"), 10);

  // The refused card has changed nothing, so the same pack can be bought again at once.
  game.buy(coinsForMoney);
  game.touch("question/panel/body/choice1");
  game.claim();
  game.frame();
  EXPECT_FALSE(Scene::Find("modalQuickBuy"));
  // The first claim took the coins. This one takes the hint, which is bought without another tap
  // on it once the coins have arrived.
  game.claim();
  game.run(5);
  game.picture("shop_hints.png");
  // 10 coins + 500 from the pack - 60 for the hint = 450.
  EXPECT_EQ(game.text("coinReceiver/amount"), "450");
  EXPECT_EQ(game.text("hintReceiver/amount"), std::to_string(hints + 1));
  // The hint was ordered once, after the coins had come; the first tap on it did not reach the
  // server as a purchase.
  EXPECT_EQ(game.backend.count("ShopBuy"), 1);
}

TEST(Shop, EachThingTellsWhatItIsAndWhatItCosts) {
  Shopping game;
  game.openShop();
  // The texts of an item are joined with bars in the order in which they are read, so a changed
  // layout shows up here as well as a changed price.
  for (auto [id, reads, picture] : {std::tuple{1, "x500 | $0.99 USD", "icons/reward/coins_1"},
                                    {3, "x4,000 | $4.99 USD | Popular", "icons/reward/coins_3"},
                                    {7, "x2,000 | 190", "icons/reward/coins_stack"},
                                    {13, "x3 | Free", "icons/currency/gem"},
                                    {15, "5 | 2 | 1 | 95 | Popular", "icons/reward/spells_2"},
                                    {hintForCoins, "x1 | 60", "icons/currency/inspire"}}) {
    const std::string item = game.item(id);
    game.run(0.6f);
    EXPECT_EQ(game.reads(item), reads);
    EXPECT_EQ(game.node(item + "/StateIcon").need<Image>().sprite()->name, picture);
  }
  EXPECT_EQ(game.reads("offers/sheet/StateReady"),
            "Welcome Letter | 1,500 | 60 | 1 | 5 | 60% | off | $1.99 USD");
}

TEST(Shop, OffersOnlyWhatIsForThisPlayer) {
  constexpr int clubTiles = 5;  // a shelf
  Shopping game;
  // A requirement of a million coins, which this player does not meet. The overrides are set
  // before the shop is opened, so that it is built from them.
  const Map forTheRich{{"req_ml", backend::Ledger::Amount("currencies", 1, 1000000)}};
  TypeSelect::Select("shop_items", hintForCoins)->setOverrides(forTheRich);
  TypeSelect::Select("shop_items", spellsForGems)->setOverrides({{"active", 0}});
  TypeSelect::Select("shop_categories", clubTiles)->setOverrides(forTheRich);
  game.openShop();
  // Each is missing for another reason: the hint for its own requirement, the spells because they
  // are inactive, and the club tiles because their whole shelf has a requirement.
  for (int id : {hintForCoins, spellsForGems, clubTilesForGems})
    EXPECT_ANY_THROW(game.item(id)) << id;
}

TEST(Shop, WhatIsMissingIsOfferedInPacksThatAreLargeEnough) {
  Shopping game;
  game.give("currencies", "1", {{"amount", 10}});
  // With 10 of 400 coins, 390 are missing. The pack of 500 covers that and is offered; the small
  // one for gems is left out.
  ResolveML(OstrandML::Make(backend::Ledger::Amount("currencies", 1, 400)), {});
  game.await("modalQuickBuy");
  EXPECT_ANY_THROW(game.item(fewCoinsForGems));
  EXPECT_NO_THROW(game.item(coinsForMoney));
  EXPECT_TRUE(Scene::Find("modalQuickBuy/body/purse/coinReceiver/icon")) << "coins fly there";
}

TEST(Shop, ARefusalIsNoRewardAndSpellsAreDealtAtOnce) {
  Shopping game;
  game.give("currencies", "2", {{"amount", 100}});
  game.openShop();
  // Only the next ShopBuy is refused, so the spells further down are sold normally.
  game.backend.next("ShopBuy", RealServer::Trouble::Refusal);
  game.buy(hintForCoins);
  EXPECT_EQ(game.message(), "There was an issue trying to complete this purchase.");
  EXPECT_FALSE(Scene::Find("modalItemsReceived"));
  game.run(0.5f);
  game.item(spellsForGems);
  game.picture("shop_spells.png");
  game.buy(spellsForGems);
  // Nothing is claimed in between: the pack opens without a dialog of received items before it.
  game.await("modalPackOpen", 1);
  // 100 gems less 40 for the spells. The refused hint is priced in coins and does not touch the
  // gems.
  EXPECT_EQ(game.inApp("currencies", "2"), 60);
}

TEST(Shop, ThePlusOfACounterLeadsToItsShelf) {
  Shopping game;
  game.touch("hintReceiver");
  // The list is still moving to the shelf after 0.7 seconds and has come to rest after 2, when
  // taps count again.
  game.run(0.7f);
  const Group& goods = game.node("sharedPanelShop/list/content").need<Group>();
  EXPECT_FALSE(goods.touchable) << "a tap would buy what flies by";
  game.run(1.3f);
  EXPECT_TRUE(goods.touchable);
  // The second value is the place of the shelf in the list. The order makes the list stay where it
  // is, then travel from shelf 3 up to 0 and down to 1.
  for (auto [counter, shelf] :
       {std::pair{"hintReceiver", 3}, {"coinReceiver", 0}, {"gemReceiver", 1}}) {
    game.touch(counter);
    game.run(2);
    const Node& shelves = game.node("sharedPanelShop/list/content/shelves");
    // Measured on the screen, not in the list, because it is the scrolling that is tested.
    const float y = shelves.child(size_t(shelf))->child(0)->toScreen().y;
    EXPECT_TRUE(y > 1600 && y < 1800) << counter << y;
  }
}

TEST(Shop, SeveralCurrenciesAreToppedUpWithGemsWhichMayBeBoughtFirst) {
  Shopping game;
  game.give("currencies", "2", {{"amount", 0}});
  // Asks for 5 of the first currency and 2 of the second in one cost. Amount() gives a list, so
  // its entry is taken out with [0] to put both into one.
  auto costOf = [](int first, int second) {
    return OstrandML::Make(List{backend::Ledger::Amount("currencies", first, 5)[0],
                                backend::Ledger::Amount("currencies", second, 2)[0]});
  };
  std::string outcome;
  // Each call adds one word to the outcome, so the final text proves the order of the results and
  // that no callback ran twice.
  auto resolve = [&](Held<OstrandML> cost) {
    ResolveML(
        cost, [&] { outcome += "paid "; }, [&] { outcome += "failed "; });
  };
  // Currency 13 cannot be topped up with gems, so the whole cost fails without a question.
  resolve(costOf(4, 13));
  EXPECT_EQ(game.message(), "You cannot afford this action.");
  resolve(costOf(4, 6));
  game.await("modalConfirm");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "30", game.reads("modalConfirm")) << "its price";
  game.touch("modalConfirm/buttons/okay");
  // Agreeing to the price of 30 with no gems leads on to buying gems. Closing that dialog gives up
  // the whole action, which is the second "failed".
  game.touch("modalQuickBuy/close");
  resolve(costOf(4, 6));
  game.touch("modalConfirm/buttons/okay");
  game.answer("Buy");
  game.buy(8);
  game.claim();
  game.await([&] { return outcome.ends_with("paid "); });
  EXPECT_EQ(outcome, "failed failed paid ");
  // The pack brings 50 gems. The top-up takes 5 * 4 = 20 for the first currency and 2 * 5 = 10 for
  // the second, which leaves 20.
  EXPECT_EQ(game.onServer("currencies", "2"), 50 - 5 * 4 - 2 * 5);
  // The 5 bought are still there: ResolveML makes sure that the cost can be met, and the spending
  // is left to the callback.
  EXPECT_EQ(game.inApp("currencies", "4"), 5);
}

TEST(Sales, TheDialogTurnsUntilADotIsTappedAndSellsWhatItShows) {
  Shopping game;
  const int64_t coins = game.onServer("currencies", "1");
  auto title = [&] { return game.text("modalSaleMainQueue/ribbon/title"); };
  ModalSaleMainQueue::Make();
  game.frame();
  EXPECT_EQ(game.reads("modalSaleMainQueue/body/payout"), "1,500 | 60 | 1 | 5") << "at once";
  game.run(1);
  EXPECT_EQ(title(), "Welcome Letter");
  EXPECT_TRUE(Scene::Find("modalSaleMainQueue/body/scene/sale_2"));
  EXPECT_EQ(game.text("modalSaleMainQueue/body/buy/content/label"), "$1.99 USD");
  game.picture("sale_welcome.png");
  game.run(12);
  EXPECT_EQ(title(), "Spell Post");
  // A tapped dot stops the turning, so the same offer has to be there 7 seconds later.
  game.tap(game.node("modalSaleMainQueue/body/dots").child(1)->toScreen());
  game.run(7);
  EXPECT_EQ(title(), "Captain's Chest");
  const Node& dots = game.node("modalSaleMainQueue/body/dots");
  for (size_t place = 0; place < dots.count(); ++place)
    EXPECT_EQ(dots.child(place)->find("StateSelected")->shown(), place == 1);
  EXPECT_EQ(game.reads("modalSaleMainQueue/body/line/seal"), "37% | off");
  // Only the beginning is compared, as the seconds go on running.
  EXPECT_TRUE(game.text("modalSaleMainQueue/body/line/left").starts_with("11h 59m"));
  game.picture("sale.png");

  // A cancelled payment leaves the dialog open with the same offer, so the next tap can buy it.
  game.answer("Cancel");
  game.touch(dialogBuy);
  EXPECT_EQ(game.message(), "There was an issue trying to complete this purchase.");
  game.answer("Buy");
  game.touch(dialogBuy);
  game.await("modalItemsReceived");
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalPackOpen")) << "the pack waits for the reveal";
  game.claim();
  game.await("modalPackOpen");
  EXPECT_EQ(game.inApp("currencies", "1"), coins + 5000);

  auto offers = [] { return Context::Get<SalePackages>()->activeSalePackages().size(); };
  // The offer that was just bought is no longer active, which leaves two of three. A day later
  // there are three again.
  EXPECT_EQ(offers(), 2u);
  game.run(1);
  game.pass(86400);
  game.enter();
  game.await([&] { return offers() == 3; });
}

TEST(Sales, WhatAnotherDeviceHasBoughtMeanwhileIsNotSoldAgain) {
  Shopping game;
  for (bool isKnownBefore : {false, true}) {
    // Clears the limit that the pass before has left, or the dialog would not offer this sale.
    game.give("sale_packages", "2", {{"buys", 0}});
    ModalSaleMainQueue::Make();
    game.run(1);
    if (!isKnownBefore) game.answer("Buy");
    // In the first pass the app knows nothing of the other purchase, lets the player pay and
    // learns of the limit from this refusal. In the second the app already has the row with one
    // buy, so no answer of the store is prepared.
    game.backend.next("SalePackageBuy", RealServer::Trouble::Refusal);
    // Has to come after the dialog is open, because an offer that is bought out is not shown in
    // it.
    if (isKnownBefore) game.give("sale_packages", "2", {{"buys", 1}});
    game.touch(dialogBuy);
    game.give("sale_packages", "2", {{"buys", 1}});
    EXPECT_EQ(game.message(), "You've reached the buy limit for this sale!");
    MonoModal::CloseAll();
    game.run(1);
  }
}

TEST(Sales, ATapThatMeantTheOfferBeforeBuysNothing) {
  Shopping game;
  ModalSaleMainQueue::Make();
  game.run(1);
  game.answer("Buy");
  // Waits for the moment at which the dialog turns, since the tap has to come just after it.
  game.await([&] { return game.text("modalSaleMainQueue/ribbon/title") != "Welcome Letter"; });
  game.run(0.4f);
  // 0.4 seconds after the turn a tap may still have been meant for the offer before and is
  // ignored. The same tap 2 seconds later buys, with the store's answer still unused.
  game.tap(dialogBuy);
  game.run(2);
  EXPECT_FALSE(Scene::Find("modalItemsReceived"));
  game.tap(dialogBuy);
  game.await("modalItemsReceived");
}

TEST(Sales, TheShopForgetsAnOfferThatIsBoughtOutAndShowsTheNextRoundOfOneThatIsOver) {
  Shopping game;
  game.openShop();
  game.answer("Buy");
  game.touch("offers/sheet/StateReady/buy");
  game.await("modalItemsReceived");
  // The Welcome Letter is bought out, so the next offer takes its place on the sheet.
  EXPECT_EQ(game.text("offers/sheet/StateReady/ribbon"), "Captain's Chest");
  game.claim();
  game.touch("modalPackOpen/StateSkippable/skip");
  game.touch("modalPackOpen/StateDone/claim");
  // After 8 days the round of this offer is over. The sheet shows the same name again, and
  // expired() tells that it is a new round and not the old one left standing.
  game.pass(8 * 86400);
  game.run(1);
  EXPECT_EQ(game.text("offers/sheet/StateReady/ribbon"), "Captain's Chest");
  EXPECT_FALSE(SalePackages::SortForFeatureSale()->expired());
}

TEST(Sales, OneWhoseTimeIsUpIsNotSold) {
  Shopping game;
  ModalSaleMainQueue::Make();
  game.await([&] { return game.text("modalSaleMainQueue/ribbon/title") == "Captain's Chest"; });
  // Gets past the time after a turn in which taps are ignored; otherwise the tap below would not
  // be answered at all.
  game.run(1);
  // No frame is run between the jump of the clock and the tap, so the dialog still shows the offer
  // that has just ended.
  game.pass(8 * 86400);
  game.tap(dialogBuy);
  EXPECT_EQ(game.message(), "This sale has expired, sorry.");
}

TEST(Sales, OneOfTomorrowIsNotOfferedYet) {
  Shopping game;
  auto packages = Context::Get<SalePackages>();
  const size_t today = packages->activeSalePackages().size();
  // A copy of a sale that is on offer now. Apart from the id just the start differs, so nothing
  // else can be the reason why it is not counted.
  Map tomorrow = packages->activeSalePackages().front()->definition;
  tomorrow.set("id", 99);
  tomorrow.set("start_time", ServerTime::Now() + 3600);
  packages->addSale(std::make_shared<SalePackages::Sale>(tomorrow));
  EXPECT_EQ(packages->activeSalePackages().size(), today);
}

TEST(Sales, OneThatIsDeliveredLateIsRecoveredOnArrival) {
  Shopping game;
  ModalSaleMainQueue::Make();
  game.run(1);
  game.answer("Pay, and get it at the next start");
  game.touch(dialogBuy);
  game.run(1);
  // The player has paid, but the server has not heard of it yet. The restart below has to bring
  // the purchase to it.
  EXPECT_EQ(game.onServer("iaps", "12", "buys"), 0);
  game.start(60);
  game.await([&] { return game.inApp("iaps", "12", "buys") == 1; });
  game.enter();
  EXPECT_EQ(game.message(), "We have provided you with your sales package! Claim it now!");
  game.claim();
  // Purchase 12 is the payment for sale package 2, so the recovered payment has to count as a buy
  // of the package too.
  EXPECT_EQ(game.onServer("sale_packages", "2", "buys"), 1);
}

TEST(Sales, TheSmallerViewsShowThemToo) {
  Shopping game;
  Node& arrows = SharedDailySale::Make()->node();
  Ref<Node> row = FactoryHelpers::create("shared/chickletSalePackage");
  row->need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"sale", SalePackages::SortForFeatureSale()}}));
  // Both views are raised to the layer of the dialogs, and the row is moved down so that they do
  // not cover each other.
  for (Node* view : {&arrows, row.get()})
    TransformExtensions::SetCanvasLayer(*view, CanvasManager::Layer::Modal);
  row->setAnchored({0, -560});
  // One step back lands on the last of the three deals.
  game.touch("sharedDailySale/previous");
  game.picture("sale_views.png");
  EXPECT_TRUE(game.reads("sharedDailySale").starts_with("Deal 3/3 | 60% | 4 | 5 | 200 | 11h 59m "));
  EXPECT_EQ(game.text("chickletSalePackage/name"), "Spell Post");
  game.answer("Buy");
  game.touch("sharedDailySale/buy");
  EXPECT_EQ(game.message(), "You Received");
}

TEST(Store, ARestoreAnswersAndPaysNothingAgain) {
  Shopping game;
  game.openShop();
  game.answer("Buy");
  game.buy(coinsForMoney);
  game.claim();
  const int64_t coins = game.onServer("currencies", "1");
  for (const char* answer : {"Restore", "The store does not answer"}) {
    // Empty means that no answer has come yet, which has to be told apart from the answer false.
    std::optional<bool> restored;
    game.answer(answer);
    PublishingIAP::RestoreIOS([&](bool any) { restored = any; });
    game.await([&] { return restored.has_value(); });
    game.run(1);
    EXPECT_FALSE(*restored);
    EXPECT_FALSE(Scene::Find("modalMessage") || Scene::Find("modalItemsReceived"));
  }
  // One request for the purchase and one for the restore, which the server recognises as paid out
  // already. A store that does not answer causes none.
  EXPECT_EQ(game.backend.count("IAPProcess"), 2);
  EXPECT_EQ(game.onServer("currencies", "1"), coins);
  // After both restores an ordinary purchase has to work as before.
  game.answer("Buy");
  game.buy(coinsForMoney);
  game.await("modalItemsReceived");
}

TEST(Store, ARestoreBringsWhatWasPaidForAndNeverCameAndSaysSo) {
  Shopping game;
  const int64_t coins = game.onServer("currencies", "1");
  game.openShop();
  game.answer("Pay, and get it at the next start");
  game.buy(coinsForMoney);
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalMessage")) << "it has not failed";
  std::optional<bool> restored;
  game.answer("Restore");
  PublishingIAP::RestoreIOS([&](bool any) { restored = any; });
  game.await([&] { return restored.has_value(); });
  // True is reported because this time something was delivered: the 500 coins paid for earlier.
  EXPECT_TRUE(*restored);
  EXPECT_EQ(game.onServer("currencies", "1"), coins + 500);
}

TEST(Store, AWebPortalTakesTheMoneyAndTheGoodsCome) {
  Shopping game(portal);
  const int64_t coins = game.onServer("currencies", "1");
  game.openShop();
  EXPECT_EQ(game.reads(game.item(coinsForMoney)), "x500 | 10 Kreds");
  EXPECT_ANY_THROW(game.item(gemsForAView)) << "a page has no advertisements";
  game.answer("Pay");
  game.buy(coinsForMoney);
  game.claim();
  EXPECT_EQ(game.onServer("currencies", "1"), coins + 500);
}

TEST(Store, AWebPageThatIsReloadedAfterThePaymentStillBringsTheGoodsAndOnlyOnce) {
  Shopping game(portal);
  const int64_t coins = game.onServer("currencies", "1");
  game.openShop();
  game.answer("Pay");
  // The first request is lost on the way, so the payment is made but the server has not seen it.
  game.backend.next("IAPProcess", RealServer::Trouble::LostRequest);
  game.buy(coinsForMoney);
  game.await([&] { return game.backend.count("IAPProcess") == 1; });
  for (int visit : {1, 2}) {
    SCOPED_TRACE(visit);
    game.launch(60);
    game.visit(portal);
    game.await([] { return BootStrap::Complete.get(); });
    game.await([&] { return game.inApp("currencies", "1") == coins + 500; });
    game.run(1);
    // The lost request counts as one, and the first visit sends the second. The count stays at 2
    // on the second visit, so the purchase is not sent again once it is delivered.
    EXPECT_EQ(game.backend.count("IAPProcess"), 2);
  }
}

TEST(Store, TheCodeInTheAddressOfAPageIsTriedOnce) {
  const std::string link = std::string(portal) + "&bonusCode=OWL";
  Shopping game(link);
  game.claim();
  game.await([&] { return LocalStore::Has(std::to_string(game.me()) + "_launch_code"); });
  // Looks into the file itself, since a mark that is only in memory would be lost with the app and
  // the code would be tried again.
  EXPECT_NE(Files::Read(Files::Data() / "store.json").value_or("").find("_launch_code"),
            std::string::npos)
      << "the app may be killed at any moment";
  game.launch(60);
  game.visit(link);
  game.await([] { return BootStrap::Complete.get(); });
  game.enter();
  // The arrival has to be over before the count means anything. The queue may not exist yet, hence
  // the first half of the condition.
  game.goOnUntil(
      [] { return Context::Get<MainQueue>() && Context::Get<MainQueue>()->completed(); });
  EXPECT_EQ(game.backend.count("BonusCode"), 1);
}

TEST(Store, ACodeThatTheServerCouldNotLookAtIsTriedAgainAtTheNextStart) {
  // Starts without a code, so that the table can be taken away before the first attempt.
  Shopping game(portal);
  backend::Database& database = game.backend.world().database;
  auto visit = [&] {
    game.launch(60);
    game.visit(std::string(portal) + "&bonusCode=OWL");
    game.await([] { return BootStrap::Complete.get(); });
    game.enter();
  };
  // With its table renamed the server fails while it looks at the code, which is no verdict on the
  // code, so the next visit has to send it again.
  database.run("ALTER TABLE bonusClaims RENAME TO away");
  game.expectError("bonusClaims");
  visit();
  game.message();
  database.run("ALTER TABLE away RENAME TO bonusClaims");
  visit();
  game.claim();
  EXPECT_EQ(game.backend.count("BonusCode"), 2);
}

TEST(Store, WhatTheServerCouldNotLookAtIsDeliveredAtTheNextStart) {
  Shopping game;
  const int64_t coins = game.onServer("currencies", "1");
  game.openShop();
  game.answer("Buy");
  OstrandAuthorityServer::Singleton().auth = "of a session that has ended";
  game.backend.next("", RealServer::Trouble::Refusal, 9);  // nor is there another one
  game.buy(coinsForMoney);
  EXPECT_EQ(game.message(), "There was an issue trying to complete this purchase.");
  EXPECT_EQ(game.onServer("currencies", "1"), coins);
  // Drops the refusals that are left over, or the new start would meet them as well.
  game.backend.trouble = {};
  game.start(60);
  game.await([&] { return game.inApp("currencies", "1") == coins + 500; });
}

TEST(Sales, InstalmentsThatThePlayerWasAwayForAreStillPaid) {
  constexpr int day = 86400;
  Shopping game;
  // Bought two days ago with one of three instalments taken and one due each day, so two are owed
  // now.
  game.give("sale_packages", "3",
            {{"claims", 1},
             {"total_claims", 3},
             {"buy_time", RealGame::Noon - 2 * day},
             {"claim_frequency", day}});
  // Each call pays one instalment: claims go from 1 to 2 and then to 3 on the same day. A day
  // later they stay at 3, the total.
  for (auto [daysLater, paid] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
    game.pass(daysLater * day);
    bool done = false;
    // The first callback stands in for showing the reward and has to call goOn, or the claim would
    // not get to its end.
    SalePackages::SalePackageClaim([](const auto&, Action goOn) { goOn(); }, [&] { done = true; });
    game.await([&] { return done; });
    EXPECT_EQ(game.onServer("sale_packages", "3", "claims"), 1 + paid);
  }
}

TEST(Shop, SurvivesAPlayerWithoutAPlan) {
  // One short walk by default; with WANDER set there are eight longer ones, each in a new game
  // with a seed of its own.
  const int walks = getenv("WANDER") ? 8 : 1;
  for (int seed = 1; seed <= walks; ++seed) {
    Shopping game;
    game.give("currencies", "2", {{"amount", 300}});
    game.openShop();
    Wanderer(game, seed, seed % 2).walk(walks > 1 ? 90 : 30);
  }
}
