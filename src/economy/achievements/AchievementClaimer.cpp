/*
 * Follows the achievements that are next in line and claims them, toasts them or counts them as
 * ready, depending on the mode. startListening() hooks up the player's rows and runs scan(), which
 * keeps one pender for each achievement followed; progress on its goal arrives in onProgress().
 * Automatic claims go into _ClaimQueue, which is shared by all claimers, and SendNextClaim() works
 * through it one at a time.
 */
#include "economy/achievements/AchievementClaimer.h"

#include <algorithm>

#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "main_screen/arrival/MainQueue.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"

using Claimer = AchievementClaimer;

static Enumeration<Claimer::ClaimMode> claimModes{{"Automatic", Claimer::ClaimMode::Automatic},
                                                  {"Manual", Claimer::ClaimMode::Manual},
                                                  {"Hybrid", Claimer::ClaimMode::Hybrid}};
static Enumeration<Claimer::StartListening> claimerStarts{
    {"AtStart", Claimer::StartListening::AtStart},
    {"Manual", Claimer::StartListening::Manual},
    {"PostMainQueue", Claimer::StartListening::PostMainQueue}};

static bool isMarked(int typeId, std::string_view column) {
  // A player without a row for this achievement counts as not marked.
  auto row = Game::Me->getRowSet("achievements").get(typeId);
  return row && row->getBool(column);
}

bool Claimer::IsClaimed(int typeId) { return isMarked(typeId, "claimed"); }

// Of a group, only the next step.
static bool isFollowed(const TypeRow& achievement) {
  // Has to come first: as long as this step is unclaimed, the search through its group finds at
  // least one step and does not return null.
  if (Claimer::IsClaimed(achievement.id())) return false;
  const int group = achievement.getInt("group");
  // Group 0 means that the achievement stands alone. With step 1 claimed and 2 and 3 open, only 2
  // is followed.
  return !group || Claimer::NextAchievementInGroup(group)->getInt("group_sequence") ==
                       achievement.getInt("group_sequence");
}

// The last step counts as the whole group.
static void achievementAnalytics(const TypeRow& achievement) {
  const std::string group = achievement.getString("group");
  // In a group of steps 1 to 3 only step 3 reports the group as unlocked, while each of them
  // reports itself as a step.
  if (achievement.getFloat("group_sequence") ==
      achievement.table()->where("group", "=", group)->max("group_sequence"))
    AnalyticsWrapper::AchievementUnlocked(group);
  AnalyticsWrapper::AchievementStep(achievement.id(), group);
}

static void showToast(const Template& toast, int typeId, std::function<void()> then) {
  toast.make()->need<IAchevementClaimed>().make(typeId, std::move(then));
}

void Claimer::describe(Class<Claimer>& c) {
  c.field("_onClaimTemplate", &Claimer::_onClaimTemplate)
      .field("_scanFrequency", &Claimer::_scanFrequency);
  c.field("_claimMode", &Claimer::_claimMode).field("_startListening", &Claimer::_startListening);
  c.operation("startListening", &Claimer::startListening);
}

// The first unclaimed step in order of group_sequence, or null when the whole group is claimed.
Held<TypeRow> Claimer::NextAchievementInGroup(int groupId) {
  for (const Held<TypeRow>& step :
       TypeSelect::Select("achievements")->where("group", "=", groupId)->sort("group_sequence"))
    if (!IsClaimed(step->id())) return step;
  return nullptr;
}

void Claimer::start() {
  if (_startListening == StartListening::AtStart) startListening();
  if (_startListening == StartListening::PostMainQueue && node().get<MainQueue>())
    MainQueue::WhenComplete(this, [this] { startListening(); });
}

void Claimer::startListening() {
  // Further calls do nothing, or each change of the rows would be heard twice.
  if (std::exchange(_started, true)) return;
  Game::Me->getRowSet("achievements").OnFrameAfterChange.listen(this, [this] { scan(); });
  scan();
}

// With every change of the rows: a claimed step makes way for the next one.
void Claimer::scan() {
  // Claimed steps go before the loop, so that their successors are taken up in the same scan.
  std::erase_if(_penders, [](const auto& pender) { return IsClaimed(pender.first); });
  for (TypeRow& achievement : TypeSelect::Select("achievements")) {
    const int typeId = achievement.id();
    // Those already followed are passed over, or their goals would gain another listener with
    // every scan.
    if (_penders.contains(typeId) || !isFollowed(achievement)) continue;
    // The pender is entered before the goal becomes active, because onProgress() looks it up with
    // at(), which throws if it is missing.
    auto goal = _penders[typeId].ml = achievement.getOML("requires");
    goal->onProgress.listen(this, [this, typeId](OstrandML&) { onProgress(typeId); });
    goal->activateEvents(_scanFrequency);
    // The goal may have been met before anyone listened.
    onProgress(typeId);
  }
  count();
}

// Only what has changed counts, since requirements report every movement.
void Claimer::onProgress(int typeId) {
  AchievementPender& pender = _penders.at(typeId);
  const bool met = pender.ml->canAfford();
  if (std::exchange(pender.affordable, met) == met) return;
  // A goal can be lost and met again while its claim still waits; the search through the queue
  // keeps it from being entered twice.
  if (met && _claimMode == ClaimMode::Automatic &&
      !std::ranges::count(*_ClaimQueue, typeId, &Claim::typeId)) {
    _ClaimQueue->push_back({typeId, _onClaimTemplate});
    // A size of 1 means that no claim was under way. Otherwise the one in progress sends the next
    // when it is done.
    if (_ClaimQueue->size() == 1) SendNextClaim();
  }
  if (met && _claimMode == ClaimMode::Hybrid && !isMarked(typeId, "toasted")) {
    ServerBase::AchievementToasted{typeId};
    showToast(*_onClaimTemplate, typeId, {});
  }
  count();
}

void Claimer::count() {
  const int ready =
      int(std::ranges::count_if(_penders, [](auto& pender) { return pender.second.affordable; }));
  // Only a new total is announced: if one goal is met while another is lost between two counts,
  // nothing is raised.
  if (std::exchange(_readyCount, ready) != ready) onClaimableCountChange(ready);
}

// The next one waits until the toast of this one has gone, also when its screen is left meanwhile.
void Claimer::SendNextClaim() {
  auto afterClaimAnimation = [] {
    // The entry stays at the front while its claim runs, so that onProgress() can tell by the size
    // that one is in progress.
    _ClaimQueue->pop_front();
    if (!_ClaimQueue->empty()) SendNextClaim();
  };
  // A copy, since the entry leaves the queue while the reply and the toast may still need it.
  const Claim claim = _ClaimQueue->front();
  ServerBase::AchievementClaim(claim.typeId, [=](const Held<ServerRequest>& reply) {
    // A claim that is refused leaves the queue as well, without toast or analytics, so that it
    // does not hold up those behind it.
    if (reply->code() != 1 || !claim.toast) return afterClaimAnimation();
    achievementAnalytics(*TypeSelect::Select("achievements", claim.typeId));
    // The toast has to call the function it is given, for that is what sends the next claim.
    afterMatch([=] { showToast(*claim.toast, claim.typeId, afterClaimAnimation); });
  });
}
