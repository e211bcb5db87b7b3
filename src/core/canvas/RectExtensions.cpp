/*
 * Carries a place over when what it is measured from changes: the pivot, or the node it lies in.
 */
#include "core/canvas/RectExtensions.h"

#include "engine/scene/Node.h"

void RectExtensions::SetPivot(Node* rect, Vector pivot) {
  if (!rect) return;
  Rect area = rect->rect();
  // Taken before the pivot changes: this is where the new pivot must lie for the rectangle to
  // stay.
  Vector place = rect->toWorld({area.x + pivot.x * area.width, area.y + pivot.y * area.height});
  rect->setPivot(pivot);
  rect->setWorldPosition(place);
}

Vector RectExtensions::TransformAnchoredPosition(const Node& from, const Node& to,
                                                 Vector anchoredPosition) {
  Vector place = to.toLocal(from.worldPosition());
  return anchoredPosition + Vector{place.x, place.y};
}
