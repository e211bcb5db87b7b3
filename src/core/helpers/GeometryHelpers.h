#pragma once
#include <optional>
#include <vector>

#include "engine/ui/Graphic.h"

class Camera;

// Boxes, planes and angles.
class GeometryHelpers {
 public:
  struct Plane {
    Vector normal, point;  // any point on it
  };
  enum class BoundingMethod { Mesh, Collider, Collider2D };  // what is drawn, or what can be hit

  static Vector RandomEulerRotation();
  static float getRelativeHeight(const Node& t);  // of its rectangle, in the world
  // None behind the camera, or when it looks along the plane. Without a camera: the main one.
  static std::optional<Vector> ScreenToPoint(const Plane& plane, Vector screenPoint,
                                             const Camera* camera = nullptr);

  // The box of the world around all that the nodes show; an empty one at the origin when they show
  // nothing.
  static Box Bounds(const std::vector<Ref<Node>>& objects,
                    BoundingMethod boundingMethod = BoundingMethod::Mesh,
                    bool includingChildren = true);
  static Box Bounds(Ref<Node> object, BoundingMethod boundingMethod = BoundingMethod::Mesh,
                    bool includingChildren = true) {
    return Bounds(std::vector{std::move(object)}, boundingMethod, includingChildren);
  }
  // In the node's own space.
  static Box InverseTransformBounds(const Node& transform, const Box& worldBounds);
  static std::vector<Vector> Corners(const Box& bounds);  // x changes fastest, then z, then y
};
