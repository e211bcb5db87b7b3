#pragma once
#include <functional>

// Not built yet.
class ModalTileResolver {
 public:
  static void Make(std::function<void()> callback) { callback(); }
};
