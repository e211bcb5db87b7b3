// Who has invited whom. The host has a row in "referred_users" about each guest, with the goals
// that the guest has reached: in "rewards" until their prize is claimed, then in "collected".
#include <algorithm>

#include "backend/Commands.h"
#include "backend/store/Ledger.h"
#include "base/Json.h"

namespace backend {
namespace {
List goalsIn(const Row& row, std::string_view column) {
  return Json::ReadOrNone(row.text(column)).list();
}

// Rewrites the whole list, "[1,4]" with 6 becoming "[1,4,6]". It does not look for duplicates;
// that is left to the callers.
void addGoal(Row& row, std::string_view column, const Value& goal) {
  List goals = goalsIn(row, column);
  goals.push_back(goal);
  row.set(column, Json::Write(goals));
}

// Only the first word of a player counts.
int attribute(Call& call, const Value& referrer) {
  Row& personal = call.mine("personal");
  const int64_t host = referrer.toLong().value_or(0);
  if (personal.whole("attribution")) return Done;
  // Set before the host is checked, so a missing referrer, an unknown one or the player himself
  // also uses up the one chance. The answer is Done in all these cases.
  personal.set("attribution", 1);
  if (host == call.user || !call.rows.row(player(host), "users").exists()) return Done;
  personal.set("referred_by", host);
  Row& guest = call.rows.row(player(host), "referred_users", std::to_string(call.user));
  guest.set("time", call.now).set("rewards", "[]").set("collected", "[]");
  return Done;
}

// An app has reported the link that opened it just before.
int attributeByLink(Call& call) {
  // The log entry is the one that the LogRunParameters command keeps, so that command has to come
  // first. Without an entry the referrer is empty, and attribute() still closes the matter.
  auto reports = call.world.database.run(
      "SELECT text FROM log WHERE user = ? AND kind = 'LogRunParameters' ORDER BY id DESC LIMIT 1",
      {call.user});
  const Value report = reports.empty() ? Value() : Json::ReadOrNone(reports[0][0].text());
  return attribute(call, report["runParameters"]["ref"]);
}

int createLink(Call& call) {
  // The "ref" here is what attributeByLink later looks for among the run parameters: player 42
  // gets "?ref=42".
  const std::string page = "/pages/invitation.html?ref=" + std::to_string(call.user);
  call.mine("personal").set("referral_url", call.world.downloads.address(page));
  return Done;
}

int showGuests(Call& call) {
  call.rows.showAll(player(call.user), "referred_users");
  for (Row* guest : call.rows.all(player(call.user), "referred_users"))
    call.rows.show(call.rows.row(player(guest->whole("userid")), "users"));
  return Done;
}

// Called by the guest, whose own progress is measured, though the prize goes to the host's row.
int reachReferralGoal(Call& call) {
  const Value& id = call["referralRewardType"];
  const TableRow goal = call.world.tables.row("referral_rewards", *id.toLong());
  Row& personal = call.mine("personal");
  Row& guest = call.rows.row(player(personal.whole("referred_by")), "referred_users",
                             std::to_string(call.user));
  if (goal.empty() || !guest.exists() || !Ledger(call).meets(goal["req"])) return Refused;
  // The guest keeps his own list because the host's "rewards" loses a goal once it is claimed, and
  // could not tell that it had been reached before.
  if (std::ranges::count(goalsIn(personal, "referral_goals"), id)) return Refused;
  addGoal(personal, "referral_goals", id);
  addGoal(guest, "rewards", id);
  return Done;
}

// So many a day; what is left waits.
int claimReferralPrize(Call& call) {
  constexpr int enoughForToday = -2;
  constexpr int64_t mostInADay = 10;
  const Value& id = call["referralRewardType"];
  Row& guest = call.mine("referred_users", std::to_string(call.whole("referredUserId")));
  List waiting = goalsIn(guest, "rewards");
  // This changes just the copy. The row is written after the daily limit has been passed, so a
  // prize that is put off stays in "rewards" for another day.
  if (std::erase(waiting, id) == 0) return Refused;
  if (!call.isAmongTodays("guest_prizes", mostInADay)) return enoughForToday;
  addGoal(guest.set("rewards", Json::Write(waiting)), "collected", id);
  Ledger(call).grant(call.world.tables.row("referral_rewards", *id.toLong())["payout"]);
  return Done;
}

// The goal handlers dereference toLong() of referralRewardType without a check, so it has to stay
// declared as a whole number.
const Commands referrals{
    {"ReferralAttribution", {}, [](Call& call) { return attribute(call, call.form["userid"]); }},
    {"ReferralSet", {whole("who", 1)}, [](Call& call) { return attribute(call, call["who"]); }},
    {"AttributionReferralCheck", {}, attributeByLink},
    {"ReferralCreateLink", {}, createLink},
    {"ReferralNames", {}, showGuests},
    {"ReferralRewardReached", {whole("referralRewardType", 1)}, reachReferralGoal},
    {"ReferralRewardClaim",
     {whole("referredUserId", 1), whole("referralRewardType", 1)},
     claimReferralPrize},
};
}  // namespace
}  // namespace backend
