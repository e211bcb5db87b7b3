/*
 * Covers both sides of an invitation. ReferralCheck has the server settle who invited the player.
 * ReferralAttribution then reports goals when it is created, if he was invited, and keeps a count
 * of prizes from the rows of those he invited. ReferralRewardCounter shows that count and follows
 * its event.
 */
#include "social/referrals/ReferralAttribution.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/Json.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/sign_in/PublishingEngine.h"
#include "server/start/Config.h"
#include "server/start/RunParameters.h"
#include "social/people/ShowCount.h"

void ReferralCheck::Run(Action callback) {
  if (!Game::Me || Game::Me->personal()->getBool("attribution")) return callback();
  // Here the start-up waits for the reply, whatever its code; on WebGL it goes on without waiting.
  if (Config::HardwarePlatform() != PublishingEngine::HardwarePlatform::WebGL) {
    ServerBase::AttributionReferralCheck([callback](const auto&) { callback(); });
    return;
  }
  // A parameter that gives no number counts as none, and the request goes out even so.
  const auto referrer = Value(RunParameters::LaunchParam("ref").value_or("")).toInt();
  ServerBase::ReferralAttribution(referrer ? std::optional(std::to_string(*referrer))
                                           : std::nullopt);
  callback();
}

void ReferralAttribution::describe(Class<ReferralAttribution>&) {}

List ReferralAttribution::Goals(const OstrandRow& row, std::string_view column) {
  // "[1,3]" gives two goals.
  return Json::ReadOrNone(row.getString(column)).list();
}

void ReferralAttribution::create() {
  if (!Game::Me || !Game::Me->has("referred_users")) return;
  reportGoals();
  countPrizes();
  // Goals are not looked at again here, only prizes.
  Game::Me->getRowSet("referred_users").onUpdate.listen(this, [this](OstrandRow&) {
    countPrizes();
  });
}

void ReferralAttribution::reportGoals() {
  if (!Game::Me->personal()->getBool("referred_by")) return;
  const List reported = Goals(*Game::Me->personal(), "referral_goals");
  for (TypeRow& goal : TypeSelect::Select("referral_rewards")) {
    // The goal's "req" is tested as a price that the player could pay; what has been reported is
    // left out, so it is not sent again.
    if (!std::ranges::count(reported, Value(goal.id())) && goal.getOML("req")->canAfford())
      ServerBase::ReferralRewardReached(goal.id());
  }
}

void ReferralAttribution::countPrizes() {
  int prizes = 0;
  // One guest with "[1,2]" in "rewards" and another with "[1]" make 3.
  for (OstrandRow& invited : Game::Me->getRowSet("referred_users"))
    prizes += int(Goals(invited, "rewards").size());
  // Stores the new count before listeners hear of it, and stays silent when it is the same.
  if (std::exchange(_pendingPrizes, prizes) != prizes) onPendingPrizeCountChange(prizes);
}

void ReferralRewardCounter::describe(Class<ReferralRewardCounter>& c) {
  c.field("_counter", &ReferralRewardCounter::_counter);
}

void ReferralRewardCounter::start() {
  auto referrals = Context::Get<ReferralAttribution>();
  if (!referrals) return;
  // The event comes only with a change, so the count so far has to be fetched first.
  showCount(*_counter, referrals->pendingPrizeCount());
  referrals->onPendingPrizeCountChange.listen(this,
                                              [this](int prizes) { showCount(*_counter, prizes); });
}
