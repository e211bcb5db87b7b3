#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"
#include "dice/rules/MinigameManager.h"

// One way to earn seconds. Its data holds "unlock"; it adds "name", "progress" and "actionText".
class ChickletPreMinigameTime : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletPreMinigameTime, MonoChicklet)
 public:
  struct StateLocked : MonoState {};
  struct StateAction : MonoState {};
  struct StateUnlocked : MonoState {};

  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  void tapAction() { _unlock->toUnlock(); }

 private:
  void detectState();

  Held<MinigameManager::Unlock> _unlock;
  Subscription _reached;
};
