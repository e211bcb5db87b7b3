#pragma once
#include "base/Global.h"
#include "base/Vector.h"

// The surface that all screen points refer to: 1080 wide in portrait, 1920 high in landscape,
// whatever the real one has. Every value may be set; what is laid out follows with the next layout.
class Screen {
 public:
  static inline Global<float> Width{1080}, Height{1920};
  static inline Global<float> DotsPerInch{400};             // of this surface, not of the real one
  static inline Global<Rect> SafeArea{{0, 0, 1080, 1920}};  // free of notches and rounded corners
  static inline Global<float> Scale{1};                     // real pixels per pixel of this surface

  // Takes over a window; everything given is in its real pixels.
  static void Fit(float width, float height, float dotsPerInch, const Rect& safeArea);
};
