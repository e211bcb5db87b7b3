/*
 * Creates the view of a rack slot and enters it in the model as its visual, through which
 * SharedTile finds the home of a tile.
 */
#include "match_screen/board/SharedTileSlot.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "match/board/TileSlot.h"

void SharedTileSlot::describe(Class<SharedTileSlot>&) {}

Ref<SharedTileSlot> SharedTileSlot::Make(TileSlot& slot) {
  auto view = FactoryHelpers::create<SharedTileSlot>("shared/sharedTileSlot");
  view->make(slot);
  return view;
}

void SharedTileSlot::make(TileSlot& slot) {
  _slot = slot;
  slot.visual = this;
}
