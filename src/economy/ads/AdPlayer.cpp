/*
 * Sets up advertisements for the platform and answers the questions that concern all placements
 * together. Initialize() enters StateLoading, which gives up, waits for the service to start, or
 * goes straight on to makePlacements(). That builds one driver for each kind and one placement for
 * each row, then raises the ready flag and fires OnLoaded. The daily count, the common requirement
 * and the spacing of interstitials are static, so placements can ask without holding the player.
 */
#include "economy/ads/AdPlayer.h"

#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "economy/ads/AdDriver.h"
#include "economy/ads/AdPlacement.h"
#include "server/reports/ErrorReporting.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "services/Ads.h"
#include "services/Services.h"

class AdPlayer::StateLoaded : public State {};
class AdPlayer::StateNotSupported : public State {};

class AdPlayer::StateLoading : public StateOf<AdPlayer> {
  void enter() override {
    // A phone without the service matches no branch: it stays in this state, and actions given to
    // WhenReady() do not run.
    if (InBrowser() && !SettingHelpers::settingBool("webgl_ads")) {
      toState<StateNotSupported>();
    } else if (UsesService()) {
      Ads& ads = Services::Get<Ads>();
      // Listens before the start, so that an immediate answer is not missed.
      ads.started.listen(this, [this] { m()->makePlacements(); });
      ads.start(SettingHelpers::settingString("adSDK_key"));
    } else if (!Config::IsPhone()) {
      m()->makePlacements();
    }
  }
};

void AdPlayer::Initialize() {
  // Stored before the state is entered, because placements may be made within that call, and
  // listeners of OnLoaded reach them through _Singleton.
  _Singleton = std::make_shared<AdPlayer>();
  _Singleton->toState<StateLoading>();
}

// All placements of a kind share one advertisement.
void AdPlayer::makePlacements() {
  // The drivers come first, as each placement takes a reference to one.
  for (AdType type : {AdType::Interstitial, AdType::Rewarded})
    _drivers[type] = std::make_shared<AdDriver>(type);
  if (Held<TypeTable> table = TypeSelect::Select("ad_placements")) {
    for (const Held<TypeRow>& row : table->sort("id")) {
      // Any other text than "Interstitial" counts as rewarded.
      AdType type = (*row)["ad_type"] == "Interstitial" ? AdType::Interstitial : AdType::Rewarded;
      _placements[row->id()] = std::make_shared<AdPlacement>(row, *_drivers[type]);
    }
  }
  // Raised after the maps are filled and before the event, so that listeners can fetch placements
  // and those who come later are served at once.
  _Ready = true;
  OnLoaded();
  toState<StateLoaded>();
}

bool AdPlayer::InBrowser() {
  return Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::WebGL;
}
bool AdPlayer::UsesService() {
  return !InBrowser() && SettingHelpers::settingBool("adSDK_enabled");
}
bool AdPlayer::IsReady() { return _Ready; }

void AdPlayer::WhenReady(Object* owner, Action action) {
  if (IsReady())
    action();
  else
    OnLoaded->listen(owner, std::move(action));
}

Ref<AdPlacement> AdPlayer::GetPlacement(int typeId) {
  if (_Singleton && _Singleton->_placements.contains(typeId))
    return _Singleton->_placements[typeId].get();
  ErrorReporting::ErrorOccured("Calling AdPlayer GetPlacement on a null placement",
                               Log::Level::Error, typeId, "");
  return {};
}

void AdPlayer::SetTargetedAdsConsent(bool consentGiven) {
  Services::Get<Ads>().consent(consentGiven);
}

Held<OstrandML> AdPlayer::AdsReq() {
  Held<OstrandML> requirement = SettingHelpers::settingOML("ads_req_ml");
  // An empty requirement stands in for a missing setting, so callers can use the result without a
  // check.
  return requirement ? requirement : OstrandML::Make("[]");
}

// Days are UTC days, and the count stands until the first view of a new one.
int AdPlayer::ViewsToday(const OstrandRow& placement) {
  constexpr int64_t day = 86400;
  // The integer division cuts to midnight: at 200000 it gives 2 * 86400 = 172800, so a last view
  // at 172799 belongs to the day before and counts 0.
  return placement.getLong("last_used") >= ServerTime::Now() / day * day
             ? placement.getInt("used_today")
             : 0;
}

bool AdPlayer::reachedDailyLimit() {
  int views = 0;
  // Adds up both kinds. With a maximum of 20, the 20th view of the day is the last.
  for (const OstrandRow& row : Game::Me->getRowSet("ad_placements")) views += ViewsToday(row);
  return views >= SettingHelpers::settingInt("ad_watch_daily_max");
}

void AdPlayer::RewardedAdWatched() {
  ++*_WatchedRewardedVideos;
  _LastRewardedPlay = ServerTime::Now();
}

// Who has just watched one for a reward is spared the next.
bool AdPlayer::CanWatchInterstitial(int id) {
  // Until a rewarded view is counted, the row is not even looked up. After one at 1000 with an
  // ad_delay of 180, interstitials may come from 1180 on.
  return WatchedRewardedVideos() == 0 ||
         ServerTime::Now() >=
             LastRewardedPlay() + TypeSelect::Select("ad_placements", id)->getInt("ad_delay");
}
