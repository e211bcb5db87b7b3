#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

// One slow movement of what lies about while nobody does anything: a lantern that swings, smoke, a
// cloud. It takes no touches, and stands still while a dialog lies over it.
class AtRest : public Component {
  DESCRIBED(AtRest, Component)
 public:
  enum class Motion {
    Swing,   // turns by so many degrees to both sides of its pivot
    Glow,    // between both alphas
    Drift,   // goes its way and begins anew
    Smoke,   // the same, growing and fading
    Wander,  // out and back, and glows up twice on the way
  };

  void start() override;
  void frame() override;

 private:
  void show(double round);
  void fade(float alpha);

  Motion _motion = Motion::Swing;
  Vector _by;          // degrees; two alphas; or the way
  float _seconds = 1;  // from one side to the other, or for the whole way
  float _late = 0;     // it is as if it had begun so many seconds ago
  double _time = 0;
  Vector _home;
};
