#pragma once
#include <functional>

#include "core/machines/MonoStateMachine.h"

class MLDisplay;

// On the welcome screen of phones that must ask: offers a reward for allowing notifications.
class SharedIOSNotificationIncent : public MonoStateMachine {
  DESCRIBED(SharedIOSNotificationIncent, MonoStateMachine)
 public:
  class StateNotAvailable : public MonoState {};
  class StateNeverAsked : public MonoState {};
  class StateJustAsked : public MonoState {};
  class StateAlreadyAsked : public MonoState {};
  class StateBecameRegistered : public MonoState {};

  static Ref<SharedIOSNotificationIncent> Make();
  // Lets the system ask. After a yes: calls back, and fetches and shows the reward.
  static void Prompt(std::function<void()> accepted);

  void tapPrompt();

  void create() override;

 private:
  Ref<MLDisplay> _reward;
  Held<OstrandML> _payout;
};
