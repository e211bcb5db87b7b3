/*
 * Draws the running puzzle, either as single pieces over a silhouette or as the whole picture.
 * hardRefresh loads the images and ends in refresh, which only shows and hides; changes in the
 * player's rows lead to refresh alone.
 */
#include "economy/puzzles/SharedPuzzle.h"

#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeRow.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"

void SharedPuzzle::describe(Class<SharedPuzzle>& c) {
  c.field("foreground", &SharedPuzzle::_foreground).field("silhouette", &SharedPuzzle::_silhouette);
  c.field("pieces", &SharedPuzzle::_pieces).field("outline", &SharedPuzzle::_outline);
  c.field("listenForUpdates", &SharedPuzzle::_listenForUpdates);
}

Ref<SharedPuzzle> SharedPuzzle::Make(bool listenForUpdates) {
  auto view = FactoryHelpers::create<SharedPuzzle>("shared/sharedPuzzle");
  // start reads this just once, so it has to be set before start runs.
  view->_listenForUpdates = listenForUpdates;
  return view;
}

void SharedPuzzle::start() {
  hardRefresh();
  if (!_listenForUpdates) return;
  for (const char* rows : {"collection_pieces", "collections"})
    Game::Me->getRowSet(rows).OnFrameAfterChange.listen(this, [this] { refresh(); });
}

void SharedPuzzle::hardRefresh() {
  if (auto puzzle = RunningPuzzle::Now()) {
    const std::string picture = puzzle->collection->getString("sprite");
    ImageHelpers::SetImage(*_silhouette, puzzle->collection->getString("silhouette"));
    ImageHelpers::SetImage(*_foreground, picture);
    for (Node* piece : _pieces->children()) ImageHelpers::SetImage(piece->need<Image>(), picture);
  }
  refresh();
}

void SharedPuzzle::withhold(int index) {
  _withheld = index;
  refresh();
}

// While a piece is still on its way, a puzzle that it completes shows as pieces.
void SharedPuzzle::refresh() {
  const auto puzzle = RunningPuzzle::Now();
  // With all 9 pieces held and piece 4 withheld, this is false, and the other eight show; a
  // negative _withheld withholds none. A completed puzzle shows whole regardless.
  const bool whole = puzzle && (puzzle->completed() || (puzzle->ready() && _withheld < 0));
  _foreground->node().show(whole);
  _outline->show(!whole);
  int index = 0;
  for (Node* piece : _pieces->children()) {
    // The children must stand in the order of the piece indices, as their position alone says
    // which piece they are. Without a puzzle all of them are hidden.
    piece->show(puzzle && !whole && index != _withheld && puzzle->copies(index) > 0);
    ++index;
  }
}
