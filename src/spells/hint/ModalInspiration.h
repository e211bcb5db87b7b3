#pragma once
#include <string>

// Not built yet.
class ModalInspiration {
 public:
  static void Make(const std::string& /*letters*/, int /*minLength*/) {}
};
