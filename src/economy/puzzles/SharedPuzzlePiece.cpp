/*
 * Builds the view of one puzzle piece by showing the whole picture through that piece's mask. Make
 * puts the pivot in the middle of the piece, so that scaling and turning the node happen around
 * the part that is visible, and turnOnParticle places its effect by the same pivot.
 */
#include "economy/puzzles/SharedPuzzlePiece.h"

#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "data/tables/TypeSelect.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "engine/draw/Sprite.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"

void SharedPuzzlePiece::describe(Class<SharedPuzzlePiece>& c) {
  c.field("puzzle", &SharedPuzzlePiece::_puzzle)
      .field("particleSystem", &SharedPuzzlePiece::_particleSystem);
}

Ref<SharedPuzzlePiece> SharedPuzzlePiece::Make(int collectionType, int index, Node& parent,
                                               float pictureSize) {
  auto piece = FactoryHelpers::create<SharedPuzzlePiece>("shared/sharedPuzzlePiece");
  piece->_index = index;
  ImageHelpers::SetImage(*piece->_puzzle,
                         TypeSelect::Select("collections", collectionType)->getString("sprite"));
  piece->_puzzle->setMask(Sprite::Find("puzzleMask/puzzle_" + std::to_string(index)));
  const int col = index % RunningPuzzle::PuzzleColumns;
  const int row = index / RunningPuzzle::PuzzleColumns;
  Node& view = piece->node();
  view.setParent(&parent);
  view.setSizeDelta({pictureSize, pictureSize});
  // Rows count from the top but the pivot's y from the bottom, which is why y is taken from 1.
  // With three columns, index 5 is column 2 of row 1 and gets about (0.83, 0.5).
  view.setPivot({float(col) / 3 + 0.166f, 1 - (float(row) / 3 + 0.166f)});
  return piece;
}

std::string SharedPuzzlePiece::coordinates() const { return RunningPuzzle::PieceName(_index); }

void SharedPuzzlePiece::turnOnParticle() {
  _particleSystem->setAnchors(node().pivot(), node().pivot());
  _particleSystem->show();
}

// Stops the effect; the node keeps its parent.
void SharedPuzzlePiece::detachParticle() { _particleSystem->below<Particles>()->stop(); }
