#pragma once
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class GameBoard;
class SpriteRenderer;

// The board of a match: a view for each cell, in a frame.
class SharedGameBoard : public Component {
  DESCRIBED(SharedGameBoard, Component)
 public:
  static constexpr float Pitch = 1.2f;  // from cell to cell

  static Ref<SharedGameBoard> Make();
  Node* topLeft() const { return _topLeft.get(); }
  Node* bottomRight() const { return _bottomRight.get(); }
  // From the middle of the board; row 0 is the lowest.
  Vector getPhyiscalPosition(int col, int row) const;

  Sequence shake();
  Sequence shakeWorld();  // racks, tiles and backdrop too

  void start() override { setUpCells(); }

 private:
  void setUpCells();

  Ref<Node> _shaker, _topLeft, _bottomRight;
  Ref<SpriteRenderer> _frame;
  GameBoard* _gameBoard = nullptr;
};
