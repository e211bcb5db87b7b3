#pragma once
#include "core/canvas/CanvasManager.h"
#include "engine/scene/Node.h"

class PolishingTextTween;

// A number with its sign that rises from a place of the world and vanishes.
class SharedPointsDisplay : public Component {
  DESCRIBED(SharedPointsDisplay, Component)
 public:
  static Ref<SharedPointsDisplay> Make(int points, Vector position, float duration,
                                       CanvasManager::Layer layer);

 private:
  void make(int points, Vector position, float duration, CanvasManager::Layer layer);

  Ref<Node> _container;
  Ref<PolishingTextTween> _positiveText, _negativeText;
};
