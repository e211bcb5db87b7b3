#pragma once
#include "core/dialogs/MonoModal.h"

class MonoTray;

// One row for each group of achievements.
class ModalAchievements : public MonoModal {
  DESCRIBED(ModalAchievements, MonoModal)
 public:
  static Ref<ModalAchievements> Make();
  static Ref<ModalAchievements> Singleton();                  // the open one, or none
  void scrollToGroup(int groupType, int toAchievement = -1);  // which then flashes

 private:
  Ref<MonoTray> _tray;
};
