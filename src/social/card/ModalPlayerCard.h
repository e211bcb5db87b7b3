#pragma once
#include <string>

// Not built yet.
class ModalPlayerCard {
 public:
  static void Make(const std::string& /*userId*/, bool /*isFacebook*/) {}
};
