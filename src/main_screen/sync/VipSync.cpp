/*
 * Compares the player's level with the one that the points reach and asks the server for level-ups
 * in a loop: checkForLevel sends the request, afterLevelUp starts the view and the event, and
 * endThread waits for both and calls checkForLevel again. `_busy` holds off a second round
 * meanwhile. When the loop ends, endMainQueue releases the arrival queue if it waits.
 */
#include "main_screen/sync/VipSync.h"

#include <algorithm>

#include "base/Log.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"

void VipSync::describe(Class<VipSync>& c) {
  c.field("_vipCurrencyId", &VipSync::_vipCurrencyId)
      .field("_isPartOfMainQueue", &VipSync::_isPartOfMainQueue);
  c.field("_listenForVipLevelUp", &VipSync::_listenForVipLevelUp);
  c.field("_onLevelUpTemplate", &VipSync::_onLevelUpTemplate)
      .event("_onLevelUpAction", &VipSync::_onLevelUpAction);
}

int VipSync::points() const { return Game::Me->amountOf(_vipCurrencyId); }
int VipSync::levelId() const { return Game::Me->getInt("vip_level"); }
Held<TypeRow> VipSync::level() const { return TypeSelect::Select("vips", levelId()); }
int VipSync::targetLevel() const {
  return int(TypeSelect::Select("vips")->where("points", "<=", points())->max("id"));
}

// Below 0 when it has run out.
static int64_t vipSecondsLeft() {
  // A missing "vip_until" counts as 0 and so as long over.
  return Game::Me->val("vip_until").toLong().value_or(0) - ServerTime::Now();
}
bool VipSync::isActive() const { return vipSecondsLeft() >= 0; }
int VipSync::timeLeft() const { return int(std::max<int64_t>(0, vipSecondsLeft())); }

std::optional<double> VipSync::getPerkImpact(int perkId) const {
  auto perk = TypeSelect::Select("vip_perks", perkId);
  if (!perk || !isActive() || levelId() < perk->getInt("min_level")) return {};
  return perk->runFunction("impact_func", levelId());
}

void VipSync::start() {
  if (!_listenForVipLevelUp) return;
  if (!_isPartOfMainQueue) checkForLevel();
  Game::Me->getRowSet("currencies")
      .getOrCreate(_vipCurrencyId)
      ->onUpdate.listen(this, [this](OstrandRow&) {
        // As part of the queue, a change in the currency starts no level-up before the queue's own
        // step is over.
        if (!_isPartOfMainQueue || _doneMainQueue) checkForLevel();
      });
}

void VipSync::checkForLevel() {
  // A queue callback stored meanwhile is not lost: the end of the running round comes back here or
  // goes to endMainQueue, which releases it.
  if (_busy) return;
  if (!canLevelUp()) return endMainQueue();
  _busy = true;
  ServerBase::VipLevelUp(
      later(this, [this, before = levelId()](const auto&) { afterLevelUp(before); }));
}

// A level that was refused is asked for again when the points change.
void VipSync::afterLevelUp(int levelBefore) {
  if (levelId() <= levelBefore) {
    _busy = false;
    return endMainQueue();
  }
  const Action ended = later(this, [this] { endThread(); });
  // With a view and listeners the count is 3, and this call, the view and the listeners bring it
  // to 0. It is set before either starts, so that an early callback finds the full count.
  _threads = 1 + bool(_onLevelUpTemplate) + _onLevelUpAction.any();
  if (_onLevelUpTemplate)
    _onLevelUpTemplate->make()->need<IVipLevelUpTemplate>().make(levelId(), ended);
  _onLevelUpAction(levelId(), ended);
  endThread();  // the first of them is this call, so that a level without any presentation ends too
}

// The view and the listeners of one level end in any order; then comes the next level.
void VipSync::endThread() {
  Log::Debug("Thread ended");
  if (!_threads || --_threads) return;
  _busy = false;
  checkForLevel();
}

void VipSync::mainQueue(Action callback) {
  if (!_isPartOfMainQueue)
    Log::Debug("You should turn on \"is part of main queue\" on the VipSync module of the context");
  _mainQueueCallback = std::move(callback);
  checkForLevel();
}

void VipSync::endMainQueue() {
  if (!_mainQueueCallback) return;
  _doneMainQueue = true;
  // Emptied before the call, so that the callback runs once and may queue another one.
  std::exchange(_mainQueueCallback, {})();
}
