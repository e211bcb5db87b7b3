/*
 * Decides when one place may offer an advertisement, and follows a view from the tap to the
 * server's reply. StateIdle waits for the shared driver to have something loaded, StateVideoReady
 * looks at the rules every second, and StatePlaying goes through the driver and then the server
 * before it returns to idle. isAvailable() joins state, rules and driver in one answer, and play()
 * relies on it as well.
 */
#include "economy/ads/AdPlacement.h"

#include "base/Clock.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "economy/ads/AdDriver.h"
#include "engine/scene/Timer.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/reports/BigData.h"
#include "server/transport/ServerTime.h"
#include "social/people/Refusal.h"

class AdPlacement::StateVideoReady : public StateOf<AdPlacement> {
  // Most rules end with the clock or hang on rows that no single event tells of, so they are looked
  // at every second.
  void enter() override {
    Timer::Every(this, 1, [this] { look(); });
    m()->_driver->onVideoLoaded.listen(this, [this] {
      // Forgets the last look, so that a newly loaded advertisement is announced even if the
      // placement was available before.
      _announced = false;
      look();
    });
    look();
  }

  void look() {
    // Announces the step from unavailable to available: looks that give no, yes, yes, no, yes
    // announce twice. Asking isAvailable() here also keeps onUpdateAvailable timely when nobody
    // else asks.
    const bool before = std::exchange(_announced, m()->isAvailable());
    if (_announced && !before) m()->onAdAvailable();
  }

  bool _announced = false;
};

class AdPlacement::StateIdle : public StateOf<AdPlacement> {
  void enter() override {
    // Asked before listening, because onVideoLoaded does not fire for one that is already there.
    if (m()->_driver->isAvailable()) {
      toState<StateVideoReady>();
      return;
    }
    m()->_driver->onVideoLoaded.listen(this, [this] { toState<StateVideoReady>(); });
  }
};

// From the tap until the server has answered.
class AdPlacement::StatePlaying : public StateOf<AdPlacement> {
 public:
  void begin(AdPlayer::Callback callback, ServerRequest::Callback afterReward, Map watchData) {
    // Everything is stored before the driver is asked, as it may answer within the call.
    _callback = std::move(callback);
    _afterReward = std::move(afterReward);
    _watchData = std::move(watchData);
    m()->_driver->play(later(this, [this](Result result) { afterPlay(result); }));
  }

 private:
  using Result = AdPlayer::ViewResult;

  bool isRewarded() const { return (*m()->_type)["ad_type"] == "Rewarded"; }

  void afterPlay(Result result) {
    // A view that was skipped or failed is not reported to the server.
    if (result == Result::Watched) return onWatched();
    toState<StateIdle>();
    if (_callback) _callback(result);
  }

  void onWatched() {
    // Counted before the server answers, so a view that is refused later still holds back
    // interstitials.
    if (isRewarded()) AdPlayer::RewardedAdWatched();
    m()->log("3");
    std::string token = SettingHelpers::settingString("attribution_video_token");
    if (!token.empty()) PlatformHelpers::AttributionEvent(token);
    ServerBase::VideoAdWatched(
        m()->_type->id(),
        later(this, [this](const Held<ServerRequest>& reply) { afterReply(reply); }), _watchData);
  }

  void afterReply(const Held<ServerRequest>& reply) {
    const bool accepted = reply->code() == 1;
    m()->log("4", {{"ret_code", reply->code()}});
    // Set before the return to idle, which may look at the rules at once; the cooldown must
    // already count by then.
    if (accepted) m()->_acceptedAt = ServerTime::Now();
    if (isRewarded())
      toldOfRefusal(reply, false,
                    localized("This video brings no more reward for now. Please try again later."));
    toState<StateIdle>();
    // A view that was watched to its end but refused by the server is reported as Failed. The
    // caller hears first, then afterReward, and last those who listen for any accepted view.
    if (_callback) _callback(accepted ? Result::Watched : Result::Failed);
    if (_afterReward) _afterReward(reply);
    if (accepted) AdPlayer::AfterRewardComplete();
  }

  AdPlayer::Callback _callback;
  ServerRequest::Callback _afterReward;
  Map _watchData;
};

AdPlacement::AdPlacement(Held<TypeRow> type, AdDriver& driver)
    : _type(std::move(type)), _driver(driver) {
  toState<StateIdle>();
}

Held<OstrandRow> AdPlacement::row() const {
  return Game::Me->getRowSet("ad_placements").get(_type->id());
}
int64_t AdPlacement::lastPlay() const {
  // The later of both counts: with 900 in the row and a view accepted at 1000, a cooldown of 60
  // ends at 1060. No row and no accepted view gives 0.
  return std::max(_acceptedAt, row() ? row()->getLong("last_used") : 0);
}
int AdPlacement::usedToday() const { return row() ? AdPlayer::ViewsToday(*row()) : 0; }

bool AdPlacement::rulesAllow() const {
  const int cooldown = _type->getInt("cooldown");   // seconds
  const int maxDaily = _type->getInt("max_daily");  // -1: no limit of its own
  // A cooldown below 1 means none.
  const bool rested = cooldown < 1 || ServerTime::Now() >= lastPlay() + cooldown;
  const bool viewsLeft =
      (maxDaily == -1 || usedToday() < maxDaily) && !AdPlayer::reachedDailyLimit();
  return _type->getInt("active") != 0 && rested && viewsLeft &&
         Clock::App().real > _type->getInt("ad_delay") && AdPlayer::AdsReq()->canAfford() &&
         _type->getOML("req_ml")->canAfford();
}

bool AdPlacement::isAvailable() {
  // Game::Me is tested before the rules, which read the player's rows.
  const bool available =
      state<StateVideoReady>() && Game::Me && rulesAllow() && _driver->isAvailable();
  // The new answer is stored before the event, so a listener that asks again does not set off
  // another one.
  if (std::exchange(_available, available) != available) onUpdateAvailable();
  return available;
}

void AdPlacement::play(AdPlayer::Callback callback, ServerRequest::Callback afterReward,
                       Map watchData) {
  // Logged for each request, even one that is turned down. Step 2 is logged by the driver, 3 after
  // watching and 4 with the reply.
  log("1");
  if (isAvailable())
    toState<StatePlaying>()->begin(std::move(callback), std::move(afterReward),
                                   std::move(watchData));
  else if (callback)
    callback(AdPlayer::ViewResult::Failed);
}

void AdPlacement::log(const std::string& step, Map data) const {
  data.set("placement_id", _type->id());
  data.set("placement_name", (*_type)["name"]);
  data.set("ad_type", (*_type)["ad_type"]);
  BigDataHelpers::BigDataLog(BigData::Log_type::QA, "ad_video", step, std::move(data));
}
