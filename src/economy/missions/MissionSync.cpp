/*
 * Keeps the player's missions in step with the day of the server and announces how many are open
 * and how many are met. A timer drives tick, which asks the server when the last sync is older
 * than the latest rollover. A change to the rows runs follow, which rebuilds _listeners and
 * recounts, while progress on one requirement only recounts.
 */
#include "economy/missions/MissionSync.h"

#include <algorithm>

#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"

static constexpr int64_t missionDay = 86400;

static Held<OstrandRowSet> openMissions() {
  return Game::Me->getRowSet("missions").where("active", "=", 1)->where("claimed", "=", 0);
}

void MissionSync::describe(Class<MissionSync>& c) {
  c.field("_scanFrequency", &MissionSync::_scanFrequency);
}

int MissionSync::activeMissionCount() const { return int(openMissions()->count()); }
int MissionSync::resetOffset() const {
  return SettingHelpers::settingInt("daily_mission_reset_offset");
}
int64_t MissionSync::timeToReset() const { return lastRollover() + missionDay - ServerTime::Now(); }

// The day of the missions begins at an hour of its own.
int64_t MissionSync::lastRollover() const {
  // With an offset of 36000 and a time of 09:00 UTC, today is 10:00 and still ahead, so the result
  // is 10:00 yesterday and timeToReset gives 3600.
  const int64_t now = ServerTime::Now(), today = now / missionDay * missionDay + resetOffset();
  return now < today ? today - missionDay : today;
}

void MissionSync::start() {
  _timer = TickingTimer(30, later(this, [this] { tick(); }));
  Game::Me->getRowSet("missions").OnFrameAfterChange.listen(this, [this] { follow(); });
  follow();
  tick();
}

// Once a day, however often it is asked.
void MissionSync::tick() {
  // The exchange stands last so that _asking is set only when a request really goes out.
  if (Game::Me->personal()->getLong("last_mission_sync") >= lastRollover() ||
      std::exchange(_asking, true))
    return;
  ServerRequest::Callback renewed = later(this, [this](const Held<ServerRequest>& reply) {
    _asking = false;
    onAfterMissionSync(*reply);  // who hears of it reads the new rows
  });
  ServerBase::MissionSync(
      [renewed](const auto& reply) { ServerRequest::AfterProcessing([=] { renewed(reply); }); });
}

// Listens anew to the requirements of all open missions.
void MissionSync::follow() {
  const size_t before = _listeners.size();
  // Emptied first, or a mission claimed since would still be counted as claimable.
  _listeners.clear();
  for (OstrandRow& mission : openMissions()) {
    auto goal = _listeners[mission.getInt("type")] = mission.getOML("requires");
    goal->onProgress.listen(this, [this](OstrandML&) { countClaimable(); });
    goal->activateEvents(_scanFrequency);
  }
  // Counted before the next event, whose listeners may read claimableCount.
  countClaimable();
  if (_listeners.size() != before) onActiveMissionCountChange(int(_listeners.size()));
}

void MissionSync::countClaimable() {
  const int count =
      int(std::ranges::count_if(_listeners, [](auto& goal) { return goal.second->canAfford(); }));
  if (std::exchange(_claimable, count) != count) onClaimableMissionCountChange(count);
}
