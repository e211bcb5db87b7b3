// Daily missions and achievements.
#include <map>

#include "backend/Commands.h"
#include "backend/people/Club.h"
#include "backend/store/Ledger.h"
#include "base/Random.h"

namespace backend {
namespace {
constexpr int64_t ClubMissions = 5;  // the group for those who have a club

int64_t missionDayOf(Call& call, int64_t time) {
  const Value& offset = call.world.tables.setting("daily_mission_reset_offset");
  // The offset moves the start of the day. With 3600, time 89999 gives 86399 / 86400 = 0 and time
  // 90000 gives 1, so the day changes an hour after midnight UTC.
  return (time - offset.toLong().value_or(0)) / 86400;
}

// One mission of each group. Those that are kept stand for theirs.
void dealMissions(Call& call, bool keepClaimed) {
  const Tables& tables = call.world.tables;
  std::map<int64_t, std::vector<std::string>> groups;
  for (auto [id, mission] : tables.rows("missions"))
    groups[mission.whole("group")].emplace_back(id);
  if (!Club::Of(call)) groups.erase(ClubMissions);
  // When claimed missions are kept, each takes its group out of the draw. The other active ones
  // are switched off, and their groups are dealt anew.
  for (Row* old : call.rows.all(player(call.user), "missions")) {
    if (keepClaimed && old->whole("claimed") && old->whole("active"))
      groups.erase(tables.row("missions", old->whole("type")).whole("group"));
    else if (old->whole("active"))
      old->set("active", 0);
  }
  for (const auto& [group, ids] : groups) {
    // No group is empty, as each came into being with its first id, so there is always one to
    // draw.
    const std::string& id = ids[size_t(Random::App().whole(0, int(ids.size())))];
    // The row belongs to the mission, so one dealt before gets its old row back. Unless "claimed"
    // is cleared, claimGoal() would refuse it this time.
    call.mine("missions", id).set("type", std::stoi(id)).set("active", 1).set("claimed", 0);
    Ledger(call).begin(tables.rows("missions")[id]["requires"]);
  }
}

// Once, for a goal of that table which the player has reached.
int claimGoal(Call& call, const std::string& table, int64_t id) {
  // The player's rows bear the same name as the table of goals, and so one function serves
  // missions and achievements.
  const TableRow goal = call.world.tables.row(table, id);
  Row& own = call.mine(table, std::to_string(id));
  Ledger ledger(call);
  if (goal.empty() || own.whole("claimed") || !ledger.meets(goal["requires"])) return Refused;
  own.set("claimed", 1);
  ledger.grant(goal["payout"]);
  return Done;
}

int syncMissions(Call& call) {
  Row& personal = call.mine("personal");
  const int64_t days =
      missionDayOf(call, call.now) - missionDayOf(call, personal.whole("last_mission_sync"));
  if (days <= 0) {  // his other device has asked before
    call.rows.show(personal);
    for (auto set : {"missions", "ostrand_ml_relative"}) call.rows.showAll(player(call.user), set);
    return Done;
  }
  // One day after the last sync a row of 4 becomes 5; after two days or more it starts again at 1.
  // The days were counted above, before this overwrites the time they depend on.
  personal.set("last_mission_sync", call.now)
      .set("days_in_a_row", days == 1 ? personal.whole("days_in_a_row") + 1 : 1);
  Ledger(call).keepBest("streak_best", personal.whole("days_in_a_row"));
  // What he had reached is his, though he has not come to tap it.
  for (const Row* old : call.rows.all(player(call.user), "missions"))
    if (old->whole("active")) claimGoal(call, "missions", old->whole("type"));
  // Must follow the claims, since dealing switches the old missions off and may reset the very
  // rows they are read from.
  dealMissions(call, false);
  return Done;
}

int refreshMissions(Call& call) {
  dealMissions(call, true);
  return Done;
}

int claimMission(Call& call) {
  const int64_t id = call.whole("missionType");
  // Checked here because claimGoal() knows nothing of "active", which achievements do not use.
  if (!call.mine("missions", std::to_string(id)).whole("active")) return Refused;
  return claimGoal(call, "missions", id);
}

int markToasted(Call& call) {
  if (call.world.tables.row("achievements", call.whole("typeId")).empty()) return Refused;
  call.mine("achievements", std::to_string(call.whole("typeId"))).set("toasted", 1);
  return Done;
}

const Commands goalCommands{
    {"MissionSync", {}, syncMissions},
    {"MissionsRefresh", {}, refreshMissions},
    {"MissionClaim", {whole("missionType", 1)}, claimMission},
    {"AchievementClaim",
     {whole("typeId", 1)},
     [](Call& call) { return claimGoal(call, "achievements", call.whole("typeId")); }},
    {"AchievementToasted", {whole("typeId", 1)}, markToasted},
};
}  // namespace
}  // namespace backend
