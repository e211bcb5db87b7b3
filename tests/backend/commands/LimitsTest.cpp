// What the app never asks for, since its buttons know the limits, the server refuses all the same.
#include <gtest/gtest.h>

#include "backend/Commands.h"
#include "backend/gate/Gate.h"
#include "support/Client.h"

using namespace backend;

TEST(Limits, HoldForWhoeverAsksAllTheSame) {
  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  Client ann{world.keys, Client::To(gate)};
  ann.signIn("ann");
  struct Cell {
    const char *set, *key, *column;
    int64_t value = 0;
  };
  const int64_t now = World::Now(), today = now / 86400;
  const Cell viewed{"ad_placements", "1", "last_used", now - 3600};
  const Map tile{{"giftingType", "2"}, {"recipient", "301"}, {"amount", "1"}, {"rowKey", "5"}};
  const struct {
    const char* command;
    Map fields;
    std::vector<Cell> given;
    Cell limit;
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
      {"SpellFavourite",
       {{"spellType", "6"}},
       {{"spells", "6", "unlocked", 1}},
       {"spells", "1", "favourite"},
       5,
       4},
      {"ClubTileConvert",
       {},
       {{"currencies", "4", "amount", 1}},
       {"letter_tiles", "5", "amount"},
       7,
       6},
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
  };
  for (const auto& c : cases) {
    for (const bool isAllowed : {false, true}) {
      Rows rows(world);
      auto set = [&](const Cell& cell, int64_t value) {
        rows.row(player(ann.user), cell.set, cell.key).set(cell.column, value);
      };
      for (const Cell& cell : c.given) set(cell, cell.value);
      set(c.limit, isAllowed ? c.allowed : c.refused);
      rows.save();
      EXPECT_EQ(ann.send(c.command, c.fields)["code"].toInt() > 0, isAllowed)
          << c.command << ", " << c.limit.column;
    }
  }
}
