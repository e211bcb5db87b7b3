#pragma once

#include "data/rows/OstrandRow.h"
#include "engine/scene/Node.h"

// At start-up, once for each player: the server finds out who has invited him.
struct ReferralCheck {
  static void Run(Action callback);
};

// Reports the goals that an invited player has reached, and counts the prizes that wait for one who
// has invited others.
class ReferralAttribution : public Component {
  DESCRIBED(ReferralAttribution, Component)
 public:
  // Ids; none when the text is no list.
  static List Goals(const OstrandRow& row, std::string_view column);

  Event<int> onPendingPrizeCountChange;
  int pendingPrizeCount() const { return _pendingPrizes; }

  void create() override;

 private:
  void reportGoals();
  void countPrizes();

  int _pendingPrizes = 0;
};

// The badge with the number of those prizes.
class ReferralRewardCounter : public Component {
  DESCRIBED(ReferralRewardCounter, Component)
 public:
  void create() override { _counter->hide(); }
  void start() override;

 private:
  Ref<Node> _counter;
};
