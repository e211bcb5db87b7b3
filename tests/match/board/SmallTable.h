/*
 * Sets up a match with only the model components, two local players and tables small enough to
 * work out by hand. The constructor registers the tables, builds a contextPlay from a list of
 * component types, enters it and begins a turn of player 1. A test then deals or lays tiles for
 * the player of that turn and submits. All of this works on the one turn that begin made last.
 */
#pragma once
#include "base/Json.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Letters.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "support/MainScreen.h"

// The model of a match without room, turn managers or views. The board is uneven,
// so that swapped axes show:
//
//   row 4   .  .  .  .  .  .  .  .  .
//       3   .  .  S  DL TW .  .  .  .
//       2   .  .  .  .  .  .  .  .  .
//       1   .  .  DW .  .  .  .  .  .
//       0   .  .  TL .  .  .  .  .  S
class SmallTable : public MainScreen {
 protected:
  SmallTable() {
    // Some entries are there to be skipped or overruled: two for the same cell, one in row 8 of a
    // board with five rows, and a bare 7. A special may be given by name or by number. Six special
    // cells remain.
    table("gameboards", R"({"1": {"id": 1, "rows": 5, "cols": 9, "turn_time": 60, "special_cells": [
      {"col": 2, "row": 3, "special": "TripleWord"}, {"col": 2, "row": 3, "special": "Start"},
      {"col": 3, "row": 3, "special": 2}, {"col": 4, "row": 3, "special": "TripleWord"},
      {"col": 2, "row": 1, "special": "DoubleWord"}, {"col": 2, "row": 0, "special": "TripleLetter"},
      {"col": 8, "row": 0, "special": "Start"}, {"col": 0, "row": 8, "special": "Start"}, 7]}})");
    // The weight is the number of copies in the bag: one A and four of C. Ñ has none and so comes
    // only by rigging or by a change of letter, and Z is of another language.
    table("letter_tiles", R"({
      "1": {"id": 1, "language": 1, "letter": "A", "value": 1, "weight": 1, "vowel": 1},
      "2": {"id": 2, "language": 1, "letter": "C", "value": 3, "weight": 4, "vowel": 0},
      "3": {"id": 3, "language": 1, "letter": "Ñ", "value": 8, "weight": 0, "vowel": 0},
      "4": {"id": 4, "language": 2, "letter": "Z", "value": 9, "weight": 9, "vowel": 0}})");
    table("settings", R"({"75": {"id": 75, "value": "40"}})");
    TurnValidation::LoadDictionary(
        "AA\nACT\nAT\nCAT\nCATKIN\nCATS\nCATTAIL\nCATTAILS\nCOAT\nTA\nTO\n", "", "");

    List parts;
    for (const char* type :
         {"Context", "MatchState", "RoundManager", "LocalPlayerManager", "GameBoardManager",
          "LetterBagManager", "LootManager", "TurnValidation"})
      parts.push_back(Map{{"type", type}});
    Value context =
        Template::FromJson(Map{{"name", "contextPlay"}, {"components", parts}}, "contextPlay");
    // The context must be in the list before toContext looks for it by name, and get works only
    // once it has been entered.
    Game::Info().field("_contexts")->set(*Game::Singleton.get(), List{context});
    Game::Singleton->toContext("contextPlay");

    auto human = [](int id) {
      return std::make_shared<Player>(id, Player::Controllability::Local, "1000", nullptr);
    };
    get<LocalPlayerManager>().assignPlayers(human(1), human(2));
    begin(1);
  }

  static void table(const char* name, const char* json) {
    TypeSelect::Register(std::make_shared<TypeTable>(name, *Json::Read(json)));
  }
  template <class T>
  static T& get() {
    // There is no check for null, so T must be one of the component types listed in the
    // constructor.
    return *Context::Get<T>();
  }
  static GameBoard& board() { return get<GameBoardManager>().gameBoard(); }
  static Player& player(int id) { return get<LocalPlayerManager>().getPlayer(id); }

  void begin(int playerId) {
    // Replaces the turn without ending the one before. Tests that need its end call submit or
    // onPostTurn first.
    turn = std::make_shared<Turn>(player(playerId), 100, false);
    get<MatchState>().onPreTurn(*turn);
  }
  void submit() {
    // The words are read off the board while the tiles still count as placed, and the turn must
    // hold them before onPostTurn works with it.
    turn->sentEndParameters(Turn::EndTurnReason::Submission, 130,
                            get<TurnValidation>().placedWords(), false, true);
    get<MatchState>().onPostTurn(*turn);
  }

  // Into a new slot of the turn's player. A is worth 1, C 3, every other letter 2.
  Tile& deal(char16_t letter) {
    const int value = letter == 'A' ? 1 : letter == 'C' ? 3 : 2;
    return turn->player().giveTile(turn->player().addTileSlot().id(), letter, value);
  }
  // A space skips a cell. The last letter is dealt first, so that the order of the tiles is not
  // that of the word.
  void lay(std::string_view word, int col, int row, bool horizontal) {
    // Down the board means falling rows: CAT from row 4 covers the rows 4, 3 and 2. Each char is
    // one tile, so the word must be plain ASCII, as Ñ would be split into two bytes.
    for (int i = int(word.size()) - 1; i >= 0; --i)
      if (word[size_t(i)] != ' ')
        TileMediator::PlaceTileIn(
            deal(char16_t(word[size_t(i)])),
            horizontal ? board().getCell(col + i, row) : board().getCell(col, row - i));
  }
  void takeBack() {
    // The tiles are discarded, not put back into their slots, and a later lay deals new ones.
    for (Tile* tile : turn->player().tilesInHand()) TileMediator::DiscardTile(*tile, false);
  }

  std::shared_ptr<Turn> turn;
};
