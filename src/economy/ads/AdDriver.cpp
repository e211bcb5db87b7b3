/*
 * Keeps an advertisement of one kind ready and plays it, as a machine of three states.
 * detectState() compares the current state with what the service has loaded; entering
 * StateNotAvailable starts a load, whose success leads back to detectState(). play() enters
 * StatePlaying, which boils the service's events down to one result and lets the driver settle
 * before the caller hears it. The unit and the retry delay live in the driver, because they
 * outlast the states.
 */
#include "economy/ads/AdDriver.h"

#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "data/texts/Localization.h"
#include "engine/scene/Timer.h"
#include "presentation/sound/MusicPlayer.h"
#include "server/reports/BigData.h"
#include "server/reports/ErrorReporting.h"
#include "server/start/Config.h"
#include "services/Ads.h"
#include "services/Services.h"

class AdDriver::StateAvailable : public StateOf<AdDriver> {};

// Loads one, and tries again after a pause that doubles each time.
class AdDriver::StateNotAvailable : public StateOf<AdDriver> {
  void enter() override {
    // Without a unit there is nothing to load, so neither listeners nor retries are set up.
    if (m()->_unit.empty()) return;
    Ads& ads = Services::Get<Ads>();
    // Both listeners stand before tryLoad(), so that a quick answer is not missed.
    ads.loaded.listen(this, [this](const std::string&) { m()->detectState(); });
    ads.loadFailed.listen(this, [this](const std::string&, int) { retry(); });
    m()->tryLoad();
  }

  void retry() {
    int& delay = m()->_retryDelay;
    // Doubled before it is used: from 5 the pauses are 10, 20, 40 and so on, and with a cap of 600
    // they go from 320 to 600 and stay there.
    delay = std::min(2 * delay, SettingHelpers::settingInt("ad_retry_load_cap", 600));
    // Two failures in a row leave one load waiting, not two.
    _retry.cancel();
    _retry = Timer::After(this, float(delay), [this] { m()->tryLoad(); });
  }

  Timer _retry;
};

// The service reports in many voices; the first of them that decides ends it.
class AdDriver::StatePlaying : public StateOf<AdDriver> {
 public:
  void begin(AdPlayer::Callback callback) {
    _callback = std::move(callback);
    if (AdPlayer::UsesService()) return playMediation();
    // A message stands in for the advertisement, and closing it counts as watching.
    auto pretended = ModalMessage::Make(localized("Rewarded Video Played Successfully"));
    pretended->onModalClose.listen(this, [this] { end(Result::Watched); });
  }

 private:
  using Result = AdPlayer::ViewResult;

  void playMediation() {
    Ads& ads = Services::Get<Ads>();
    // The next one is requested as soon as this one is on screen.
    ads.displayed.listen(this, [this](const std::string&) { m()->tryLoad(); });
    ads.rewarded.listen(this, [this](const std::string&) { end(Result::Watched); });
    // Means skipped only if no reward was reported before; by then this state would have been
    // left.
    ads.hidden.listen(this, [this](const std::string&) { end(Result::Skipped); });
    ads.displayFailed.listen(this, [this](const std::string& unit, int code) {
      ErrorReporting::ErrorOccured("AdSDK Callback: Ad Error", Log::Level::Error, code, "",
                                   {{"adUnitId", unit}});
      end(Result::Failed);
    });
    BigDataHelpers::BigDataLog(
        BigData::Log_type::QA, "ad_video", "2",
        {{"placement_id", ""}, {"placement_name", ""}, {"ad_type", "Rewarded"}});
    MusicPlayer::Hush(true);
    ads.show(m()->_unit, "default");
  }

  // The driver settles first, so that who hears the result can ask for the next advertisement.
  void end(Result result) {
    MusicPlayer::Hush(false);
    m()->detectState();
    _callback(result);
  }

  AdPlayer::Callback _callback;
};

AdDriver::AdDriver(AdPlayer::AdType adType) : _adType(adType) {
  const bool rewarded = adType == AdPlayer::AdType::Rewarded;
  if (!AdPlayer::UsesService())
    _unit = "";
  else if (Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::iOS)
    _unit = SettingHelpers::settingString(rewarded ? "adSDK_reward_IOS" : "adSDK_interstitial_IOS");
  else
    _unit = SettingHelpers::settingString(rewarded ? "adSDK_reward_Android"
                                                   : "adSDK_interstitial_Android");
  // Starts the first load, so a new driver needs no further call.
  detectState();
}

// Without a service a desktop always has one.
bool AdDriver::loaded() const {
  if (!AdPlayer::UsesService()) return !AdPlayer::InBrowser();
  auto kind = _adType == AdPlayer::AdType::Rewarded ? Ads::Kind::Rewarded : Ads::Kind::Interstitial;
  return !_unit.empty() && Services::Get<Ads>().ready(kind, _unit);
}

// Staying in a state keeps its retries, so that asking often does not load often.
void AdDriver::detectState() {
  // Coming from StatePlaying, either branch finds another state current, so this call ends the
  // view in both cases.
  if (!loaded()) {
    if (!state<StateNotAvailable>()) toState<StateNotAvailable>();
  } else if (!state<StateAvailable>()) {
    // A success starts the pauses over for the next run of failures.
    _retryDelay = SettingHelpers::settingInt("ad_initial_retry_delay", 5);
    toState<StateAvailable>();
    // Comes after the change of state, so that listeners who ask isAvailable() are told yes.
    onVideoLoaded();
  }
}

bool AdDriver::isAvailable() {
  // Has to be asked first, since detectState() would end the view that is running.
  if (state<StatePlaying>()) return false;
  detectState();
  return state<StateAvailable>();
}

void AdDriver::play(AdPlayer::Callback callback) {
  // A refusal is answered at once, within this call, so callers must be ready for the result
  // before they ask.
  if (!isAvailable()) return callback(AdPlayer::ViewResult::Failed);
  toState<StatePlaying>()->begin(std::move(callback));
}

void AdDriver::tryLoad() {
  if (_adType == AdPlayer::AdType::Rewarded) loadRewardedVideo();
}

void AdDriver::loadRewardedVideo() {
  if (!_unit.empty()) Services::Get<Ads>().load(_unit);
}
