#include "server/platform/NotificationWrapper.h"

#include "base/Clock.h"
#include "core/root/Game.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/system/Device.h"
#include "server/sign_in/PublishingEngineKeyTracker.h"
#include "server/start/Config.h"
#include "services/Services.h"

// Seconds in which an opened notification is the one that started the app.
constexpr double launchWindow = 3;
// Seconds until ids that came before the sign-in are told to the server.
constexpr float patienceForLogin = 10;

static Push& push() { return Services::Get<Push>(); }

void NotificationWrapper::Initialize(std::function<void()> callback) {
  using Distribution = PublishingEngine::DistributionPlatform;
  const bool offered = Services::Has<Push>() &&
                       (Device::Platform == Device::Kind::Android ||
                        Config::DistributionPlatform() == Distribution::AppleAppStore);
  if (!_Initialized && offered) {
    _PushInitTime = Clock::App().real;
    push().start(
        Config::PushAppId, Config::GcmAppNumber, NotificationOpened,
        [](const Push::Notification& notification) { OnNotificationReceived(notification); });
    push().logOff();
    push().ids(GotPushIds);
  }
  _Initialized = true;
  callback();
}

void NotificationWrapper::GotPushIds(const std::string& playerId, const std::string& pushToken) {
  PlayerId = playerId;
  PushToken = pushToken;
  auto tellServer = [] {
    bool signedIn = !OstrandAuthorityServer::Singleton().auth.empty();
    if (signedIn) PublishingEngineKeyTracker();
    return signedIn;
  };
  if (!tellServer()) Game::DelayedCallback([tellServer] { tellServer(); }, patienceForLogin);
  OnRegisteredForNotifications(playerId, pushToken);
}

void NotificationWrapper::NotificationOpened(const Push::Notification& notification) {
  bool launched = !LaunchNotification && Clock::App().real - _PushInitTime <= launchWindow;
  if (!launched) return OnNotificationOpened(notification);
  LaunchNotification = notification;
  LaunchNotifType = notification.data["notifType"].toInt().value_or(0);
}

Push::Permission NotificationWrapper::GetPermissionState() { return push().state(); }
void NotificationWrapper::PromptForPermission(std::function<void(bool)> response) {
  push().ask(std::move(response));
}
void NotificationWrapper::ProvideConsent(bool consent) { push().consent(consent); }
