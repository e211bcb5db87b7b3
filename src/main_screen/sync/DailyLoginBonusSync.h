#pragma once
#include <functional>

#include "engine/scene/Component.h"

// Tells whether today's bonus for coming back is ready, and which one it is. Days are UTC days.
class DailyLoginBonusSync : public Component {
  DESCRIBED(DailyLoginBonusSync, Component)
 public:
  bool bonusReady() const;
  bool missedYesterday() const;
  int streak() const;
  int timeToNext() const;
  int nextBonus() const;  // a row of "daily_login_bonus"
  bool resetOnMiss() const;
  bool resetOnEnd() const;

  // A step for the arrival queue: shows the bonus when it is ready.
  void mainQueue(std::function<void()> callback);
};
