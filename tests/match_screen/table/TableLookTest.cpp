/*
 * Checks that pictures and labels on tiles, cells and counters agree with the state of the match
 * behind them. Each test reads values from the model, finds the matching node by its path and
 * compares the sprite name or text. Changes made on the way, such as a new point value, a lock or
 * more hints, must show as well.
 */
#include "engine/draw/Sprite.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Text.h"
#include "match/board/GameBoard.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Loot.h"
#include "match_screen/banners/SharedPreRound.h"
#include "match_screen/table/AtTheTable.h"

using TableLook = AtTheTable;

static std::string faceOf(const Tile& tile) {
  const Node& front = frontOf(tile);
  std::string seen;
  for (const char* part : {"letter", "value"}) {
    const Node& label = *front.find(part);
    seen += label.ownShown() ? label.get<Text>()->text() : "?";
  }
  return seen;
}

TEST_F(TableLook, TellsEachLetterAndItsWorthButNotTheOpponents) {
  for (const Tile* tile : table.me().tilesInHand())
    EXPECT_EQ(faceOf(*tile), tile->text() + std::to_string(tile->value()));
  for (const Tile* tile : table.them().tilesInHand()) EXPECT_EQ(faceOf(*tile), "??");
  // A face already drawn must follow when the value changes later.
  table.inSlot(0).setPointValue(9);
  EXPECT_EQ(faceOf(table.inSlot(0)), "L9");
}

TEST_F(TableLook, TellsWhatLiesOnTheBoard) {
  // Counted because the loop would also pass on a board with no loot at all.
  int found = 0;
  for (const GameBoardCell* cell : get<GameBoardManager>().gameBoard().cells()) {
    if (!cell->loot()) continue;
    ++found;
    const bool isClubTile = cell->loot()->lootType() == Loot::LootType::ClubTile;
    const Node& token = *cell->visual->transform().find("sharedGameBoardLoot");
    EXPECT_EQ(token.below<SpriteRenderer>()->sprite()->name,
              isClubTile ? "loot_club" : "loot_puzzle");
  }
  EXPECT_GT(found, 0);

  get<GameBoardManager>().ghostWord("ANT", 4, 4, true, false);
  // ANT starts at column 4 and runs along the row, so column 5 shows its second letter, N, worth
  // one point.
  const Node& ghost = *table.cell(5, 4).visual->transform().find("sharedCellGhost");
  EXPECT_EQ(ghost.find("letter")->get<Text>()->text() + ghost.find("value")->get<Text>()->text(),
            "N1");
  table.inSlot(0).lockForTurns(2);
  EXPECT_EQ(table.inSlot(0).visual->lockArt()->name, "tileLock");
}

TEST_F(TableLook, TellsTheBonusOfEachCellTheHintsLeftAndTheRound) {
  // In the order of GameBoardCell::Special.
  static constexpr std::pair<const char*, const char*> bonuses[] = {{"cell_none", ""},
                                                                    {"cell_start", ""},
                                                                    {"cell_double_letter", "DL"},
                                                                    {"cell_triple_letter", "TL"},
                                                                    {"cell_double_word", "DW"},
                                                                    {"cell_triple_word", "TW"}};
  for (const GameBoardCell* cell : get<GameBoardManager>().gameBoard().cells()) {
    const Node& view = cell->visual->transform();
    // The cell's special value is used directly as the index. A value added to the enum needs its
    // own entry in the table at the same position, or this reads the wrong one or past the end.
    const auto [art, label] = bonuses[int(cell->special())];
    EXPECT_EQ(view.need<SpriteRenderer>().sprite()->name, art);
    EXPECT_EQ(view.find("label")->get<Text>()->text(), label);
  }

  // Adds to the player's stock while the table is open; after half a second the counter must show
  // the new amount.
  game.give("currencies", "5", {{"amount", 3}});
  game.run(0.5f);
  EXPECT_EQ(game.text("inspireArea/corner/price/credits"), "3");
  EXPECT_EQ(game.text("inspireArea/corner/price/paid"), "1") << "what the next one costs";
  SharedPreRound::Make();
  EXPECT_EQ(game.text("sharedPreRound/ribbon"), "Round 1");
  EXPECT_EQ(game.text("sharedPreRound/whose"), "Your\nTurn");
}
