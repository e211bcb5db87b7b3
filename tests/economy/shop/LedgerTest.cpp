/*
 * Takes one player through the server's ledger: charges, goals, best scores, extended times and
 * chance drops. Everything happens inside a single change() on the same rows, and the steps build
 * on each other, as the gems left by one charge decide the next.
 */
#include "backend/store/Ledger.h"

#include "support/RealGame.h"

TEST(Ledger, ChargesAllOrNothingAndCountsGoalsFromTheirBeginning) {
  RealGame game;
  game.backend.change([&](backend::Rows& rows) {
    using backend::Ledger;
    Ledger ledger(rows, game.backend.world().tables, backend::player(5000));
    auto gems = [](int count) { return Ledger::Amount("currencies", 2, count)[0]; };
    ledger.grant(List{gems(10)});
    // Each 6 could be paid from 10 gems, but not both. The amounts of one thing must be added up
    // before they are compared.
    EXPECT_FALSE(ledger.charge(List{gems(6), gems(6)}));
    EXPECT_FALSE(ledger.charge(List{gems(6), Ledger::Amount("currencies", 1, 1)[0]}));
    const Value threeSpells = Map{{"type", "rowSet"},   {"rowSet", "spells"}, {"test", "sum"},
                                  {"column", "amount"}, {"operator", ">="},   {"target", 3}};
    EXPECT_FALSE(ledger.charge(List{gems(6), threeSpells})) << "whoever buys it needs these, too";
    // 6 and 4 are exactly 10, so this also proves that the refused charges took nothing.
    EXPECT_TRUE(ledger.charge(List{gems(6), gems(4)}));
    EXPECT_FALSE(ledger.meets(List{gems(1)}));

    const Value twoMatches = game.backend.world().tables.row("missions", 2)["requires"];
    // These seven matches lie before begin() and must not help: the progress after one more is 1,
    // not 8.
    ledger.count("plays", 7);
    ledger.begin(twoMatches);
    ledger.count("plays");
    EXPECT_EQ(ledger.progress(twoMatches), 1);
    EXPECT_FALSE(ledger.meets(twoMatches));
    ledger.count("plays");
    EXPECT_TRUE(ledger.meets(twoMatches));

    for (int score : {90, 40}) ledger.keepBest("best_game_score", score);
    EXPECT_EQ(ledger.stat("best_game_score"), 90);

    const Value anotherHour = Map{{"type", "cell"},
                                  {"rowSet", "personal"},
                                  {"rowKey", ""},
                                  {"column", "sales_daily_reset"},
                                  {"operator", "time_extend"},
                                  {"target", 3600}};
    // The second hour is added to the end of the first, not to the present: one hour from now,
    // then two.
    for (int hours : {1, 2}) {
      ledger.grant(List{anotherHour});
      EXPECT_EQ(rows.row(backend::player(5000), "personal")["sales_daily_reset"],
                backend::World::Now() + hours * 3600);
    }

    // The condition leaves a single candidate, which makes a draw by chance certain.
    EXPECT_EQ(ledger.draw("spells", "weight", {Value(List{"id", "=", 7})}), 7);
    const List drawn =
        ledger.grant(game.backend.world().tables.row("chance_drop_groups", 1)["payout"]);
    EXPECT_EQ(game.backend.world().tables.rows("spells")[drawn[0]["rowKey"].text()]["rarity"],
              Value(1));
    EXPECT_TRUE(ledger.meets(drawn));
  });
}
