#pragma once
#include <cstdint>

namespace backend {
// Counts what somebody does within one second.
struct Pace {
  int64_t second = 0;
  int count = 0;

  bool allows(int most, int64_t now) {
    if (second != now) *this = {now, 0};
    return ++count <= most;
  }
};
}  // namespace backend
