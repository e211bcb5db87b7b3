/*
 * Finds a ratio by trying heights from 1 upwards, or reads it from text.
 */
#include "core/canvas/AspectRatio.h"

#include <cmath>
#include <stdexcept>

#include "base/Value.h"

AspectRatio::AspectRatio(float x, float y) {
  if (!(x > 0 && y > 0)) throw std::invalid_argument("A ratio needs two sides");
  // 1024 x 768 gives widths of 1.33, 2.67 and 4.00, so it stops at 4:3.
  for (height = 1;; ++height) {
    float across = x / y * float(height);
    width = int(std::nearbyint(across));
    if (std::nearbyint(across * 100) == std::nearbyint(across) * 100) return;
  }
}

AspectRatio::AspectRatio(std::string_view ratio) {
  size_t colon = ratio.find(':');
  auto part = [](std::string_view text) { return Value(text).toInt().value_or(0); };
  width = part(ratio.substr(0, colon));
  // Without a colon the height is 0.
  height = colon == ratio.npos ? 0 : part(ratio.substr(colon + 1));
}
