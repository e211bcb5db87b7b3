/*
 * Shifts an element outwards by the margin at its edge of the screen. pin(), which start() runs,
 * gets the margins from CanvasManager and a direction from a table, and turns the resulting offset
 * from the canvas's space into that of the element's parent.
 */
#include "core/canvas/ScreenAlignment.h"

#include "core/canvas/CanvasManager.h"
#include "core/canvas/RectExtensions.h"
#include "engine/names/Class.h"
#include "engine/ui/Canvas.h"

using AlignTo = ScreenAlignment::AlignTo;

static Enumeration<AlignTo> edges{
    {"TopLeft", AlignTo::TopLeft},           {"TopMiddle", AlignTo::TopMiddle},
    {"TopRight", AlignTo::TopRight},         {"MiddleLeft", AlignTo::MiddleLeft},
    {"MiddleRight", AlignTo::MiddleRight},   {"BottomLeft", AlignTo::BottomLeft},
    {"BottomMiddle", AlignTo::BottomMiddle}, {"BottomRight", AlignTo::BottomRight}};

void ScreenAlignment::describe(Class<ScreenAlignment>& c) {
  c.field("_alignTo", &ScreenAlignment::_alignTo);
}

static Vector into(AlignTo edge) {  // -1, 0 or 1 each
  // Indexed by the enumerator, so the entries must keep the order of AlignTo.
  static constexpr Vector directions[] = {{-1, 1}, {0, 1},   {1, 1},  {-1, 0},
                                          {1, 0},  {-1, -1}, {0, -1}, {1, -1}};
  return directions[size_t(edge)];
}

void ScreenAlignment::pin() {
  const auto margins = CanvasManager::Padding();
  const Vector to = into(_alignTo);
  // With a left margin of 40, TopLeft gives x = -40. For a middle edge the 0 cancels whichever
  // margin is picked.
  Vector offset{to.x * (to.x < 0 ? margins.left : margins.right),
                to.y * (to.y < 0 ? margins.bottom : margins.top)};
  const Node& canvas = Canvas::Of(node())->node();
  node().setAnchored(RectExtensions::TransformAnchoredPosition(canvas, *node().parent(), offset));
}
