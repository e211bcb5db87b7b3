#pragma once
#include <string>

#include "match/board/GameBoardCell.h"
#include "match/board/Tile.h"
#include "match/players/Player.h"
#include "support/RealGame.h"

// Plays the match on the screen by real touches.
//
//   Table table(game);
//   table.begin();
//   table.hold("LANTERN");
//   table.lay("LANE", 4, 4);
//   table.submit();
class Table {
 public:
  enum Direction { Across, Down };

  explicit Table(RealGame& game) : _game(game) {}

  // A match against the computer, which plays under that player's name. The player opens; until
  // awaitMyTurn().
  void begin(int64_t name = 301);
  void awaitMyTurn();  // and until all tiles lie still

  static bool IsMyTurn();  // and tiles may be moved
  Player& me() const;
  Player& them() const;
  GameBoardCell& cell(int col, int row) const;  // rows count upwards
  Tile& inSlot(int slot) const;
  static std::string Rack(const Player& player);  // "LA.TE.N"
  // The first tiles of the rack become these, on this device alone.
  void hold(const std::string& letters);

  // On the screen, where their views are now.
  static Vector At(const Tile& tile);
  static Vector At(const GameBoardCell& cell);
  static Vector At(const TileSlot& slot);

  void carry(Vector from, Vector to);  // the finger stays down
  void drag(Vector from, Vector to);   // and lifts; what it has moved comes to rest
  // From the rack; letters that lie there already are passed over.
  void lay(const std::string& word, int col, int row, Direction direction = Across);
  bool layBestMove();  // false when there is none
  void submit();
  void playToTheEnd();  // the best moves, until the results are shown

 private:
  RealGame& _game;
};
