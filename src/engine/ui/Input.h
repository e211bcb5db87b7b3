#pragma once
#include <vector>

#include "base/Event.h"
#include "base/Global.h"
#include "base/Vector.h"

struct Finger {
  enum Phase { Began, Held, Ended };

  int id;
  Vector at, moved;  // pixels; moved in this frame
  Phase phase;
  bool cancelled = false;  // the system has taken it: its lift means nothing
};

// The raw touches, and the way on which they reach nodes. Everything here is
// in pixels of the screen.
class Input {
 public:
  struct Pointer {
    Vector at;
    bool held = false;
    float wheel = 0;  // steps in this frame, 0 when still
  };

  static const std::vector<Finger>& Fingers();  // in order of landing; on a phone only
  static const Pointer& Mouse();

  // The window reports here, and tests do. Seen in the next frame; who lands and lifts between two
  // is seen for two.
  static void Press(int finger, Vector at);
  static void Move(int finger, Vector at);
  static void Lift(int finger, Vector at);
  static void Wheel(Vector at, float steps);
  // The system takes the fingers for itself, as for a swipe that leaves the app: what they press is
  // let go without a click.
  static void Cancel();
  static constexpr int MouseFinger = 0;

  static inline Global<Event<>> Tapped;  // raised by whatever a tap has made do something

  static void Sample();  // the app calls it once per frame: touches reach controls and colliders
};
