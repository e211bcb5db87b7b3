#pragma once
#include "base/Vector.h"

// What reaches Component::touch(). Whoever answers true to Down gets the rest of the press.
struct TouchEvent {
  enum Kind { Down, Up, Click, DragBegin, Drag, DragEnd, Wheel };

  Kind kind;
  Vector at;             // on the screen, in pixels
  int finger = 0;        // the mouse is finger 0
  bool dragged = false;  // of a Click: the finger has dragged the same node in between
  float wheel = 0;       // steps up
};
