#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

// Makes a list item grow, turn or shift the nearer it comes to one spot of the list that it scrolls
// in.
class PolishingChicklet : public Component {
  DESCRIBED(PolishingChicklet, Component)
 public:
  enum class HotSpot { TrayLeft, TrayMid };
  enum class ApplyTo { Scale, LocalRotation, LocalPosition };
  enum class Ease { Linear, Sqrt, Pow };
  enum class Axis { Horizontal, Vertical };

  void start() override;
  void frame() override;

 private:
  float distance() const;  // from the spot: -1 to 1

  HotSpot _hotSpot = HotSpot::TrayLeft;
  ApplyTo _applyTo = ApplyTo::Scale;
  Vector _vector3Min, _vector3Max;  // far away, and on the spot
  float _distanceThresold = 0;      // in reference units; what is farther away counts as that far
  Ease _ease = Ease::Pow;
  Axis _axis = Axis::Horizontal;
  Ref<Node> _host, _item;
  Vector _referenceResolution;
};
