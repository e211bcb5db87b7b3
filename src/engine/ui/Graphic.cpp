/*
 * Works out boxes along the world's axes and holds the colour and sorting layer that drawn
 * components share. worldBox() hands the node's flat rectangle to Box::Around(), which takes any
 * turn and scale into account.
 */
#include "engine/ui/Graphic.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/text/Theme.h"

Box Box::Around(const Matrix& place, Vector low, Vector high) {
  Box box;
  Vector half = (high - low) * 0.5f;
  box.centre = place.point((low + high) * 0.5f);
  // Adding the absolute parts of the three turned half edges gives the reach along each axis
  // without visiting eight corners. A 2 x 2 square turned by 45 degrees reaches 0.71 + 0.71, about
  // 1.41, each way.
  Vector x = place.direction({half.x, 0, 0}), y = place.direction({0, half.y, 0}),
         z = place.direction({0, 0, half.z});
  box.extents = {std::abs(x.x) + std::abs(y.x) + std::abs(z.x),
                 std::abs(x.y) + std::abs(y.y) + std::abs(z.y),
                 std::abs(x.z) + std::abs(y.z) + std::abs(z.z)};
  return box;
}

void Box::enclose(const Box& other) {
  Vector a = low(), b = high(), c = other.low(), d = other.high();
  Vector from{std::min(a.x, c.x), std::min(a.y, c.y), std::min(a.z, c.z)};
  Vector to{std::max(b.x, d.x), std::max(b.y, d.y), std::max(b.z, d.z)};
  // Along one axis, 0 to 2 and 5 to 6 become centre 3 and extent 3, with the gap included.
  centre = (from + to) * 0.5f;
  extents = (to - from) * 0.5f;
}

void Graphic::describe(Class<Graphic>& c) {
  c.field("touchable", &Graphic::touchable).field("order", &Graphic::order);
  c.property("colour", &Graphic::_colour, &Graphic::setColour).field("alpha", &Graphic::_alpha);
  c.property("sortingLayer", &Graphic::_sortingLayer, &Graphic::setSortingLayer);
  c.field("_layerPlace", &Graphic::_layerPlace);
}

void Graphic::setColour(Colour colour) {
  _colour = colour;
  // Alpha is also kept apart from the colour, so setting a colour replaces an alpha set before.
  _alpha = colour.a;
}

void Graphic::setSortingLayer(std::string name) {
  _sortingLayer = std::move(name);
  // The theme is asked here, once per change of name, and the place is kept; no name means place
  // 0.
  _layerPlace = _sortingLayer.empty() ? 0 : Theme::App().sortingLayer(_sortingLayer);
}

Vector Graphic::preferredSize(float) const { return {}; }

Box Graphic::worldBox() const {
  Rect rect = node().rect();
  return Box::Around(node().matrix(), {rect.x, rect.y}, {rect.right(), rect.top()});
}
