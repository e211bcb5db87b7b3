#pragma once
#include <deque>

#include "base/Value.h"
#include "club_board/board/ClubTile.h"
#include "engine/scene/Component.h"

// Builds the grid and brings the locked tiles in line with the board that was loaded last. It works
// a little in each frame, from the next one on, and at one order after the other.
class ClubBoardFactory : public Component {
  DESCRIBED(ClubBoardFactory, Component)
 public:
  void populateCells(int boardType, Action callback);
  // New tiles follow each other after `delay`, but all within `animationDelayTotal` where that is
  // above 0.
  void addTiles(TileAnimation anim, float delay, float animationDelayTotal, Action callback = {});
  bool working() const { return !_steps.empty(); }

  void frame() override;

 private:
  struct Step {
    int effort;
    Action run;
  };
  using Steps = std::deque<Step>;

  ClubBoard& board() const;
  void doFirst(Steps steps);
  Steps gridSteps(int boardType);
  Steps tileSteps(const List& tiles, TileAnimation anim, float delay);
  void clearGrid();
  void addCell(int col, int row, const Value& special);
  void addTile(const Value& told, TileAnimation anim, float delay);
  Vector getPhyiscalPosition(int col, int row) const;

  int _boardType = 0;
  Steps _steps;
};
