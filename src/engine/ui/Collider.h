#pragma once
#include <limits>
#include <vector>

#include "engine/scene/Component.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Graphic.h"

// A box that rays hit. It follows its node at once.
class Collider : public Component {
  DESCRIBED(Collider, Component)
 public:
  Vector centre, size{1, 1, 1};

  Box worldBox() const;
  void shown() override;
  void hidden() override;
};

class Physics {
 public:
  static constexpr float Endless = std::numeric_limits<float>::infinity();

  struct Meeting {
    Ref<Node> node;  // none: nothing was hit
    Vector point;
    float distance = 0;
    explicit operator bool() const { return bool(node); }
  };

  // The nearest, and all with the nearest first.
  static Meeting Hit(const Ray& ray, float length = Endless, int layers = -1);
  static std::vector<Meeting> Hits(const Ray& ray, float length = Endless, int layers = -1);
};
