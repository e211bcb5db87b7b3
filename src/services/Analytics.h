#pragma once
#include <functional>
#include <memory>
#include <string>

#include "base/Value.h"

// Counts what players do.
class Analytics {
 public:
  static std::shared_ptr<Analytics> Local();
  virtual ~Analytics() = default;

  virtual void event(const std::string& name, const Map& data) = 0;
  virtual bool optedOut() = 0;
  // Where the player decides about the data kept there; or the reason why there is no such page.
  virtual void privacyPage(
      std::function<void(const std::string& address, const std::string& reason)> answer) = 0;
};
