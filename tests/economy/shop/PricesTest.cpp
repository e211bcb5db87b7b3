// The prices of the design tables must not contradict each other. All is counted in gems; see
// backend/data/README.md.
#include <cmath>
#include <set>

#include "base/Json.h"
#include "data/Forward.h"
#include "support/RealGame.h"

namespace {
// Reads the tables of a running backend and brings their costs and payouts to a common measure,
// gems or dust, for the tests to compare.
class Prices : public testing::Test {
 protected:
  const Map& table(const char* name) { return game.backend.world().tables.rows(name).map(); }
  const Value& setting(const char* name) { return game.backend.world().tables.setting(name); }
  // An empty cell or one without a number counts as 0.
  static double number(const Value& cell) { return cell.toDouble().value_or(0); }
  // Costs and payouts are stored as text, a JSON list with one token for each thing.
  static List tokens(const Value& cell) { return Json::ReadOrNone(cell.text()).list(); }
  // Set and key in one word, as the tests name things: "currencies" and "2" give "currencies2".
  static std::string thing(const Value& token) {
    return textForm(token["rowSet"]) + textForm(token["rowKey"]);
  }
  // Several tokens of the same thing are added up; a thing that is not in the expression gives 0.
  static double amount(const Value& expression, const std::string& of) {
    double sum = 0;
    for (const Value& token : tokens(expression))
      sum += thing(token) == of ? number(token["target"]) : 0;
    return sum;
  }

  static constexpr double coinsPerGem = 10, gemsPerDollar = 60;
  // 30 gems and 50 coins make 35. Anything else in the cost is left out.
  static double inGems(const Value& cost) {
    return amount(cost, "currencies2") + amount(cost, "currencies1") / coinsPerGem;
  }

  // Of one such thing in the shop, at its best and at its worst.
  std::pair<double, double> unitPrices(const std::string& of) {
    // Begins at the wrong ends so that the first article sets both. For a thing that no article
    // pays out it stays at 1e9 and 0.
    std::pair<double, double> range{1e9, 0};
    for (auto [id, item] : table("shop_items")) {
      // Leaves out what is not priced in goods, and what does not hold the thing, by which the
      // next line would divide.
      if (item["pricing"] != "OML" || !amount(item["payout"], of)) continue;
      // The whole cost is put on this one thing: 60 coins for a single hint are 6 gems each.
      const double each = inGems(item["cost"]) / amount(item["payout"], of);
      range = {std::min(range.first, each), std::max(range.second, each)};
    }
    return range;
  }

  // Of a week with four matches a day, half of them won, without any mission and last in every
  // tournament.
  using Income = std::vector<std::pair<Value, double>>;  // payouts, and how often they come
  // Four matches on seven days are 28, and half of them 14.
  static constexpr int days = 7, matches = 28, wins = 14;
  Income weekly() {
    return {{setting("win_payout"), wins},          {table("freebies")["1"]["payout"], days},
            {table("freebies")["2"]["payout"], 1},  {table("win_gifts")["1"]["payout"], 1},
            {table("win_gifts")["2"]["payout"], 1}, {table("tiered_rewards")["1"]["payout"], days}};
  }
  static double sum(const Income& income, const char* of) {
    double sum = 0;
    for (auto& [payout, times] : income) sum += amount(payout, of) * times;
    return sum;
  }

  // What the spells of a pack are worth in dust, where `column` chooses between buying and selling
  // them. Three spells at 3 dust and one at 10 make 19.
  double inDust(const Value& pack, const char* column) {
    double sum = 0;
    for (const Value& drop : tokens(pack["drop_data"]))
      sum += number(drop["amount"]) *
             amount(table("rarities")[textForm(drop["rarity"])][column], "currencies6");
    return sum;
  }

  void give(const Client& player, const char* currency, int count) {
    game.backend.change([&](backend::Rows& rows) {
      rows.row(backend::player(player.user), "currencies", currency).set("amount", count);
    });
  }

  RealGame game;
};
}  // namespace

TEST_F(Prices, NoWayToAThingCostsHalfAgainAsMuchAsAnother) {
  for (const char* of :
       {"currencies1", "currencies4", "currencies5", "currencies6", "spell_packs1"})
    EXPECT_LT(unitPrices(of).second, 1.5 * unitPrices(of).first) << of;
}

TEST_F(Prices, CoinsForMoneyAreNoWorseThanThroughGems) {
  // Articles of the same price are added up, so this relies on coins and gems being sold in the
  // same steps.
  std::map<double, double> coins, gems;  // by price
  for (auto [id, item] : table("shop_items")) {
    if (item["pricing"] != "IAP") continue;
    const double dollars = number(table("iaps")[textForm(item["cost"])]["price_usd"]);
    coins[dollars] += amount(item["payout"], "currencies1");
    gems[dollars] += amount(item["payout"], "currencies2");
  }
  // A price without any gems reads as 0 and asks for nothing. Where a price buys 50 gems, it must
  // buy at least 500 coins.
  for (auto [dollars, count] : coins) EXPECT_GE(count, gems[dollars] * coinsPerGem) << dollars;
}

TEST_F(Prices, ChoosingSpellsCostsMoreThanDrawingThemAndSellingThemGainsNothing) {
  // Each comparison takes the prices that make it hardest: the cheapest dust against the dearest
  // pack for choosing, the dearest dust against the cheapest pack for selling.
  const auto [cheapDust, dearDust] = unitPrices("currencies6");
  for (const char* id : {"1", "2", "3", "4"}) {
    const auto [cheapPack, dearPack] = unitPrices(std::string("spell_packs") + id);
    EXPECT_GT(inDust(table("spell_packs")[id], "cost") * cheapDust, dearPack) << id;
    EXPECT_LT(inDust(table("spell_packs")[id], "payout") * dearDust, cheapPack) << id;
  }
}

TEST_F(Prices, AnOfferHoldsWhatItClaims) {
  for (auto [id, sale] : table("sale_packages")) {
    // Coins and gems count at their fixed rates. The loop adds goods at their dearest price in the
    // shop, and what no article pays out adds 0.
    double worth = inGems(sale["payout"]);
    for (const Value& token : tokens(sale["payout"]))
      if (thing(token) != "currencies1")
        worth += number(token["target"]) * unitPrices(thing(token)).second;
    // The claim is in dollars, hence the division. It must be covered by the goods, and be more
    // than the offer costs.
    EXPECT_GE(worth / gemsPerDollar, number(sale["value"])) << id;
    EXPECT_GT(number(sale["value"]), number(table("iaps")[textForm(sale["cost"])]["price_usd"]))
        << id;
  }
}

TEST_F(Prices, AWeekWithoutMoneyPaysForAClubAndASpellInEveryMatch) {
  // The club is paid first, and what is left of the coins goes into packs.
  const Income income = weekly();
  const double coins =
      sum(income, "currencies1") - amount(setting("alliance_create_cost_ml"), "currencies1");
  // Rounded down, as only whole packs can be bought.
  const double letters = sum(income, "spell_packs1") +
                         std::floor(coins / coinsPerGem / unitPrices("spell_packs1").second);
  const double chosen = std::floor(sum(income, "currencies6") /
                                   amount(table("rarities")["1"]["cost"], "currencies6"));
  // A pack counts as three spells. With 6 packs and 10 chosen spells that is 28, just one for each
  // match.
  EXPECT_GE(3 * letters + chosen, matches);
}

TEST_F(Prices, NothingIsSoldOrGivenThatNoScreenAsksFor) {
  for (const char* name :
       {"sale_packages", "shop_items", "freebies", "collection_groups", "win_gifts", "missions"})
    for (auto [id, row] : table(name))
      EXPECT_EQ(amount(row["payout"], "currencies13"), 0) << name << id;
}

// Two wins a day, and never the piece that a match hides.
TEST_F(Prices, TheWinsOfItsDaysFinishAPuzzle) {
  // The period is in seconds. An event of seven days would give 14 wins.
  const double wins = 2 * number(table("event_schedule")["1"]["period"]) / 86400;
  const int tokens = int(wins * amount(setting("win_payout"), "currencies3")), players = 30;
  int finished = 0;
  for (int i = 0; i < players; ++i) {
    // A new player for each try, or the pieces of one would help the next.
    Client player = game.backend.player("Player" + std::to_string(i));
    give(player, "3", tokens);
    // A set, as a piece drawn twice does not help. Nine different ones are the whole puzzle.
    std::set<int> pieces;
    for (int token = 0; token < tokens; ++token)
      pieces.insert(
          player.send("CollectionConvert", {{"collectionConversionType", "1"}})["itemIndex"]
              .toInt()
              .value());
    finished += pieces.size() == 9;
  }
  // It is left to chance, so not everybody has to finish: more than 20 of the 30.
  EXPECT_GT(finished, players * 2 / 3);
}

TEST_F(Prices, EverySpellCanBeDrawn) {
  Client player = game.backend.player("Ann");
  // Spells are drawn by chance. So many draws make it all but sure that even a rare one turns up,
  // if it can be drawn at all.
  give(player, "8", 1500);
  const Map reply = player.send("SpellConvertAll");
  for (auto [id, spell] : table("spells"))
    EXPECT_TRUE(std::ranges::count(reply["drops"].list(), spell["id"])) << id;
}
