#pragma once
#include "core/machines/MonoStateMachine.h"

class Image;
struct TierReport;

// The cup of the player's tier in a ring that fills on the way to the next. It asks the server by
// itself.
class SharedTierBadge : public MonoStateMachine {
  DESCRIBED(SharedTierBadge, MonoStateMachine)
 public:
  static Ref<SharedTierBadge> Make();
  void start() override;

 private:
  struct StateLoading : MonoState {};
  struct StateReady : MonoState {};

  void show(const TierReport& report);

  Ref<Image> _tierIcon, _progressMask;
};
