/*
 * Lays out the board: start runs setUpCells, which links this view to the match's board, fits the
 * frame and hangs a view for each cell under _shaker. As the cells share that parent, one shake
 * moves them all. Until setUpCells has run, getPhyiscalPosition has no board to measure by and
 * must not be called.
 */
#include "match_screen/board/SharedGameBoard.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/board/GameBoardManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/board/SharedGameBoardCell.h"

void SharedGameBoard::describe(Class<SharedGameBoard>& c) {
  c.field("_shaker", &SharedGameBoard::_shaker).field("_frame", &SharedGameBoard::_frame);
  c.field("_topLeft", &SharedGameBoard::_topLeft)
      .field("_bottomRight", &SharedGameBoard::_bottomRight);
}

Ref<SharedGameBoard> SharedGameBoard::Make() {
  auto board =
      FactoryHelpers::create<SharedGameBoard>(SharedBackground::InLayout("shared/sharedGameBoard"));
  // Needs a SharedBackground in the scene already.
  board->node().setParent(Scene::First<SharedBackground>()->gameboardHolder());
  return board;
}

Vector SharedGameBoard::getPhyiscalPosition(int col, int row) const {
  const int cols = _gameBoard->cols(), rows = _gameBoard->rows();
  // With 15 columns, column 0 lies at (1 - 15) * 0.6 = -8.4 and column 7 at 0; an even count puts
  // the middle between two cells.
  return Vector{float(2 * col + 1 - cols), float(2 * row + 1 - rows)} * (Pitch / 2);
}

void SharedGameBoard::setUpCells() {
  constexpr Vector rim{0.32f, 0.34f};  // of the frame, on both sides together
  _gameBoard = &Context::Get<GameBoardManager>()->gameBoard();
  _gameBoard->visual = this;
  const Vector cells = Vector{float(_gameBoard->cols()), float(_gameBoard->rows())} * Pitch;
  // Dividing makes up for the node's scale: at 15 columns and a scale of 0.5, a width of 18.32 is
  // set as 36.64. Only x is read, so the frame must be scaled evenly.
  _frame->setSize((cells + rim) / _frame->node().scale().x);
  for (GameBoardCell* cell : _gameBoard->cells()) {
    Node& view = SharedGameBoardCell::Make(*cell)->node();
    view.setParent(_shaker.get());
    view.setPosition(getPhyiscalPosition(cell->col(), cell->row()));
    cell->setOrigin();
  }
}

// Shakes that overlap begin off the middle, and would end there.
static Sequence shakeAndSettle(Node& node) {
  return Sequence()
      .append(Tween::Shake(node, 0.5f, Vector{0.2f, 0.2f}, 30))
      .append(Tween::LocalMove(node, {}, 0.05f));
}

Sequence SharedGameBoard::shake() { return shakeAndSettle(*_shaker); }
Sequence SharedGameBoard::shakeWorld() {
  return shakeAndSettle(node().above<SharedBackground>()->node());
}
