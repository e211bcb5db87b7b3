#pragma once
#include <algorithm>
#include <vector>

#include "base/Vector.h"

inline float mix(float a, float b, float t) { return a + (b - a) * t; }

// The value at a share of the life, from values that are spread evenly over it.
template <class V>
V overLife(float life, const std::vector<V>& values, V none) {
  if (values.empty()) return none;
  float at = life * float(values.size() - 1);
  size_t before = std::min(size_t(at), values.size() - 1),
         after = std::min(before + 1, values.size() - 1);
  return mix(values[before], values[after], at - float(before));
}
