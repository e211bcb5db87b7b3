#pragma once
#include "core/machines/MonoStateMachine.h"

// The button beside the hand that calls laid tiles back, or else shuffles.
class ClubTileShuffle : public MonoStateMachine {
  DESCRIBED(ClubTileShuffle, MonoStateMachine)
 public:
  class StateRecall;
  class StateShuffle;

  void init();  // for each main screen
  void tapShuffle();

  bool touch(const TouchEvent& event) override;

 private:
  void updateIcon();
  void showIcon(bool recall);

  Ref<Node> _shuffleIcon, _recallIcon;
  bool _able = true;
};
