/*
 * Gives the same sorting layer and order to each sprite that allBelow() finds from the given one's
 * node, so earlier differences among them are lost.
 */
#include "core/canvas/SpriteSortingExtensions.h"

#include "engine/scene/Node.h"
#include "engine/ui/SpriteRenderer.h"

void SpriteSortingExtensions::SetSortingRecursive(SpriteRenderer& sprite,
                                                  const std::string& sortingLayer,
                                                  int sortingOrder) {
  for (SpriteRenderer* each : sprite.node().allBelow<SpriteRenderer>()) {
    each->setSortingLayer(sortingLayer);
    each->order = sortingOrder;
  }
}
