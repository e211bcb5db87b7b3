#pragma once
#include "engine/scene/Node.h"

namespace Tarnwell::Utils {

// Moves an object with the finger that holds it, and lets it glide on.
class PanObject {
 public:
  PanObject(int controlLayerMask, Ref<Node> panningTarget, Vector initialPosition);

  void addPoint(Vector point);  // screen points
  void panTo(Vector position);
  void applyMoment();  // glides on at the speed of the last movement
  void stepMoment();   // one step of that; more follow, frame by frame, until it is slow

 private:
  static void Glide(Ref<Node> target, Vector moment);

  int _controlLayerMask;
  Ref<Node> _panningTarget;
  Vector _step, _last;  // of the place under the finger, in the world
  bool _touched = false;
  double _lastTime, _secondLastTime;
  Vector _moment;
};

}  // namespace Tarnwell::Utils

using Tarnwell::Utils::PanObject;
