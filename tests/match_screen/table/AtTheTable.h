#pragma once
#include "core/root/Context.h"
#include "match/board/TileSlot.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/board/SharedTileSlot.h"
#include "support/Table.h"

inline const Node& frontOf(const Tile& tile) {
  return *tile.visual->node().find("lifter/tilt/tumble/body/rotator/front");
}

// The player's first turn against the computer, with LANTERS in the rack.
class AtTheTable : public testing::Test {
 protected:
  AtTheTable() {
    game.start();
    game.give("stats", "plays", {{"c", 2}});
    for (const char* spell : {"1", "2", "3"}) game.give("spells", spell, {{"amount", 2}});
    table.begin();
    table.hold("LANTERS");
  }

  template <class T>
  static T& get() {
    return *Context::Get<T>();
  }
  std::string rack() const { return Table::Rack(table.me()); }
  Vector slot(int id) const { return Table::At(*table.me().tileSlots()[size_t(id)]); }
  Vector cell(int col, int row) const { return Table::At(table.cell(col, row)); }
  std::string letterAt(int col, int row) const {
    const Tile* tile = table.cell(col, row).tile();
    return tile ? tile->text() : "";
  }
  int played(const std::string& sound) const { return game.played(sound); }

  // Of both players, each exactly on its slot or cell, and lowered.
  void expectTilesAtHome() const {
    for (const Player* player : {&table.me(), &table.them()})
      for (const Tile* tile : player->tiles()) {
        if (tile->discarded()) continue;
        ASSERT_TRUE(tile->slot() || tile->cell()) << tile->text() << " lies nowhere";
        const Vector home =
            tile->cell() ? tile->cell()->origin() : tile->slot()->visual->node().centre();
        EXPECT_LT(distance(tile->visual->node().find("lifter")->centre(), home), 0.01f)
            << tile->text();
      }
  }

  RealGame game;
  Table table{game};
};
