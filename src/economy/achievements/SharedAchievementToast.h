#pragma once
#include "economy/achievements/AchievementClaimer.h"
#include "engine/scene/Node.h"

// Slides in at the top for a few seconds; a tap leads to its achievement.
class SharedAchievementToast : public Component, public IAchevementClaimed {
  DESCRIBED(SharedAchievementToast, Component)
 public:
  void make(int typeId, std::function<void()> afterAnimationCallback) override;
  void openModal();

  void destroyed() override;

 private:
  Ref<Node> _container;
  std::function<void()> _callback;
  Held<TypeRow> _typeRow;
  bool _tapped = false;
};
