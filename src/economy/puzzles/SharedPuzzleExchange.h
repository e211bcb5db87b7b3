#pragma once
#include <functional>

// Not built yet.
class SharedPuzzleExchange {
 public:
  static void Make(std::function<void()> callback) { callback(); }
};
