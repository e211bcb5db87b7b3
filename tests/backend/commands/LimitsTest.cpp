// What the app never asks for, since its buttons know the limits, the server refuses all the same.
#include <gtest/gtest.h>

#include "backend/Commands.h"
#include "backend/gate/Gate.h"
#include "support/Client.h"

using namespace backend;

// Tries each command on both sides of a limit: with the limiting cell at a value that must be
// refused, then at one that must be allowed. The rest of the state is the same in both runs, so
// the difference in the answer comes from that cell.
TEST(Limits, HoldForWhoeverAsksAllTheSame) {
  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  Client ann{world.keys, Client::To(gate)};
  ann.signIn("ann");
  struct Cell {
    const char *set, *key, *column;
    // Left out in the limit cells, since refused and allowed supply their values.
    int64_t value = 0;
  };
  // The number of the current day, as the day columns of gifts hold it.
  const int64_t now = World::Now(), today = now / 86400;
  // A view an hour ago, so that the waiting time is over and the count for the day is what
  // decides.
  const Cell viewed{"ad_placements", "1", "last_used", now - 3600};
  // Used by two cases: one limits the tiles in hand, the other the gifts sent today.
  const Map tile{{"giftingType", "2"}, {"recipient", "301"}, {"amount", "1"}, {"rowKey", "5"}};
  const struct {
    const char* command;
    Map fields;
    std::vector<Cell> given;
    // This cell may belong to another row than the one the command names: views at placement 1
    // count against placement 10, and favourites on other cards against card 6.
    Cell limit;
    // Mostly neighbours, to pin down the edge. A third daily claim of a package opens exactly two
    // days after buying, so one second less is refused. Discarding tile 5 twice needs two of it,
    // so 1 is refused and 2 allowed.
    int64_t refused, allowed;
  } cases[] = {
      {"VideoAdWatched",
       {{"placementId", "1"}},
       {viewed},
       {"ad_placements", "1", "used_today"},
       6,
       5},
      {"VideoAdWatched",
       {{"placementId", "3"}},
       {},
       {"ad_placements", "3", "last_used"},
       now - 3599,
       now - 3600},
      {"VideoAdWatched",
       {{"placementId", "10"}},
       {viewed},
       {"ad_placements", "1", "used_today"},
       20,
       10},
      {"ShopBuy",
       {{"id", "31"}},
       {{"currencies", "1", "amount", 420}},
       {"stats", "plays", "c"},
       9,
       10},
      {"CurrencyTopUp", {{"map", R"({"4": 3})"}}, {}, {"currencies", "2", "amount"}, 11, 12},
      {"FreebiesClaim",
       {},
       {{"freebies", "1", "last", now}, {"freebies", "3", "last", now}},
       {"stats", "plays", "c"},
       4,
       5},
      {"FreebiesClaim",  // a Sunday's parcel, also in the morning after one that came in the
                         // evening
       {},
       {{"freebies", "1", "last", now}, {"freebies", "3", "last", now}, {"stats", "plays", "c", 5}},
       {"freebies", "2", "last"},
       now - 6 * 86400,
       now - 6 * 86400 - 10 * 3600},
      {"SpellFavourite",
       {{"spellType", "6"}},
       {{"spells", "6", "unlocked", 1}},
       {"spells", "1", "favourite"},
       5,
       4},
      {"ClubInspireUnlock",
       {},
       {{"personal", "", "club_inspire_credit", 0}},
       {"currencies", "5", "amount"},
       0,
       1},
      {"ClubTileDiscard",
       {{"clubTileIds", "[5]"}, {"surplus", "1"}},
       {},
       {"letter_tiles", "5", "amount"},
       7,
       8},
      {"ClubTileConvert",
       {},
       {{"currencies", "4", "amount", 1}},
       {"letter_tiles", "5", "amount"},
       7,
       6},
      {"ClubTileDiscard", {{"clubTileIds", "[5, 5]"}}, {}, {"letter_tiles", "5", "amount"}, 1, 2},
      {"GiftingSendAmount", tile, {}, {"letter_tiles", "5", "amount"}, 0, 1},
      {"GiftingSendAmount",
       tile,
       {{"letter_tiles", "5", "amount", 1}, {"personal", "", "gifted_2_day", today}},
       {"personal", "", "gifted_2"},
       10,
       9},
      {"MissionClaim",
       {{"missionType", "9"}},
       {{"missions", "9", "type", 9}, {"stats", "spells", "c", 9}},
       {"missions", "9", "active"},
       0,
       1},
      {"AchievementClaim", {{"typeId", "1"}}, {}, {"stats", "plays", "c"}, 0, 1},
      {"ClubInspireUnlock",
       {},
       {{"currencies", "5", "amount", 9}},
       {"personal", "", "club_inspire_credit"},
       1,
       0},
      {"CollectionGroupClaim",
       {{"collectionGroupType", "1"}},
       {{"collections", "1", "completions", 1}, {"collections", "2", "completions", 1}},
       {"collections", "3", "completions"},
       0,
       1},
      {"SalePackageClaim",
       {{"salePackageId", "1"}},
       {{"sale_packages", "1", "claims", 2},
        {"sale_packages", "1", "total_claims", 3},
        {"sale_packages", "1", "claim_frequency", 86400}},
       {"sale_packages", "1", "buy_time"},
       now - 2 * 86400 + 1,
       now - 2 * 86400},
      {"SalePackageClaim",
       {{"salePackageId", "2"}},
       {{"sale_packages", "2", "total_claims", 3}},
       {"sale_packages", "2", "claims"},
       3,
       2},
  };
  for (const auto& c : cases) {
    // Refused comes first because it should leave the rows as they were, while the allowed run
    // spends or claims something.
    for (const bool isAllowed : {false, true}) {
      // Ann is the same player in all cases and keeps what earlier ones left, so given has to set
      // whatever a case depends on. It is written again before the second run too.
      Rows rows(world);
      auto set = [&](const Cell& cell, int64_t value) {
        rows.row(player(ann.user), cell.set, cell.key).set(cell.column, value);
      };
      for (const Cell& cell : c.given) set(cell, cell.value);
      set(c.limit, isAllowed ? c.allowed : c.refused);
      rows.save();
      // A positive code counts as allowed. A refusal is not told apart from another failure, so a
      // misspelt field could pass the first run but not the second.
      EXPECT_EQ(ann.send(c.command, c.fields)["code"].toInt() > 0, isAllowed)
          << c.command << ", " << c.limit.column;
    }
  }
}

// A hand of five tiles of one sort has to draw the other sort twice. Five vowels stay five, and
// five consonants are joined by two vowels.
TEST(Limits, AClubHandHasRoomForTwoVowelsAndTwoConsonants) {
  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  Client ann{world.keys, Client::To(gate)};
  ann.signIn("ann");
  // Adds up amounts, not rows, as one row can hold several tiles of a type. Which types are vowels
  // comes from the table.
  auto vowels = [&] {
    Rows rows(world);
    int64_t count = 0;
    for (const Row* held : rows.all(player(ann.user), "letter_tiles"))
      if (world.tables.row("letter_tiles", held->whole("type"))["vowel"] == 1)
        count += held->whole("amount");
    return count;
  };
  // Five hands of each sort, so that draws left to chance would hardly pass.
  for (int hand = 0; hand < 10; ++hand) {
    const bool ofVowels = hand % 2;
    // Clears away the tiles drawn for the hand before, which would otherwise count in this one.
    world.database.run("DELETE FROM rows WHERE rowSet = 'letter_tiles'");
    Rows rows(world);
    rows.row(player(ann.user), "letter_tiles", ofVowels ? "5" : "2").set("amount", 5);
    // Enough to pay for the two draws below.
    rows.row(player(ann.user), "currencies", "4").set("amount", 2);
    rows.save();
    for (int drawn = 0; drawn < 2; ++drawn) EXPECT_EQ(ann.send("ClubTileConvert")["code"], 1);
    EXPECT_EQ(vowels(), ofVowels ? 5 : 2);
  }
}
