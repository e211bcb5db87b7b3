#pragma once
#include <string_view>

// 16:9, for example.
struct AspectRatio {
  int width = 1, height = 1;

  // The smallest whole numbers for it, within a hundredth.
  AspectRatio(float x, float y);
  explicit AspectRatio(std::string_view ratio);  // "16:9"
  bool Equals(const AspectRatio& other) const {
    return width == other.width && height == other.height;
  }
};
