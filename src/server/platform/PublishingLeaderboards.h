#pragma once
#include "base/Global.h"

// Copies the player's scores to the leaderboards of the phone's game service, as table
// "leaderboards" says.
class PublishingLeaderboards {
 public:
  static void Submit();  // once per launch
  static bool HasNativeLeaderboard();
  static void ShowNativeLeaderboard();

 private:
  static inline Global<bool> _started{false};
};
