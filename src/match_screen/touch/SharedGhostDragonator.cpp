/*
 * Makes a drag hint for the first of the given cells and keeps it going until a fitting tile lies
 * there. Make() picks a tile, start() puts the hint on the modal layer and begins listening for
 * placed tiles, and loop() runs one round and then calls itself again. With _allLetters set,
 * tilePlaced() replaces the finished hint by a new one for the cells that are left.
 */
#include "match_screen/touch/SharedGhostDragonator.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SceneHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "match/board/GameBoardCell.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/board/SharedTile.h"

void SharedGhostDragonator::describe(Class<SharedGhostDragonator>& c) {
  c.field("_handUp", &SharedGhostDragonator::_handUp)
      .field("_handPress", &SharedGhostDragonator::_handPress);
  c.field("_container", &SharedGhostDragonator::_container)
      .field("_cardImage", &SharedGhostDragonator::_cardImage);
}

// Not one that already lies on its letter: a word may have it twice.
static Tile* tileFor(const GameBoardCell& cell) {
  for (Tile* tile : Context::Get<LocalPlayerManager>()->lowerPlayer().tilesInHand()) {
    // A tile on a cell with another ghost letter still counts as free, so the hand can lead it
    // from there to the right one.
    const bool isThere = tile->cell() && tile->cell()->ghostLetter() == tile->letter();
    if (tile->letter() == cell.ghostLetter() && !isThere) return tile;
  }
  return nullptr;
}

Ref<SharedGhostDragonator> SharedGhostDragonator::Make(const std::vector<GameBoardCell*>& cells,
                                                       bool allLetters) {
  // An empty list gives no hint, which is how a chain over all letters ends after its last cell.
  Tile* tile = cells.empty() ? nullptr : tileFor(*cells.front());
  if (!tile) return nullptr;
  auto hint = FactoryHelpers::create<SharedGhostDragonator>("shared/sharedGhostDragonator");
  hint->_cells = cells;
  hint->_allLetters = allLetters;
  hint->_tile = tile;
  return hint;
}

void SharedGhostDragonator::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
  TileMediator::OnTilePlacedInCellOrSlot->listen(this, [this](Tile& tile) { tilePlaced(tile); });
  loop();
}

void SharedGhostDragonator::destroyed() { _seq.stop(); }

void SharedGhostDragonator::loop() {
  // The start is read anew in each round, so the hand follows a tile that has moved on the rack
  // since.
  node().setWorldPosition(SceneHelpers::OnCanvas(_tile->visual->node().worldPosition()));
  _container->setPosition({});
  showHand(false);
  _seq = Sequence()
             .wait(0.5f)
             .call(later(this, [this] { showHand(true); }))
             .wait(0.5f)
             .append(Tween::Move(_container, SceneHelpers::OnCanvas(_cells.front()->origin()), 1))
             .wait(0.5f)
             .call(later(this, [this] { showHand(false); }))
             .wait(1)
             .then(later(this, [this] { loop(); }));
}

void SharedGhostDragonator::showHand(bool pressing) {
  _handUp->show(!pressing);
  _handPress->show(pressing);
  _cardImage->node().show(pressing);
}

void SharedGhostDragonator::tilePlaced(Tile& tile) {
  // Another tile with the same letter counts too; it need not be the one the hand showed.
  const bool asShown =
      tile.cell() == _cells.front() && tile.letter() == _cells.front()->ghostLetter();
  if (node().dying() || !asShown) return;
  destroy(node());
  // Cells filled out of order are skipped: if the second of three is already taken, placing the
  // first leads on to the third.
  auto firstEmpty =
      std::ranges::find_if(_cells, [](const GameBoardCell* cell) { return !cell->tile(); });
  if (_allLetters) Make({firstEmpty, _cells.end()}, true);
}
