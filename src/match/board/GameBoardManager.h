#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "match/board/GameBoard.h"

class Player;

// Owns the board, tells and takes over where all tiles lie,
// and shows suggested words as ghost letters.
class GameBoardManager : public Component {
  DESCRIBED(GameBoardManager, Component)
 public:
  // For each player: the id; for each tile its id, holder type and holder id; then 255.
  using Placements = std::vector<uint8_t>;

  GameBoard& gameBoard() const;

  Placements serializeTilePlacements() const;
  // Well formed, with known ids, and no tile that is out of the hand moves or is pushed away.
  bool validTilePlacements(const Placements& placements, const Player* only = nullptr) const;
  // Moves the tiles of both players, or only of that one. Throws, and moves nothing,
  // when they are not valid.
  void setTilePlacements(const Placements& placements, const Player* only = nullptr);

  // From that cell to the right or down; a space skips a cell.
  // While it is forced nothing else may be played.
  void ghostWord(const std::string& word, int col, int row, bool horizontal, bool forced);
  void clearGhost();  // also at the end of every turn
  bool isGhosting() const { return _hasGhost; }
  bool hasGhost() const { return _hasGhost; }
  bool isForceGhosting() const { return _hasGhost && _forcedGhost; }
  bool ghostRequirementsMet() const;
  bool hasGhostedLetters(int count) const;  // so many ghost cells hold their letter

  // For tutorials.
  void highlightStartTile();
  void highlightBonusCells();
  void ghostDragonator();
  void ghostDragonatorAll();

  void create() override;

 private:
  int ghostedLetters() const;

  std::shared_ptr<GameBoard> _gameBoard;
  bool _hasGhost = false, _forcedGhost = false;
  GameBoard::Cells _ghostCells;
};
