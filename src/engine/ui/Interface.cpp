/*
 * Finds the nodes that take touches at a point by walking the trees of the shown canvases and
 * gathering hits in tree order. Under() starts a walk at each canvas that is not nested, sorts the
 * hits by the drawing order of their canvases and turns the list round, so that what is on top
 * comes first. The state of a walk is passed down by value, so a canvas or group counts for its
 * node and those below it, not for siblings.
 */
#include "engine/ui/Interface.h"

#include <algorithm>

#include "engine/names/ClassInfo.h"
#include "engine/scene/Node.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Group.h"

namespace {

bool inside(const Node& node, Vector point) {
  auto local = node.localAt(point);
  return local && node.rect().contains(*local);
}

// Only the back of an element that is turned away from its camera can be seen.
bool turnedAway(const Node& node, const Canvas& canvas) {
  const Camera* camera = canvas.drawnBy();
  Vector view = camera ? camera->node().forward() : Vector{0, 0, 1};
  // Edge-on gives 0 and counts as turned away too. Without a camera, an element turned by 180
  // degrees about y has its z axis at {0, 0, -1}, which gives -1.
  return dot(node.matrix().rotation() * Vector{0, 0, 1}, view) <= 0;
}

bool isFlat(const Node& node) { return node.scale().x == 0 || node.scale().y == 0; }

// Walks the tree as the painter does.
struct Search {
  struct Found {
    const Canvas* canvas;
    Node* node;
  };
  struct State {
    const Canvas* canvas = nullptr;
    Group::Effect group;
  };

  Vector point;
  std::vector<Found> found;

  void visit(Node& node, State state) {
    if (node.dying() || isFlat(node)) return;
    bool touchable = false;
    for (Component* part : node.components()) {
      if (!part->enabled) continue;
      const ClassInfo& info = part->info();
      if (info.is(Graphic::Info()))
        touchable |= static_cast<Graphic*>(part)->touchable;
      else if (info.is(Canvas::Info()))
        state.canvas = static_cast<Canvas*>(part);
      else if (info.is(Crop::Info()) && !inside(node, point))
        return;
    }
    state.group = Group::On(node, state.group);
    // Asked after the loop, so a canvas listed behind the graphic on the same node still counts.
    if (touchable && state.canvas && state.group.touchable && node.isElement() &&
        inside(node, point) && !turnedAway(node, *state.canvas))
      found.push_back({state.canvas, &node});
    for (Node* child : node.children())
      if (child->ownShown()) visit(*child, state);
  }

  void begin(Node& node) {
    // The walk starts at the canvas, so visit() would not notice a flat node above it.
    for (const Node* above = node.parent(); above; above = above->parent())
      if (isFlat(*above)) return;
    visit(node, {nullptr, node.parent() ? Group::On(*node.parent()) : Group::Effect()});
  }
};

// Those without a camera are drawn last.
bool drawnBefore(const Canvas* a, const Canvas* b) {
  if (a == b) return false;
  const Camera *first = a->drawnBy(), *second = b->drawnBy();
  if (first == second) return a->before(*b);
  // Just one of the two has a camera here, and a goes first if it is that one.
  if (!first || !second) return first;
  const auto& cameras = Camera::Shown();
  return std::find(cameras.begin(), cameras.end(), first) <
         std::find(cameras.begin(), cameras.end(), second);
}

}  // namespace

std::vector<Node*> Interface::Under(Vector point) {
  Search search{point, {}};
  // Not from the roots: the boards of the world have thousands of nodes, and no element.
  for (const Canvas* canvas : Canvas::Shown())
    if (!canvas->nested()) search.begin(canvas->node());
  // Stable, since hits of one canvas compare equal and must stay in tree order.
  std::stable_sort(search.found.begin(), search.found.end(),
                   [](const auto& a, const auto& b) { return drawnBefore(a.canvas, b.canvas); });
  std::vector<Node*> nodes;
  for (auto one = search.found.rbegin(); one != search.found.rend(); ++one)
    nodes.push_back(one->node);
  return nodes;
}
