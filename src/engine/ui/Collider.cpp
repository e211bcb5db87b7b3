/*
 * Keeps the list of shown colliders and finds those that a ray meets. Hits() filters the list,
 * measures each box with meeting() and sorts by distance; Hit() does the same work and takes the
 * first.
 */
#include "engine/ui/Collider.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

static Global<std::vector<Collider*>> colliders;

void Collider::describe(Class<Collider>& c) {
  c.field("centre", &Collider::centre).field("size", &Collider::size);
}

void Collider::shown() { colliders->push_back(this); }
void Collider::hidden() { std::erase(*colliders, this); }

Box Collider::worldBox() const {
  return Box::Around(node().matrix(), centre - size * 0.5f, centre + size * 0.5f);
}

// How far along the ray the box begins, measured in the box's own space; below 0: not at all.
static float meeting(const Collider& box, const Ray& ray) {
  Matrix inverse = box.node().matrix().inverse();
  // The direction is not brought back to length 1 here. A box scaled by 2 halves both the offset
  // and the step, so their quotient is still a distance along the world ray.
  Vector from = inverse.point(ray.origin) - box.centre, along = inverse.direction(ray.direction);
  if (along.length() == 0) return -1;  // scaled to nothing
  // Beginning at 0 makes a ray that starts inside meet the box at 0, and rules out a box behind
  // it, whose leaving distance is negative.
  float enters = 0, leaves = Physics::Endless;
  const float places[]{from.x, from.y, from.z}, steps[]{along.x, along.y, along.z};
  const float halves[]{box.size.x / 2, box.size.y / 2, box.size.z / 2};
  for (int i = 0; i < 3; ++i) {
    // Parallel to this pair of sides: the ray is between them all the way or never, and the
    // division below must not happen.
    if (steps[i] == 0) {
      if (std::abs(places[i]) > halves[i]) return -1;
      continue;
    }
    // Where the ray crosses the two sides of this axis. A negative step swaps them, hence min and
    // max. The box is hit if the last entry comes no later than the first exit.
    float a = (-halves[i] - places[i]) / steps[i], b = (halves[i] - places[i]) / steps[i];
    enters = std::max(enters, std::min(a, b));
    leaves = std::min(leaves, std::max(a, b));
  }
  return enters <= leaves ? enters : -1;
}

std::vector<Physics::Meeting> Physics::Hits(const Ray& ray, float length, int layers) {
  std::vector<Meeting> hits;
  for (Collider* collider : *colliders) {
    Node& node = collider->node();
    // Each bit of the mask is a layer: 5 lets layers 0 and 2 through.
    if (!collider->enabled || node.dying() || !(layers >> node.layer() & 1)) continue;
    float distance = meeting(*collider, ray);
    if (distance >= 0 && distance <= length)
      hits.push_back({Ref<Node>(node), ray.at(distance), distance});
  }
  std::stable_sort(hits.begin(), hits.end(),
                   [](const Meeting& a, const Meeting& b) { return a.distance < b.distance; });
  return hits;
}

Physics::Meeting Physics::Hit(const Ray& ray, float length, int layers) {
  auto hits = Hits(ray, length, layers);
  return hits.empty() ? Meeting() : hits.front();
}
