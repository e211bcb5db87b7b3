/*
 * Works out where the player stands on a road of reward targets and tells listeners when the next
 * reward becomes ready. Info and RewardList are computed from the tables and the player's last
 * claim on each call and keep nothing. Once started, the module holds a dispatcher for the road of
 * each running event; it follows the progress expression and asks Info again whenever that moves.
 * Requests for a dispatcher that come before the start are queued and answered once the
 * dispatchers exist.
 */
#include "main_screen/events/RewardMilestonesSync.h"

#include "base/Numbers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

using Dispatcher = RewardMilestonesSync::RewardMilestoneDispatcher;

void RewardMilestonesSync::describe(Class<RewardMilestonesSync>&) {}

// --- The road ---

namespace {
// One row of "reward_milestones" with its targets, and how far the player has claimed them.
struct Road {
  explicit Road(int id)
      : type(TypeSelect::Select("reward_milestones", id)),
        targets(TypeSelect::Select("reward_milestone_targets")
                    ->where("reward_milestone", "=", id)
                    ->toList()),
        modulus(type->getInt("loop_modulus")),
        lastClaim(Game::Me->getRowSet("reward_milestones").getOrCreate(id)->getInt("last_claim")) {}

  // The positive modulus matters beyond the meaning of a loop: Info divides by it, and RewardList
  // relies on targets that grow with each pass to reach an unclaimed one.
  bool loops(const TypeRow& target) const { return modulus > 0 && target.getInt("looping") == 1; }

  // Members are initialised in the order of their declaration, so type has to stay ahead of
  // modulus, which reads from it.
  Held<TypeRow> type;
  std::vector<Held<TypeRow>> targets;
  int modulus, lastClaim;
};
}  // namespace

RewardMilestonesSync::RewardMilestoneInfo RewardMilestonesSync::Info(int rewardMilestoneTypeId) {
  const Road road(rewardMilestoneTypeId);
  RewardMilestoneInfo info;
  for (const auto& row : road.targets) {
    // In loops a target comes again every `modulus` points: how far along it was last, and where it
    // comes next.
    int reached = row->getInt("target"), coming = reached;
    if (road.loops(*row) && reached < road.lastClaim) {
      // The integer division drops the unfinished loop. With target 5, modulus 10 and last claim
      // 27 it gives 5 + 22 / 10 * 10 = 25.
      reached += (road.lastClaim - reached) / road.modulus * road.modulus;
      coming = reached < road.lastClaim ? reached + road.modulus : reached;
    }
    // Keeps the highest target at or below the last claim; of two with equal points the first row
    // stays.
    if (reached <= road.lastClaim && (!info.current || reached > info.currentTarget)) {
      info.current = row;
      info.currentTarget = reached;
    }
    if (coming > road.lastClaim && (!info.next || coming < info.nextTarget)) {
      info.next = row;
      info.nextTarget = coming;
    }
  }

  info.progressML = road.type->getOML("progress_ml");
  const double total = info.progressML->progress(), since = total - info.currentTarget;
  // Between targets 10 and 25 a total of 16 gives 6 of 15, so 0.4 and "6/15", and 16 of 25
  // overall. These are fractions in spite of their names, and may pass 1. Without a next target
  // nextTarget stays 0, the stretch is not positive and both fractions stay 0, so the road does
  // not count as ready.
  const int stretch = info.nextTarget - info.currentTarget;
  if (stretch >= 1) {
    info.progressHumanPercent = float(since) / float(stretch);
    info.totalProgressHumanPercent = float(total) / float(info.nextTarget);
  }
  info.progressHumanText = Numbers::General(since) + "/" + std::to_string(stretch);
  info.totalProgressHumanText = Numbers::General(total) + "/" + std::to_string(info.nextTarget);
  return info;
}

std::vector<RewardMilestonesSync::Reward> RewardMilestonesSync::RewardList(
    int rewardMilestoneTypeId, int lookAheadLoops) {
  const Road road(rewardMilestoneTypeId);
  std::vector<Reward> rewards;
  bool allClaimed = true;
  // Pass 0 takes every target, later ones just those that loop. With looping targets 5 and 10,
  // modulus 10, last claim 12 and one loop ahead: 5 and 10 are claimed, 15 and 20 are the first
  // unclaimed pass, 25 and 30 the extra one, then it stops.
  for (int pass = 0; allClaimed || lookAheadLoops >= 0; ++pass) {
    const size_t before = rewards.size();
    for (const auto& row : road.targets) {
      if (pass > 0 && !road.loops(*row)) continue;
      const int target = row->getInt("target") + pass * road.modulus;
      rewards.push_back({row, target, target <= road.lastClaim});
      allClaimed &= rewards.back().claimed;
    }
    // Ends a road with nothing left to repeat; if all of it were claimed, the loop would otherwise
    // run forever.
    if (rewards.size() == before) break;
    if (!allClaimed) --lookAheadLoops;
  }
  return rewards;
}

Held<TieInDataSource> RewardMilestonesSync::Reward::dataSource() const {
  auto source = std::make_shared<TieInDataSource>(reward);
  source->set("ml", reward->getOML("payout")).set("real_target", target).set("claimed", claimed);
  return source;
}

// --- Following it ---

Dispatcher::RewardMilestoneDispatcher(int rewardMilestoneId)
    : rewardMilestoneId(rewardMilestoneId),
      _ml(RewardMilestonesSync::Info(rewardMilestoneId).progressML),
      _isReadyForClaim(isReadyForClaim()) {
  _ml->activateEvents();
  _ml->onProgress.listen(this, [this](OstrandML&) {
    // Progress can move many times between two targets; listeners hear of it here only when
    // readiness flips.
    if (isReadyForClaim() != _isReadyForClaim) forceUpdate();
  });
}

bool Dispatcher::isReadyForClaim() const {
  return RewardMilestonesSync::Info(rewardMilestoneId).progressHumanPercent >= 1;
}

void Dispatcher::forceUpdate() {
  // Stored before the event is raised, so a listener that calls getRewardMilestoneClaimable
  // already gets the new state.
  _isReadyForClaim = isReadyForClaim();
  onClaimedUpdated(_isReadyForClaim);
}

void RewardMilestonesSync::start() { gotEvents(node().need<EventSync>().events()); }

// Only running events have a road that can be walked.
void RewardMilestonesSync::gotEvents(const std::vector<Held<EventSync::Event>>& events) {
  for (const auto& event : events)
    if (const int road = event->type()->getInt("reward_milestones"); road > 0 && event->running())
      _dispatchers.push_back(std::make_shared<Dispatcher>(road));
  // Set before the queue runs, so that a callback asking for another dispatcher is answered at
  // once and adds nothing to the queue.
  _gotRewards = true;
  for (const auto& request : std::exchange(_deferred, {})) request();
}

Dispatcher* RewardMilestonesSync::dispatcher(int rewardMilestoneId) const {
  for (const auto& each : _dispatchers)
    if (each->rewardMilestoneId == rewardMilestoneId) return each.get();
  // The module keeps ownership of what it returns, so a caller must not use the pointer after the
  // module is gone.
  return nullptr;
}

void RewardMilestonesSync::getRewardMilestoneDispatcher(int rewardMilestoneId,
                                                        std::function<void(Dispatcher*)> callback) {
  auto answer = [this, rewardMilestoneId, callback] { callback(dispatcher(rewardMilestoneId)); };
  if (_gotRewards)
    answer();
  else
    _deferred.push_back(answer);
}

bool RewardMilestonesSync::getRewardMilestoneClaimable(int rewardMilestoneId) const {
  const Dispatcher* found = dispatcher(rewardMilestoneId);
  // Answers with the state last told to listeners, without computing it again; a road without a
  // dispatcher counts as not claimable.
  return found && found->_isReadyForClaim;
}

void RewardMilestonesSync::forceUpdateClaimed() {
  // For use after a claim: that moves the last claim but need not move the progress expression, so
  // the listeners there might stay silent.
  for (const auto& each : _dispatchers) each->forceUpdate();
}
