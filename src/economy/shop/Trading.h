#pragma once
#include "base/Value.h"
#include "engine/scene/Component.h"

// The place for trades between players, which the game does not have.
class Trading : public Component {
  DESCRIBED(Trading, Component)
 public:
  enum class SendResult { Sent, Failed };
  void send(std::function<void(SendResult, const std::string&)> /*callback*/, int /*profileId*/,
            float /*omlFuncLevel*/, const List& /*omlVars*/) {}
};
