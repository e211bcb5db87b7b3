// What grows with time or with what the player has done. The client says when to look; the rows say
// what is due.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/store/Ledger.h"
#include "base/Currency.h"

namespace backend {
namespace {
// One for each period that has passed, up to the most. The rest of a period counts towards the next
// one.
int refillCurrencies(Call& call) {
  call.rows.showAll(player(call.user), "currencies");  // another device may have changed them
  for (Row* currency : call.rows.all(player(call.user), "currencies")) {
    const TableRow type = call.world.tables.row("currencies", currency->whole("type"));
    auto rule = [&](const char* column) {
      const bool isOwn = currency->columns().has(column);
      return (isOwn ? (*currency)[column] : type.map()[column]).toLong().value_or(0);
    };
    const int64_t period = rule("sync_frequency"),
                  room = rule("sync_max") - currency->whole("amount");
    const int64_t refills =
        period > 0 ? std::min(room, (call.now - currency->whole("sync_last")) / period) : 0;
    if (refills <= 0) continue;
    currency->add("amount", refills);
    currency->set("sync_last",
                  refills == room ? call.now : currency->whole("sync_last") + refills * period);
  }
  return Done;
}

int raiseVipLevel(Call& call) {
  Row& user = call.mine("users");
  const TableRow next = call.world.tables.row("vips", user.whole("vip_level") + 1);
  if (next.empty()) return Refused;
  const Row& points = call.rows.purse(player(call.user), Currency::VipPoints);
  if (points.whole("amount") < next.whole("points")) return Refused;
  user.add("vip_level", 1);
  return Done;
}

// Looks at all metrics of the player's test, whichever the client has named.
int measureTest(Call& call) {
  Row& personal = call.mine("personal");
  Ledger ledger(call);
  int index = 0;
  for (auto [id, metric] : call.world.tables.rows("bucket_test_metrics")) {
    if (metric.whole("bucket_test") != personal.whole("bucket_test")) continue;
    const bool isGoal = metric["type"].text() == "Goal";
    personal.set("bt_m" + std::to_string(index++),
                 isGoal ? ledger.meets(metric["ml"]) : ledger.progress(metric["ml"]));
  }
  return index ? Done : Refused;
}

int recordMilestone(Call& call) {
  Row& personal = call.mine("personal");
  const TableRow next =
      call.world.tables.row("player_milestones", personal.whole("player_milestone") + 1);
  if (next.empty() || !Ledger(call).meets(next["ml"])) return Refused;
  personal.add("player_milestone", 1);
  call.world.log(call.user, "milestone", next["name"].text());
  return Done;
}

int recordAlarm(Call& call) {
  const TableRow alarm = call.world.tables.row("content_alarms", call.whole("contentAlarmType"));
  if (alarm.whole("active") != 1 || !Ledger(call).meets(alarm["ml"])) return Refused;
  call.mine("personal").set("last_content_alarm", call.now);
  call.world.log(call.user, "contentAlarm", alarm["name"].text());
  return Done;
}

// Views of the seasons are shown a limited number of times, until their end.
std::string counterOf(const TableRow& view) {
  return "abi_" + std::string(view["unique_name"].text());
}

int countSeasonView(Call& call) {
  const TableRow view =
      call.world.tables.row("asset_bundle_invocations", call.whole("assetBundleInvocationType"));
  if (view.empty()) return Refused;
  call.mine("personal").add(counterOf(view), 1);
  call.mine("personal").set(counterOf(view) + "_exp", view["end_time"]);
  return Done;
}

int expireSeasonViews(Call& call) {
  Row& personal = call.mine("personal");
  for (auto [id, view] : call.world.tables.rows("asset_bundle_invocations"))
    if (std::string end = counterOf(view) + "_exp";
        personal.whole(end) && personal.whole(end) <= call.now)
      personal.set(end, 0);
  return Done;
}

// The next gift of the row, once a day. Two settings say what follows a missed day and the last
// gift.
int claimDailyBonus(Call& call) {
  const Tables& tables = call.world.tables;
  Row& personal = call.mine("personal");
  const int64_t today = call.now / 86400, days = today - personal.whole("daily_login_day");
  if (days <= 0) return Refused;
  int64_t gift = personal.whole("daily_login_gift") + 1;
  if (days > 1 && tables.setting("daily_login_reset_on_miss") == 1) gift = 1;
  if (tables.row("daily_login_bonus", gift).empty())
    gift = tables.setting("daily_login_reset_on_end") == 1 ? 1 : gift - 1;
  personal.set("daily_login_day", today).set("daily_login_gift", gift);
  personal.set("daily_login_streak", days == 1 ? personal.whole("daily_login_streak") + 1 : 1);
  call.reply.set("payout", Ledger(call).grant(tables.row("daily_login_bonus", gift)["payout"]));
  return Done;
}

// All prizes of a road between the last claim and the named point, some of which come again with
// every loop.
int claimRewardMilestones(Call& call) {
  const Tables& tables = call.world.tables;
  const int64_t id = call.whole("rewardMilestoneType"), to = call.whole("claimTarget");
  const TableRow road = tables.row("reward_milestones", id);
  Row& mine = call.mine("reward_milestones", std::to_string(id));
  const int64_t from = mine.whole("last_claim");
  Ledger ledger(call);
  if (road.empty() || to <= from || ledger.progress(road["progress_ml"]) < double(to))
    return Refused;
  List payout;
  for (auto [key, prize] : tables.rows("reward_milestone_targets")) {
    if (prize["reward_milestone"] != id) continue;
    const int64_t loop = prize["looping"] == 1 ? road.whole("loop_modulus") : 0;
    for (int64_t at = prize.whole("target"); at <= to; at += loop) {
      if (at > from)
        for (Value& token : ledger.grant(prize["payout"])) payout.push_back(std::move(token));
      if (loop <= 0) break;
    }
  }
  if (payout.empty()) return Refused;
  mine.set("last_claim", to);
  call.reply.set("payout", std::move(payout));
  return Done;
}

// The reward that a setting holds, once in a player's life.
int grantOnce(Call& call, std::string_view setting, std::string_view mark) {
  const Value& payout = call.world.tables.setting(setting);
  if (payout.isNone() || call.mine("personal").whole(mark) > 0) return Refused;
  call.mine("personal").set(mark, 1);
  call.reply.set("payout", Ledger(call).grant(payout));
  return Done;
}

int claimMobileBonus(Call& call) {
  Ledger ledger(call);
  if (!ledger.stat("mobile_sessions") || !ledger.stat("desktop_sessions")) return Refused;
  return grantOnce(call, "mobile_install_bonus", "mobile_reward");
}

const Commands progress{
    {"CurrencySync", {}, refillCurrencies},
    {"VipLevelUp", {}, raiseVipLevel},
    {"BucketTestingUpdate", {line("data", 1000)}, measureTest},
    {"PlayerMilestone", {}, recordMilestone},
    {"ContentAlarm", {whole("contentAlarmType")}, recordAlarm},
    {"AssetBundleInvoked", {whole("assetBundleInvocationType")}, countSeasonView},
    {"AssetBundleInvokerExpired", {}, expireSeasonViews},
    {"DailyLoginBonusClaim", {}, claimDailyBonus},
    {"RewardMilestoneClaim",
     {whole("rewardMilestoneType", 1), whole("claimTarget", 1)},
     claimRewardMilestones},
    {"ClaimMobileBonus", {}, claimMobileBonus},
    {"IOSNotifBonus",
     {},
     [](Call& call) { return grantOnce(call, "notif_incent", "notif_reward"); }},
};
}  // namespace
}  // namespace backend
