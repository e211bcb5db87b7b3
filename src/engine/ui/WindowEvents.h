#pragma once

#include "base/Event.h"
#include "base/Global.h"

class Window;

// Hands on what happens to the window: mouse, fingers, keys, typed texts, its size, focus and end.
class WindowEvents {
 public:
  static void Take(Window& window);  // once before each frame
  static void Fit(const Window& window);

  static inline Global<Event<>> OnBack;   // the Escape key, or what leads back on a phone
  static inline Global<Event<>> OnEnter;  // the Enter key, while no field has the focus
};
