/*
 * Shows how rewards reach the player: item reveals, packs of spells, daily gifts and bonus codes.
 * Most tests open a dialog or plant goods that the app fetches by itself, step through its states
 * by time or by taps, and then compare what is seen with what the player owns. Callbacks and
 * flights are watched along the way, since a reward is done only when its last piece has landed.
 */
#include "backend/store/Ledger.h"
#include "base/Files.h"
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "economy/packs/ModalPackOpen.h"
#include "economy/rewards/ModalBonusCode.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/system/Device.h"
#include "engine/ui/Group.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "services/Push.h"
#include "support/Shopping.h"

// Amount() gives a list with one token. The tokens are taken out to make a single expression of
// them all.
static Held<OstrandML> currencies(std::vector<std::pair<int, int>> amounts) {
  List tokens;
  for (auto [currency, amount] : amounts)
    tokens.push_back(backend::Ledger::Amount("currencies", currency, amount)[0]);
  return OstrandML::Make(tokens);
}

// Counts the pieces that are on their way at this moment, which sit directly in the topmost layer.
static int flights() {
  return int(
      std::ranges::count_if(CanvasManager::GetLayer(CanvasManager::Layer::TopMost).children(),
                            [](Node* node) { return node->name == "flight"; }));
}

TEST(Reveal, ItemsComeOneByOneAndTheCallbackWaitsForTheLastFlight) {
  Shopping game;
  int landed = 0;
  // One large amount, two small ones and a zero, to see how each of them flies later.
  Ref<ModalItemsReceived> reveal =
      ModalItemsReceived::Make(currencies({{1, 1500}, {2, 3}, {6, 0}, {5, 5}}), [&] { ++landed; });
  game.run(2);
  game.picture("reward_closed.png");
  reveal->tapClaim();
  // Not quite long enough for all items to be shown; the next second finishes it.
  game.run(6.1f);
  EXPECT_FALSE(reveal->state<ModalItemsReceived::StateDone>());
  game.run(1);
  game.picture("reward_four.png");

  game.tap("modalItemsReceived/StateDone/claim");
  // The 1500 coins fly as only 7 pieces, small amounts piece by piece, and the zero not at all: 15
  // together.
  EXPECT_EQ(flights(), 7 + 3 + 0 + 5);
  game.run(1);
  game.picture("reward_flying.png");
  EXPECT_EQ(landed, 0);
  game.await([&] { return landed; });
  // Goes on past the landing, so that leftover flights or a second call would be found.
  game.frame(2);
  EXPECT_EQ(flights(), 0);
  EXPECT_EQ(landed, 1);
}

TEST(Reveal, AnyNumberOfItemsCanBeSkippedAndAskedAbout) {
  Shopping game;
  bool landed = false;
  // Even an empty reward has to call back, or whoever waits for it would be stuck.
  ModalItemsReceived::Make(currencies({}), [&] { landed = true; });
  game.claim();
  EXPECT_TRUE(landed);

  ModalItemsReceived::Make(
      currencies({{1, 9}, {2, 1}, {4, 9}, {5, 9}, {6, 9}, {10, 1}, {11, 1}, {12, 1}}));
  game.touch("modalItemsReceived/StateSkippable/skip");
  game.run(2);
  EXPECT_TRUE(game.reads("modalItemsReceived/prizes").starts_with("9 | Coins | 1 | Gem | "));
  game.picture("reward_eight.png");
  // Eight items need more room than one row, but the whole must stay centred where it was.
  EXPECT_LT((game.node("modalItemsReceived/prizes").anchored() - Vector{0, 260}).length(), 0.1f);
  game.touch("modalItemsReceived/StateDone/claim");

  ModalItemsReceived::Make(OstrandML::Make(backend::Ledger::Amount("spell_packs", 2, 1)));
  game.await("modalItemsReceived/StateDone");
  game.picture("reward_one.png");
  game.touch("modalItemsReceived/prizes/items");
  game.run(0.5f);
  game.picture("reward_explained.png");
  // The explanation has to be fully faded in, not merely exist.
  EXPECT_EQ(game.alpha("modalMessage"), 1);
  EXPECT_EQ(game.message(), "A package with 8 spells.");
  game.touch("modalItemsReceived/StateDone/claim");
}

TEST(Reveal, AnItemThatTheGameDoesNotKnowYetIsClaimedLikeAnyOther) {
  Shopping game;
  bool landed = false;
  // The callback must come although the app has no entry for this currency.
  ModalItemsReceived::Make(currencies({{99, 2}}), [&] { landed = true; });
  game.touch("modalItemsReceived/StateSkippable/skip");
  game.await("modalItemsReceived/StateDone");
  game.touch("modalItemsReceived/prizes/items");  // there is nothing to tell of it
  game.touch("modalItemsReceived/StateDone/claim");
  game.await([&] { return landed; });
}

TEST(Packs, WhatArrivesIsDealtAndLaidOut) {
  Shopping game;
  auto spells = [&] { return Game::Me->getRowSet("spells").sum("amount"); };
  const float before = spells();
  // Giving the pack is enough: the app notices the row and opens the dialog without a tap.
  game.give("spell_packs", "2", {{"amount", 1}});
  game.await("modalPackOpen/StateSkippable");
  game.run(4.4f);
  game.picture("pack_dealing.png");
  game.touch("modalPackOpen/StateSkippable/skip");
  game.await("modalPackOpen/StateDone");
  game.run(1);
  game.picture("pack_grid.png");
  EXPECT_EQ(game.node("modalPackOpen/sheet/window/cards").count(), 8u);
  game.touch("modalPackOpen/StateDone/claim");
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalPackOpen"));
  EXPECT_EQ(spells(), before + 8);
  // The pack is used up, so it will not be opened a second time.
  EXPECT_EQ(game.onServer("spell_packs", "2"), 0);
}

TEST(Packs, AreDealtOnWhenNothingElseIsOpen) {
  Shopping game;
  // The cards are roots of the scene and not children of the dialog. Nothing hides them along with
  // it, so they must be checked by themselves.
  auto cardsLie = [] {
    return std::ranges::any_of(
        Scene::Roots(), [](const Node* root) { return root->name == "card" && root->shown(); });
  };
  game.give("spell_packs", "2", {{"amount", 1}});
  game.await("modalPackOpen/StateSkippable");
  game.run(2);
  EXPECT_TRUE(cardsLie());
  ModalMessage::Make("A friend is here!");
  game.frame();
  EXPECT_FALSE(cardsLie()) << "they would hide the message";
  // Far longer than the dealing takes, yet it has to wait under the message and go on after it.
  game.run(20);
  game.picture("pack_under_message.png");
  // Reading the message also closes it, which lets the cards return.
  game.message();
  game.frame(2);
  EXPECT_TRUE(cardsLie());
  game.await("modalPackOpen/StateDone");
}

TEST(Gifts, TheMorningMailIsShownOnlyWhenItWasGiven) {
  Shopping game;
  const int64_t coins = game.onServer("currencies", "1");
  // The text may already be in the scene while its group is transparent, so the alpha decides
  // whether the player sees it.
  auto isSeen = [] {
    return std::ranges::any_of(Scene::All<Text>(), [](const Text* text) {
      return text->text() == "You've got mail" && Group::On(text->node()).alpha > 0;
    });
  };
  // A day later the next gift is due.
  game.pass(86400);
  // The refusal must lead to a message alone. The mail must not flash up before the server has
  // agreed.
  game.backend.next("FreebiesClaim", RealServer::Trouble::Refusal);
  game.enter();
  EXPECT_TRUE(game.message().starts_with("This gift could not"));
  EXPECT_FALSE(isSeen()) << "for a moment";
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalFreebie"));

  game.enter();
  game.await("modalFreebie");
  game.run(0.5f);
  game.picture("freebie.png");
  EXPECT_TRUE(isSeen());
  game.touch("modalFreebie/buttons/claim");
  EXPECT_GT(flights(), 0);
  // At least 100, as other income may arrive by the same time.
  EXPECT_GE(game.inApp("currencies", "1"), coins + 100);
}

TEST(Gifts, EachBonusCodeGetsItsAnswer) {
  Shopping game;
  // A right code closes the dialog and a wrong one leaves it open, so it is made only when it is
  // missing.
  auto submit = [&](const char* code) {
    if (!Scene::Find("modalBonusCode")) ModalBonusCode::Make();
    game.node("modalBonusCode/body/code").need<InputField>().setText(code);
    game.touch("modalBonusCode/buttons/submit");
  };
  // Space and small letters are accepted: this is claimed as OWL, which the second answer in the
  // list below relies on.
  submit(" owl");
  game.picture("bonus_code.png");
  game.claim();
  game.await([] { return !Scene::Find("modalBonusCode"); });
  for (int other = 1; other <= 100; ++other)  // for the first hundred
    game.backend.world().database.run("INSERT INTO bonusClaims VALUES ('FIRSTPOST', ?)", {other});
  for (auto [code, answer] : {std::pair{"", "Please enter a code."},
                              {"OWL", "You have already claimed this code"},
                              {"HARVEST25", "Bonus code has expired."},
                              {"FIRSTPOST", "Bonus code has expired."},
                              {"' OR 1 --", "Invalid bonus code."}}) {
    submit(code);
    EXPECT_EQ(game.message(), answer);
    game.run(0.5f);
    EXPECT_TRUE(Scene::Find("modalBonusCode")) << "to correct it";
  }
}

// Once the tap on the notification starts the app, and once it arrives in an app that is already
// running.
TEST(Gifts, ACodeInANotificationIsRevealed) {
  for (bool startsTheApp : {true, false}) {
    SCOPED_TRACE(startsTheApp);
    RealGame game;
    game.launch();
    Device::ActAs("android");
    auto send = [](const char* file) {
      Files::Write(Files::Data() / file, R"({"title": "Hello", "data": {"bonusCode": "OWL"}})");
      return (Files::Data() / file).string();
    };
    // Has to be set before the player signs in, for the app looks at it on its way in.
    if (startsTheApp) Push::OpenedBy = send("first.json");
    game.answer("Not now");
    game.await("guest");
    // Marks the daily gift as taken, or its coins would blur the amount at the end.
    game.give("freebies", "1", {{"last", RealGame::Noon}});
    game.enter();
    game.run(4);  // one that is opened sooner counts as having started the app
    game.answer("Open");
    if (!startsTheApp) send("notification.json");
    game.await("modalItemsReceived");
    // OWL brings 200 coins on top of the 500 from the beginning. A code claimed twice, or a gift
    // in between, would show here.
    EXPECT_EQ(game.backend.row(game.me(), "currencies", "1")["amount"], 700);
  }
}
