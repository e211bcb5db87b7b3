#pragma once
#include <vector>

#include "engine/draw/Geometry.h"
#include "engine/effects/Effect.h"
#include "engine/ui/Graphic.h"

// A ribbon behind a moving node. It begins anew when it is shown, and when the node changes its
// parent without keeping its place.
class Trail : public Graphic, private Effect {
  DESCRIBED(Trail, Graphic)
 public:
  float lifetime = 0.5f;                   // seconds until a piece is gone
  float width = 20;                        // at the node, in its lengths
  std::vector<float> widthOverLife{1, 0};  // factors, evenly spaced from the node to the end
  std::vector<::Colour> colourOverLife;

  void clear();

  void shown() override;
  void hidden() override { end(); }
  void draw(Painter& painter) override;

 private:
  struct Point {
    Vector place;  // in the world
    float age;
  };
  void step(float seconds) override;
  bool jumped() const;

  std::vector<Point> _points;  // the oldest first
  Geometry _geometry;
  Node* _parent = nullptr;  // only compared
  Vector _localPlace, _place;
};
