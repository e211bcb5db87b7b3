#pragma once
#include "engine/scene/Node.h"

// Glides to its target and stays with it. It lies on a canvas of pixels, and points the way it
// came.
class TutorialArrow : public Component {
  DESCRIBED(TutorialArrow, Component)
 public:
  Vector offsetPosition;  // in pixels

  void setTarget(Ref<Node> target) { _target = std::move(target); }
  void frame() override;

 private:
  Ref<Node> _target;
};

// A hand of two pictures that change every second.
class SharedTutorialArrow : public Component {
  DESCRIBED(SharedTutorialArrow, Component)
 public:
  static Ref<SharedTutorialArrow> Make();
  void start() override;

 private:
  void switchIt();

  Ref<Node> _hand1, _hand2;
};
