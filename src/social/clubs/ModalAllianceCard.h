#pragma once
#include "social/clubs/Alliance.h"

// Not built yet.
class ModalAllianceCard {
 public:
  virtual ~ModalAllianceCard() = default;
  static void Make(const std::string& /*allianceId*/) {}
  Held<Alliance> alliance() const { return nullptr; }
};
