#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "main_screen/events/EventSync.h"

// The roads of rewards that live events have: how far the player is between two targets, and
// whether one can be claimed.
class RewardMilestonesSync : public Component {
  DESCRIBED(RewardMilestonesSync, Component)
 public:
  struct RewardMilestoneInfo {
    // Rows of "reward_milestone_targets": claimed last, and to come; or none.
    Held<TypeRow> current, next;
    int currentTarget = 0, nextTarget = 0;  // their points, in the present loop
    Held<OstrandML> progressML;
    // Since the current target, and since 0.
    float progressHumanPercent = 0, totalProgressHumanPercent = 0;
    std::string progressHumanText, totalProgressHumanText;  // "6/15"
  };
  struct Reward {
    Held<TypeRow> reward;
    int target;
    bool claimed;
    Held<TieInDataSource> dataSource() const;  // the row, with "ml", "real_target" and "claimed"
  };
  class RewardMilestoneDispatcher;

  static RewardMilestoneInfo Info(int rewardMilestoneTypeId);
  // Every target once, then further loops: so many beyond the first one that is not fully claimed.
  static std::vector<Reward> RewardList(int rewardMilestoneTypeId, int lookAheadLoops);

  // Answers none when no running event has that road. Before the module has started, the answer
  // waits.
  void getRewardMilestoneDispatcher(int rewardMilestoneId,
                                    std::function<void(RewardMilestoneDispatcher*)> callback);
  bool getRewardMilestoneClaimable(int rewardMilestoneId) const;
  void forceUpdateClaimed();

  void start() override;

 private:
  void gotEvents(const std::vector<Held<EventSync::Event>>& events);
  RewardMilestoneDispatcher* dispatcher(int rewardMilestoneId) const;

  std::vector<std::shared_ptr<RewardMilestoneDispatcher>> _dispatchers;
  bool _gotRewards = false;
  std::vector<std::function<void()>> _deferred;
};

// Tells when the next reward of one road becomes ready, or has been taken.
class RewardMilestonesSync::RewardMilestoneDispatcher : public Object {
 public:
  explicit RewardMilestoneDispatcher(int rewardMilestoneId);

  const int rewardMilestoneId;
  Event<bool> onClaimedUpdated;

  bool isReadyForClaim() const;
  void forceUpdate();  // raises the event whether anything has changed or not

 private:
  friend RewardMilestonesSync;
  Held<OstrandML> _ml;
  bool _isReadyForClaim;  // as last told
};
