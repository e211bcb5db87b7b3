/*
 * Draws a ribbon through the places a node has lately been. Each step ages the stored points,
 * drops the expired ones and appends the node's world position if it has moved. Drawing joins the
 * points with quads, oldest to newest. The parent and positions of the last step are kept to tell
 * a leap from a movement.
 */
#include "engine/effects/Trail.h"

#include "engine/effects/OverLife.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"

void Trail::describe(Class<Trail>& c) {
  c.field("lifetime", &Trail::lifetime).field("width", &Trail::width);
  c.field("widthOverLife", &Trail::widthOverLife).field("colourOverLife", &Trail::colourOverLife);
}

void Trail::shown() {
  begin();
  clear();
}

void Trail::clear() {
  _points.clear();
  _parent = node().parent();
  _localPlace = node().position();
  _place = node().worldPosition();
}

// Under another parent a node that kept its place has other numbers there; one that kept its
// numbers is elsewhere.
bool Trail::jumped() const {
  if (_parent == node().parent()) return false;
  // A node at 10 under a parent at 100 stands at 110. Under a new parent at 0, keeping its place
  // gives 0 > 100, no jump; keeping its number gives 100 > 0, a jump.
  return distance(_place, node().worldPosition()) > distance(_localPlace, node().position());
}

void Trail::step(float seconds) {
  // Must precede the updates below, which overwrite what jumped() compares with.
  if (jumped()) clear();
  for (Point& point : _points) point.age += seconds;
  std::erase_if(_points, [&](const Point& point) { return point.age >= lifetime; });
  _parent = node().parent();
  _localPlace = node().position();
  Vector place = node().worldPosition();
  // A resting node adds no points, so its ribbon shortens as the old ones expire.
  if (_points.empty() || !(place == _place)) _points.push_back({place, 0});
  _place = place;
}

void Trail::draw(Painter& painter) {
  if (_points.size() < 2) return;
  const float half = width * node().worldScale().y / 2;
  _geometry.clear();
  Vector left, right;  // of the last cut through the ribbon
  for (size_t i = 0; i < _points.size(); ++i) {
    Vector along =
        _points[std::min(i + 1, _points.size() - 1)].place - _points[i ? i - 1 : 0].place;
    float life = std::min(1.0f, _points[i].age / lifetime);
    Vector side =
        Vector{-along.y, along.x}.normalised() * half * overLife(life, widthOverLife, 1.0f);
    Vector middle = _points[i].place - _place;
    // The first point only supplies a cut, so n points give n - 1 quads.
    if (i)
      _geometry.quad({left, right, middle - side, middle + side}, nullptr, {},
                     overLife(life, colourOverLife, Colour()));
    left = middle + side;
    right = middle - side;
  }
  painter.draw(_geometry, Matrix::Translation(_place), shownColour());
}
