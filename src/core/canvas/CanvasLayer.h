#pragma once
#include "core/canvas/CanvasManager.h"

// One full-screen canvas. Its views lie in a container that keeps clear of the margins.
class CanvasManager::CanvasLayer : public Component {
  DESCRIBED(CanvasLayer, Component)
 public:
  void setup(Layer layer, int sortOrder, bool autoMargins);
  void fitLike(const Canvas& canvas);  // takes its scale, and the present margins
  Node& container() const { return _middle ? *_middle : node(); }

  void turnOn();  // shown while every turnOff() has had its turnOn()
  void turnOff();
  CanvasLayer& isEmpty();     // marks it unused, which hides it
  CanvasLayer& isNotEmpty();  // marks it used
  void worldSpaceOn();        // counted like turnOff()
  void worldSpaceOff();
  bool inWorldSpace() const { return _worldSpace > 0; }

 private:
  int _offCount = 0, _worldSpace = 0;
  bool _empty = false;
  Ref<Node> _middle;
};
