// Nothing is paid twice and nothing paid is lost: every command that spends or grants, in every
// kind of bad luck. A new command needs one more entry in `payments`.
#include "backend/store/Ledger.h"
#include "base/Json.h"
#include "base/Numbers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "economy/sales/ModalSaleMainQueue.h"
#include "engine/ui/Button.h"
#include "server/transport/ServerRequest.h"
#include "support/Shopping.h"

namespace {
// One row that the player owns before the command is sent. Only the columns named here are
// written, so a row may carry more than its entry shows.
struct Given {
  std::string set, key;
  Map columns;
};
// What a payment must do to one cell, or to the sum of a column over a whole set, once it has gone
// through.
struct Change {
  const char *set, *key;  // no key: all rows of the set together
  // The difference between before and after, not the final value. So an entry stays right whatever
  // a new player begins with: 60 coins spent is -60 with any purse.
  int by;
  const char* column = "amount";
};
// What the game fetches by itself at its next start when the command did not go through.
enum class Owed { No, UnlessRefused, Always };
// The table fills this by position. A new field belongs at the end, or every entry shifts; and an
// entry that names `owed` but has no button must hold that place with {}.
struct Payment {
  const char* name;
  const char* command;
  Map fields;  // as texts
  std::vector<Given> given;
  std::vector<Change> changes;
  // Leads to the button that sends the command and answers its path. Without it the command is sent
  // as it stands, and the server must refuse it a second time.
  std::function<std::string(Shopping&)> button = {};
  // With No, a command lost together with the app is simply gone, and nothing may have changed.
  Owed owed = Owed::No;
};

// The comma opens the shop before item() looks for the article in it; the path exists only while
// that shelf is shown.
std::function<std::string(Shopping&)> shopItem(int id) {
  return [id](Shopping& game) { return game.openShop(), game.item(id) + "/buy"; };
}
std::string firstOffer(Shopping&) {
  return ModalSaleMainQueue::Make(), "modalSaleMainQueue/body/buy";
}

// Keys of rows in "currencies". `all` is the null key that makes a Change count its whole set.
constexpr const char *coins = "1", *gems = "2", *hints = "5", *dust = "6", *all = nullptr;
// Sets the amount and does not add to it: holds(coins, 500) leaves exactly 500, whatever was
// there.
Given holds(const char* currency, int amount) {
  return {"currencies", currency, {{"amount", amount}}};
}
// For costs as well, with a negative number.
Change gains(const char* currency, int by) { return {"currencies", currency, by}; }
// Or it would be claimed on the way, and pay as well.
Given achieved(const char* id) { return {"achievements", id, {{"claimed", 1}}}; }
// The room has to be the one that the test notes as played, "room1", or the commands that end a
// match would not find it.
const Given inAMatch{"personal", "", {{"in_room", "room1"}, {"in_opponent", 301}}};

// Nine rows with one piece each, keyed "5|0|682001" to "5|8|682001".
std::vector<Given> wholePuzzle() {  // of the event that runs when every test begins
  std::vector<Given> given{achieved("35")};
  for (int index = 0; index < 9; ++index)
    given.push_back(
        {"collection_pieces", "5|" + std::to_string(index) + "|682001", {{"amount", 1}}});
  return given;
}

// clang-format off
const Payment payments[] = {
  {"ShopItem", "ShopBuy", {}, {holds(coins, 500)}, {gains(coins, -60), gains(hints, 1)}, shopItem(21)},
  {"CoinsForMoney", "IAPProcess", {}, {}, {gains(coins, 500), {"iaps", "1", 1, "uses"}}, shopItem(1), Owed::UnlessRefused},
  {"OfferReceipt", "IAPProcess", {}, {}, {gains(coins, 1500), gains(gems, 60)}, firstOffer, Owed::UnlessRefused},
  {"OfferGoods", "SalePackageBuy", {}, {}, {gains(coins, 1500), {"iaps", "12", 1, "uses"}}, firstOffer, Owed::Always},
  {"Recovery", "SalePackagesRecover", {}, {{"iaps", "13", {{"buys", 1}}}}, {gains(gems, 240)}, {}, Owed::Always},
  {"Instalment", "SalePackageClaim", {{"salePackageId", "3"}},
   {{"sale_packages", "3", {{"claims", 1}, {"total_claims", 2}}}}, {gains(gems, 240)}},
  {"TopUp", "CurrencyTopUp", {{"map", R"({"6":"4"})"}}, {holds(gems, 30)}, {gains(gems, -20), gains(dust, 4)}},
  {"Pack", "SpellPackConvert", {{"spellPackType", "2"}}, {{"spell_packs", "2", {{"amount", 1}}}},
   {{"spell_packs", "2", -1}, {"spells", all, 8}}, {}, Owed::Always},
  {"AllPacks", "SpellConvertAll", {}, {{"spell_packs", "1", {{"amount", 2}}}, holds("8", 1), holds("12", 2)},
   {{"spell_packs", "1", -2}, gains("12", -2), {"spells", all, 9}}, {}, Owed::Always},
  {"Freebie", "FreebiesClaim", {}, {{"freebies", "1", {{"last", 0}}}}, {gains(coins, 100), gains(hints, 1)}, {}, Owed::Always},
  {"Code", "BonusCode", {{"code", "OWL"}}, {}, {gains(coins, 200), gains(hints, 2)}},
  {"Advertisement", "VideoAdWatched", {{"placementId", "10"}}, {}, {gains(gems, 3)}},
  {"Spell", "SpellBuy", {{"spellType", "1"}}, {holds(dust, 4)}, {gains(dust, -3), {"spells", "1", 1}}},
  {"SpellSold", "SpellSell", {{"spellType", "1"}}, {{"spells", "1", {{"amount", 1}}}}, {gains(dust, 1), {"spells", "1", -1}}},
  {"Hint", "GameInspire", {}, {holds(hints, 1)}, {gains(hints, -1)}},
  {"PuzzleToken", "CollectionConvert", {{"collectionConversionType", "1"}}, {holds("3", 1)},
   {gains("3", -1), {"collection_pieces", all, 1}}, {}, Owed::Always},
  {"Puzzle", "CollectionComplete", {{"collectionType", "5"}}, wholePuzzle(), {gains(coins, 250), {"collections", "5", 1, "completions"}}},
  {"PuzzleScrap", "CollectionItemScrap", {{"eventType", "1"}}, {{"collection_pieces", "4|0|681901", {{"amount", 3}}}},
   {gains(dust, 3), {"collection_pieces", all, -3}}, {}, Owed::Always},
  {"PuzzleGroup", "CollectionGroupClaim", {{"collectionGroupType", "1"}},
   {{"collections", "1", {{"completions", 1}}}, {"collections", "2", {{"completions", 1}}}, {"collections", "3", {{"completions", 1}}}},
   {gains(gems, 25)}},
  {"Mission", "MissionClaim", {{"missionType", "9"}},
   {{"missions", "9", {{"type", 9}, {"active", 1}}}, {"stats", "spells", {{"c", 1}}}, achieved("27")}, {gains(dust, 2)}},
  {"Achievement", "AchievementClaim", {{"typeId", "1"}}, {{"stats", "plays", {{"c", 1}}}}, {gains(coins, 50)}, {}, Owed::Always},
  {"Win", "GameAfter", {{"myScore", "90"}, {"win", "1"}, {"clubTiles", "1"}, {"puzzlePieces", "1"}},
   {inAMatch, achieved("1"), achieved("6")}, {gains(coins, 60), gains("7", 20), gains("4", 1), {"collection_pieces", all, 3}}},
  {"Surrender", "GameSurrender", {}, {inAMatch, holds("7", 50)}, {gains("7", -12)}},
  {"WinGift", "WingiftOpen", {{"winGiftId", "1"}}, {{"win_gifts", "1", {{"type", 1}, {"wins", 3}}}}, {gains(coins, 150), gains(hints, 1)}},
  {"Dice", "GameMinigameReward", {{"points", "1000"}}, {{"stats", "plays", {{"c", 1}}}, achieved("1")}, {gains(coins, 40), gains(gems, 8)}},
  {"Prize", "MessageOpenAttachment", {{"messageId", "9"}},
   {{"messages", "9", {{"attachment", Json::Write(backend::Ledger::Amount("currencies", 1, 300))}}}}, {gains(coins, 300)}},
  {"Gift", "GiftingSendAmount", {{"giftingType", "2"}, {"recipient", "301"}, {"amount", "1"}, {"rowKey", "5"}},
   {{"letter_tiles", "5", {{"amount", 1}}}}, {{"letter_tiles", "5", -1}}},
  {"Referral", "ReferralRewardClaim", {{"referredUserId", "301"}, {"referralRewardType", "1"}},
   {{"referred_users", "301", {{"rewards", "[1]"}}}}, {gains(coins, 300)}},
  {"SecondDevice", "ClaimMobileBonus", {}, {{"stats", "mobile_sessions", {{"c", 1}}}}, {gains(gems, 20)}},
  {"ClubFounded", "AllianceCreate", {{"name", "Paper Boats"}, {"joinRules", "0"}, {"news", ""}, {"description", ""}},
   {holds(coins, 1200)}, {gains(coins, -500)}},
  {"SpellSwap", "SpellReplace", {}, {holds(coins, 30)}, {gains(coins, -25)}},
  {"ClubTile", "ClubTileConvert", {}, {holds("4", 1)}, {gains("4", -1), {"letter_tiles", all, 1}}},
  {"ClubDiscard", "ClubTileDiscard", {{"clubTileIds", "[5]"}}, {{"letter_tiles", "5", {{"amount", 1}}}}, {{"letter_tiles", "5", -1}}},
  {"ClubHint", "ClubInspireUnlock", {}, {holds(hints, 3)}, {gains(hints, -1)}},
  {"SpellCast", "SpellConsume", {{"spellType", "1"}}, {{"spells", "1", {{"amount", 1}}}, achieved("27")}, {{"spells", "1", -1}}},
  {"Notifications", "IOSNotifBonus", {}, {}, {gains(coins, 200), gains(hints, 2)}},
  {"Onboarding", "TutorialSeen", {{"tutorial", "mainTutorial"}}, {{"personal", "", {{"mainTutorial", 0}}}}, {{"spells", all, 8}}},
  {"WaitingPoints", "EventsConvertPoints", {}, {holds("9", 40)}, {gains("9", -40)}, {}, Owed::Always},
  {"DoubledPoints", "TournamentPointsDoubled", {}, {{"personal", "", {{"points_to_double", 40}}}}, {{"personal", "", -40, "points_to_double"}}},
};
// clang-format on

enum class Luck {
  // Both requests leave while the answer to the first is held up, so the second cannot know how
  // the first ended.
  DoubleTap,
  // The command never takes effect at first; carryOn() taps retry when the connection error shows.
  LostRequest,
  // The server has done its work, but the app does not learn of it. The retry must not do it
  // again.
  LostAnswer,
  // A lost answer as well, but the retry meets a server that was restarted in between. What it
  // knows of the first command has to outlast that.
  ServerKilled,
  // The app is told no, and is then started anew to see what it fetches by itself.
  Refusal,
  // The request is lost and the app gone before it can retry, so only the next start can make up
  // for it.
  AppKilledBefore,
  // The request gets through, but the app is gone before the delayed answer. The next start must
  // show the result without a second payment.
  AppKilledAfter
};
// In the order of Luck, as these name the tests and their number sets the range of the parameter.
const char* const lucks[] = {"DoubleTap", "LostRequest",     "LostAnswer",    "ServerKilled",
                             "Refusal",   "AppKilledBefore", "AppKilledAfter"};

// Says yes to whatever comes up, until nothing has for a while.
void carryOn(Shopping& game) {
  // Counts turns in a row without any event. Each tap or running animation sets it back, so the
  // loop ends only after nineteen more turns in which nothing came up.
  for (int quiet = 0; quiet < 20; ++quiet) {
    game.frame(1, 0.3f);
    for (const char* button :
         {"modalConnectionError/buttons/retry", "modalItemsReceived/StateDone/claim",
          "modalMessage/buttons/okay", "modalPackOpen/StateDone/claim",
          "modalFreebie/buttons/claim", "modalPuzzleScrap/buttons/claim"}) {
      // A button may be there before it can be used, while its dialog still opens. It is passed
      // over and looked at again in the next turn.
      if (Node* found = Scene::Find(button); !found || !found->need<Button>().interactable())
        continue;
      game.touch(button);
      quiet = 0;
      // One tap a turn: it may close the dialog, and the next button is to be looked up in the
      // scene that results.
      break;
    }
    // These may be busy without offering a button yet. Counting them as events keeps the loop from
    // leaving in the middle of a reveal.
    for (const char* show :
         {"modalItemsReceived", "modalPackOpen", "sharedPuzzleExchange", "flight"})
      if (Scene::Find(show)) quiet = 0;
  }
}

// What the app believes. A row that does not exist yet counts as 0, so a first grant of something
// can be compared like any other.
int64_t inApp(const Change& change) {
  auto& rows = Game::Me->getRowSet(change.set);
  auto row = change.key ? rows.get(change.key) : nullptr;
  return change.key ? (row ? row->getLong(change.column) : 0) : int64_t(rows.sum(change.column));
}

// The same value as the server has it. The null key is read as in inApp(), or the two could not be
// compared.
int64_t onServer(Shopping& game, const Change& change) {
  if (change.key) return game.onServer(change.set, change.key, change.column);
  int64_t sum = 0;
  game.backend.change([&](backend::Rows& rows) {
    for (auto* row : rows.all(backend::player(game.me()), change.set))
      sum += row->whole(change.column);
  });
  return sum;
}

// The parameter is a pair of indices: into `payments`, and into `lucks`.
class Payments : public testing::TestWithParam<std::tuple<size_t, int>> {};
}  // namespace

// Plants the given rows, measures, arms the trouble, sends the command, and lets the app carry on
// or start anew. Then each difference must be the whole change or none, and the app must agree
// with the server.
TEST_P(Payments, EndAsTheTablesSay) {
  using Trouble = RealServer::Trouble;
  const Payment& payment = payments[std::get<0>(GetParam())];
  const Luck luck = Luck(std::get<1>(GetParam()));
  Shopping game;
  // Only who leaves before the last turn surrenders.
  const int turnsEnded = payment.command == std::string_view("GameSurrender") ? 3 : 10;
  game.backend.notePlayed("room1", {game.me()}, {{"turnsEnded", turnsEnded}});
  // Behind the app's back, or it would go for packs and the like by itself.
  for (const Given& given : payment.given) {
    // A button belongs to the app, which must know of the goods before it lets the player pay with
    // them. So here it is told, too.
    if (payment.button) game.give(given.set, given.key, given.columns);
    game.backend.change([&](backend::Rows& rows) {
      for (auto [column, value] : given.columns)
        rows.row(backend::player(game.me()), given.set, given.key).set(column, value);
    });
  }
  // Measured after the given rows are in and before the command leaves; only then is the
  // difference due to the command alone.
  std::vector<int64_t> before;
  for (const Change& change : payment.changes) before.push_back(onServer(game, change));

  // Indexed by Luck, so the order must be kept. Killing the server builds on a lost answer,
  // killing the app on a lost request or a mere delay.
  const Trouble troubles[] = {Trouble::Delay,      Trouble::LostRequest, Trouble::LostAnswer,
                              Trouble::LostAnswer, Trouble::Refusal,     Trouble::LostRequest,
                              Trouble::Delay};
  game.backend.next(payment.command, troubles[int(luck)]);
  // The game may have sent the same command on its start. The wait below is therefore for one more
  // than this, not for the first.
  const int sent = game.backend.count(payment.command);
  game.answer("Buy");
  const std::string button = payment.button ? payment.button(game) : "";
  game.run(0.5f);
  auto ask = [&] {
    if (payment.button)
      game.tap(button.c_str());
    else
      ServerRequest::Send(payment.command, {}, payment.fields, {});
  };
  ask();
  if (luck == Luck::DoubleTap) ask();
  // Only when the server has counted the command may anything be killed, or the bad luck would
  // strike before there was something to lose.
  game.await([&] { return game.backend.count(payment.command) > sent; });

  if (luck == Luck::ServerKilled) game.backend.restart();
  const bool killed = luck == Luck::AppKilledBefore || luck == Luck::AppKilledAfter;
  // A killed app gets no chance to tap retry; that would turn its case into a plain lost request.
  if (!killed) carryOn(game);
  const bool refused = luck == Luck::Refusal;
  if (killed || refused) {
    game.start(60);
    game.run(1);
    game.enter();
    carryOn(game);
  }

  // CoinsForMoney is owed UnlessRefused: after a refusal 0 coins are expected, after
  // AppKilledBefore all 500. ShopItem is owed No, so AppKilledBefore leaves it at 0 as well. Every
  // other luck must end with the payment made.
  const bool happened = refused ? payment.owed == Owed::Always
                                : luck != Luck::AppKilledBefore || payment.owed != Owed::No;
  for (size_t i = 0; i < before.size(); ++i) {
    const Change& change = payment.changes[i];
    // A null key has to become an empty text here, as a std::string must not be built from a null
    // pointer.
    SCOPED_TRACE(change.set + std::string(" ") + (change.key ? change.key : ""));
    // Equality catches both faults: ShopItem paid twice would show -120 coins, and lost 0, where
    // -60 is due.
    EXPECT_EQ(onServer(game, change) - before[i], happened ? change.by : 0);
    EXPECT_EQ(inApp(change), onServer(game, change));
    // Compared as texts, since equal literals need not share an address, and only after the test
    // for null.
    if (change.set == std::string("currencies") && change.key && change.key == std::string(coins)) {
      EXPECT_EQ(game.text("coinReceiver/amount"), Numbers::Grouped(onServer(game, change)));
    }
  }
}

// Every payment meets every luck, so one more entry in the table brings seven more tests.
INSTANTIATE_TEST_SUITE_P(All, Payments,
                         testing::Combine(testing::Range(size_t(0), std::size(payments)),
                                          testing::Range(0, int(std::size(lucks)))),
                         [](const auto& info) {
                           // Gives names such as "ShopItem_LostAnswer". GoogleTest wants them
                           // unique and made of letters, digits and underscores, which binds the
                           // names in both tables.
                           return payments[std::get<0>(info.param)].name + std::string("_") +
                                  lucks[std::get<1>(info.param)];
                         });
