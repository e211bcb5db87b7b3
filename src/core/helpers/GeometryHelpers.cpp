/*
 * Measures nodes and boxes in the world and meets camera rays with planes. Bounds collects a world
 * box from each graphic or collider it finds and merges them into one. InverseTransformBounds
 * carries such a world box into a node's own space, and Corners lists the eight points of a box.
 */
#include "core/helpers/GeometryHelpers.h"

#include <cmath>

#include "base/Random.h"
#include "core/canvas/CameraFinder.h"
#include "engine/scene/Node.h"
#include "engine/ui/Collider.h"

Vector GeometryHelpers::RandomEulerRotation() {
  auto angle = [] { return float(Random::App().real(0, 360)); };
  return {angle(), angle(), angle()};
}

float GeometryHelpers::getRelativeHeight(const Node& t) {
  auto corners = t.corners();
  return corners[2].y - corners[0].y;
}

std::optional<Vector> GeometryHelpers::ScreenToPoint(const Plane& plane, Vector screenPoint,
                                                     const Camera* camera) {
  Ray ray = camera ? camera->ray(screenPoint) : CameraFinder::Main()->ray(screenPoint);
  float along = dot(ray.direction, plane.normal);
  // A ray almost parallel to the plane would be divided by nearly 0 below and give a huge or
  // infinite distance.
  if (std::abs(along) < 1e-6f) return {};
  float distance = dot(plane.point - ray.origin, plane.normal) / along;
  return distance > 0 ? std::optional(ray.at(distance)) : std::nullopt;
}

template <class Part>
static void addBoxes(const Node& object, bool includingChildren, std::vector<Box>& boxes) {
  if (includingChildren) {
    for (const Part* part : object.allBelow<Part>()) boxes.push_back(part->worldBox());
  } else if (const Part* part = object.get<Part>()) {
    boxes.push_back(part->worldBox());
  }
}

Box GeometryHelpers::Bounds(const std::vector<Ref<Node>>& objects, BoundingMethod boundingMethod,
                            bool includingChildren) {
  std::vector<Box> boxes;
  for (const Ref<Node>& object : objects) {
    if (!object) continue;
    if (boundingMethod == BoundingMethod::Mesh)
      addBoxes<Graphic>(*object, includingChildren, boxes);
    else
      addBoxes<Collider>(*object, includingChildren, boxes);
  }
  if (boxes.empty()) return {};
  // Starts from a real box: an empty one lies at the origin and would stretch the result to there.
  Box all = boxes[0];
  for (const Box& box : boxes) all.enclose(box);
  return all;
}

Box GeometryHelpers::InverseTransformBounds(const Node& transform, const Box& worldBounds) {
  Matrix inverse = transform.matrix().inverse();
  Vector e = worldBounds.extents;
  // Each half-axis is turned on its own. Adding their absolute parts per axis gives the upright
  // box that just holds the turned one: under a quarter turn about z, extents (1, 2, 0) become (2,
  // 1, 0).
  Vector x = inverse.direction({e.x, 0, 0}), y = inverse.direction({0, e.y, 0}),
         z = inverse.direction({0, 0, e.z});
  auto sum = [](float a, float b, float c) { return std::abs(a) + std::abs(b) + std::abs(c); };
  return {inverse.point(worldBounds.centre),
          {sum(x.x, y.x, z.x), sum(x.y, y.y, z.y), sum(x.z, y.z, z.z)}};
}

std::vector<Vector> GeometryHelpers::Corners(const Box& bounds) {
  std::vector<Vector> corners;
  Vector low = bounds.low(), high = bounds.high();
  for (float y : {low.y, high.y})
    for (float z : {low.z, high.z})
      for (float x : {low.x, high.x}) corners.push_back({x, y, z});
  return corners;
}
