/*
 * Starts the game in layers of operations. Run prepares one object and getStarted lets it begin;
 * doNext starts all operations of a layer, and when the last of them has ended it goes on to the
 * next layer. So an operation can rely on what earlier layers left behind, such as the types and
 * Game::Me, but not on answers that its neighbours still wait for. The last layer runs in the
 * background: `_ready` is called once it has been started, and OnComplete when every layer has
 * ended. Each operation must call its Done, or its layer stays open.
 */
#include "main_screen/welcome/BootStrap.h"

#include <map>
#include <sstream>

#include "base/Clock.h"
#include "base/Files.h"
#include "core/assets/AssetBundleLoader.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalConnectionError.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/ModalOldVersion.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeDataLoader.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "economy/ads/AdPlayer.h"
#include "economy/purchases/PublishingIAP.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/welcome/SharedLoading.h"
#include "match/flow/MatchState.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/platform/PlatformHelpers.h"
#include "server/platform/PublishingLeaderboards.h"
#include "server/reports/BigData.h"
#include "server/reports/ErrorReporting.h"
#include "server/sign_in/PublishingEngineKeyTracker.h"
#include "server/sign_in/PublishingSession.h"
#include "server/start/RunParameters.h"
#include "services/Ads.h"
#include "services/Attribution.h"
#include "services/Services.h"
#include "social/friends/ModalUserBanned.h"
#include "social/referrals/ReferralAttribution.h"

using Step = BootStrap::Operation;
using Done = std::function<void()>;

// --- The order ---

static const std::deque<std::vector<Step>> layers{
    {Step::Notifications, Step::GetTypes},
    {Step::ServerAuthorityAuth, Step::DeviceAuthorityAuth},
    {Step::RunParameters},
    {Step::TypeSettings, Step::AssetBundles, Step::LogSession, Step::GetMe},
    {Step::NotifConsent, Step::CloudLoad, Step::Localization, Step::VideoAds, Step::EventSync,
     Step::AttributionInit},
    {Step::SubmitLeaderBoards, Step::IAPInitialize, Step::KeyTracker, Step::ErrorReporting,
     Step::ReferralCheck, Step::LogAdvertisingId, Step::ClearCache}};

// The player of a running match waits for nothing here, and a notice above the table tells him of
// the line.
static void retryOrAsk(const std::function<void()>& retry) {
  constexpr float betweenAttempts = 5;
  // Where the internet is not required the attempt is given up: `retry` is not called.
  if (Config::InternetRequirement != BootStrap::InternetRequirement::Required) return;
  const auto match = Context::Get<MatchState>();
  if (match && match->started() && !match->over())
    Timer::After(nullptr, betweenAttempts, retry);
  else
    ModalConnectionError::Make(retry);
}

void BootStrap::Run(std::function<void()> ready) {
  auto start = std::make_shared<BootStrap>();
  // The callbacks of the operations capture `this`, so the object has to live on after Run, where
  // `start` is a mere local.
  Singleton = start;
  start->_ready = std::move(ready);
  App::KeepAwake = true;
  ServerRequest::OnOldVersion->listen(nullptr, [] { ModalOldVersion::Make(); });
  ServerRequest::OnUserBanned->listen(nullptr, [](const std::string& reason, int64_t until) {
    ModalUserBanned::Make(reason, until);
  });
  ServerRequest::OnSocketError->listen(nullptr, retryOrAsk);
  start->_layers = layers;
  start->_unfinished = int(layers.size());
  start->_loading = SharedLoading::Make();
  OnBegin();
  start->getStarted();
}

// Asks again as long as the device is offline, each time through the dialog's retry; otherwise
// goes straight to the first layer.
void BootStrap::getStarted() {
  if (Config::InternetRequirement == InternetRequirement::Required && !Device::Online)
    ModalConnectionError::Make([this] { getStarted(); });
  else
    doNext();
}

void BootStrap::doNext() {
  if (_layers.empty()) {
    if (_loading) _loading->dispose();
    return _ready();
  }
  // Runs before each layer starts, so also before the first; the end of the last one is told by
  // OnComplete instead.
  OnLayerComplete();
  const Layer layer = std::move(_layers.front());
  _layers.pop_front();
  const bool goesOn = _layers.empty();  // in the background
  // One more than there are operations: some end at once, and the layer must not end before all
  // have been started.
  auto running = std::make_shared<size_t>(layer.size() + 1);
  auto ended = [this, running, goesOn] {
    // For the first layer the count begins at 3: two operations and doNext itself. Whoever brings
    // it to 0 ends the layer.
    if (--*running) return;
    if (!goesOn) doNext();
    // Counts layers, not operations. As doNext is called first, a later layer can end before an
    // earlier one gets here, so whichever counts down last completes the start, not necessarily
    // the last layer.
    if (--_unfinished) return;
    Complete = true;
    OnComplete();
  };
  for (Operation operation : layer) doOperation(operation, ended);
  // All operations of the last layer have been started by now, so `_ready` finds that work under
  // way and does not wait for it.
  if (goesOn) doNext();
  ended();
}

// --- The operations ---

static void log(const std::string& step, Map data = {}) {
  BigDataHelpers::BigDataLog(BigData::Log_type::QA, "bootstrap", step, std::move(data));
}

// Notes the beginning, and the end when what it gives back runs.
static Done logged(const std::string& name, const Done& done) {
  // A step with _1 in the log but no _2 has begun and not ended.
  log(name + "_1");
  return [name, done] {
    log(name + "_2");
    done();
  };
}

// Nobody can be signed in before the server has said what a player is. Only a first start can lack
// that.
static void awaitDefinitions(Done done) {
  if (OstrandAuthorityServer::Singleton().rowSetDefs().has(User::ObjectType)) return done();
  // Each retry loads the types once more and checks again, so `done` runs only with the player's
  // definition present.
  ModalConnectionError::Make([done] {
    ServerBase::TypesGetCachable({}, [done](const auto&) { awaitDefinitions(done); });
  });
}

static void getTypes(Done done) {
  TypeDataLoader([done] { awaitDefinitions(done); });
}

// Written by serverAuth and sent by LogSession, which stands two layers later.
static Global<float> signInLatency{0.0f};

static void tellWhyNobodyIsIn(const PublishingSession& session, Action retry) {
  if (!session.isOneTooMany()) {
    ModalConnectionError::Make(retry);
    return;
  }
  auto message = ModalMessage::Sorry(
      localized("Too many new players have come from your network. Try again in a minute."));
  // The loading view has not been disposed yet at this point, so the message goes to the top
  // layer.
  TransformExtensions::SetCanvasLayer(message->node(), CanvasManager::Layer::TopMost);
  message->onClose.listen(nullptr, retry);
}

// The game needs a player: without a session it goes no further than to the question whether to try
// again.
static void serverAuth(Done done) {
  // Taken anew for each attempt, so that the time a player spends in front of the dialog does not
  // count.
  const double began = Clock::App().real;
  PublishingEngine(
      [began, done](const PublishingSession& session) {
        signInLatency = float(Clock::App().real - began);
        if (session.userId().empty()) {
          tellWhyNobodyIsIn(session, [done] { serverAuth(done); });
          return;
        }
        // Set before `done`, as the next layers take the player from here.
        Game::Me = OstrandAuthorityServer::Singleton().get<User>(session.userId());
        done();
      },
      OstrandAuthorityServer::Singleton());
}

static void typeSettings(Done done) {
  log("typeSettings_1");
  // TypeSettings comes first in its layer and ends at once, so the switch is set before LogSession
  // and GetMe send their requests.
  Config::BatchServerRequests = SettingHelpers::settingBool("batch_server_requests");
  done();
}

static void getMe(Done done) {
  // An empty auth skips the request, and getme_3 stands in the log in place of _1 and _2.
  if (OstrandAuthorityServer::Singleton().auth.empty()) {
    log("getme_3");
    return done();
  }
  PublishingEngine::AwaitMe(logged("getme", done));
}

static void notifConsent(Done done) {
  if (Game::Me) {
    auto personal = Game::Me->personal();
    NotificationWrapper::ProvideConsent(personal->getInt("tos_accepted") > 0 &&
                                        !personal->getBool("optout_notif"));
  }
  done();
}

// A server that has a later save than the device needs the player to choose, in a dialog that a
// build may bring along.
static void cloudLoad(Done done) {
  if (!OstrandWrite::CloudSaveEnabled() || !Game::Me || !Game::DeviceMe) {
    log("cloudLoad_5");
    return done();
  }
  log("cloudLoad_1");
  // GetMe has its turn in the layer before, so that the server's number is up to date here. With
  // 12 on the device, 12 or 9 on the server goes on, and 13 asks the player.
  if (Game::DeviceMe->getInt("cloud_save_sequence") >=
      Game::Me->personal()->getInt("cloud_save_sequence")) {
    log("cloudLoad_4");
    return done();
  }
  const ClassInfo* dialog = Registry::find("ModalCloudConflict");
  const Operation* make = dialog ? dialog->globalOperation("Make") : nullptr;
  Value made = make ? make->call(nullptr, {}).value_or(Value()) : Value();
  auto* modal = static_cast<MonoModal*>(findTarget(made, MonoModal::Info()));
  if (!modal) {
    Log::Error(
        "There is a conflict with cloud save, import the Cloud Save client package to add the "
        "modal required to resolve this conflict");
    // Without the dialog the start goes on with the conflict unsettled; a step that waited here
    // would keep its layer open.
    return done();
  }
  log("cloudLoad_2");
  modal->onClose.listen(nullptr, [done] {
    log("cloudLoad_3");
    done();
  });
}

static void eventSync(Done done) {
  auto events = TypeSelect::Select("events");
  if (Game::Me && events && events->count() && Device::Online)
    return EventSync::BootStrap(logged("eventSync", done));
  log("eventSync_1");
  log("eventSync_3");
  done();
}

static Global<bool> attributionLogged{false};

static void logAttributionId() {
  log("attributionInit_4", {{"adidLogged", attributionLogged.get()}});
  std::string id = Services::Get<Attribution>().id();
  // Called from two places, the tracking callback and a timer of 5 seconds. The flag lets the
  // first that finds an id send it, and an empty id leaves it to the other.
  if (attributionLogged || id.empty()) return;
  ServerBase::InstallAttributionMap{id};
  attributionLogged = true;
}

static void attributionInit(Done done) {
  log("attributionInit_1");
  if (*Config::AttributionToken &&
      Config::HardwarePlatform() != PublishingEngine::HardwarePlatform::WebGL) {
    auto tracked = [] {
      log("attributionInit_3");
      logAttributionId();
    };
    auto failed = [](const std::string& id, const std::string& message,
                     const std::string& response) {
      Log::Error("Attribution session failed: " + id + ", " + message + ", " + response);
    };
    Services::Get<Attribution>().start(Config::AttributionToken, "production",
                                       {Log::Debug, tracked, failed});
    Game::DelayedCallback(logAttributionId, 5);
  }
  log("attributionInit_2", {{"adidLogged", attributionLogged.get()}});
  done();
}

static void logAdvertisingId(Done done) {
  log("adId_1");
  PlatformHelpers::Log("Requesting Ad Id");
  // The answer is not awaited: `done` below runs whether or not an id ever comes.
  Services::Get<Ads>().advertisingId([](const std::string& id, bool, const std::string&) {
    log("adId_2");
    ServerBase::LogAdvertisingId{id};
    PlatformHelpers::Log("Got Advertising Id:" + id);
  });
  done();
}

// Each part of the version counts for itself.
static bool isCacheOld(OstrandRow& personal) {
  // Against a build 2.3.7, a stored "2.3.6" is old, and so is "3.0.9", as 0 is below 3. A missing
  // or unreadable part counts as 0.
  std::istringstream version(personal.getString("version"));
  for (int built : {Config::Version, Config::SubVersion, Config::Build}) {
    std::string part;
    std::getline(version, part, '.');
    if (Value(part).toInt().value_or(0) < built) return true;
  }
  // The setting can call for a clearing without a new version: with 600 in it, a last clearing at
  // 500 is old.
  return personal.getDouble("last_cleared_cache") < SettingHelpers::settingInt("cache_clear_time");
}

static void clearCache(Done done) {
  PlatformHelpers::Log("Checking if we need to clear the user cache");
  if (Game::Me && isCacheOld(*Game::Me->personal())) {
    PlatformHelpers::Log("We do need to clear the user cache");
    // The folder is emptied after the server has answered, and the start does not wait for either.
    ServerBase::ClearCache(Config::FullVersion(), [](const auto&) {
      Files::Remove(Files::Data() / "imageCache");
      Files::MakeFolder(Files::Data() / "imageCache");
      PlatformHelpers::Log("We have cleared the user cache.");
    });
  }
  done();
}

// What is not in here has nothing to do and ends at once.
static const std::map<Step, void (*)(Done done)> operations{
    {Step::Notifications, NotificationWrapper::Initialize},
    {Step::GetTypes, getTypes},
    {Step::ServerAuthorityAuth, serverAuth},
    {Step::RunParameters, [](Done done) { RunParameters::Initialize(logged("runParams", done)); }},
    {Step::TypeSettings, typeSettings},
    {Step::AssetBundles,
     [](Done done) { AssetBundleLoader::LoadForBootstrap(logged("assetBundles", done)); }},
    {Step::LogSession,
     [](Done done) {
       ServerBase::LogSession(signInLatency,
                              [done = logged("logSession", done)](const auto&) { done(); });
     }},
    {Step::GetMe, getMe},
    {Step::NotifConsent, notifConsent},
    {Step::Localization, [](Done done) { LocalizationLoader(logged("localization", done)); }},
    {Step::EventSync, eventSync},
    {Step::VideoAds,
     [](Done done) {
       log("videoads_1");
       AdPlayer::Initialize();
       done();
     }},
    {Step::IAPInitialize,
     [](Done done) {
       log("iap");
       PublishingIAP::Initialize();
       done();
     }},
    {Step::AttributionInit, attributionInit},
    {Step::CloudLoad, cloudLoad},
    {Step::SubmitLeaderBoards,
     [](Done done) {
       log("leaderboards");
       PublishingLeaderboards::Submit();
       done();
     }},
    {Step::KeyTracker, [](Done done) { PublishingEngineKeyTracker(logged("keyTracker", done)); }},
    {Step::ErrorReporting,
     [](Done done) {
       log("errorReporting_1");
       ErrorReporting::Initialize();
       done();
     }},
    {Step::ReferralCheck, [](Done done) { ReferralCheck::Run(logged("referral", done)); }},
    {Step::LogAdvertisingId, logAdvertisingId},
    {Step::ClearCache, clearCache},
    {Step::Halt, [](Done) { Log::Warning("WARNING --- EXECUTION IS HALTING"); }},
};

void BootStrap::doOperation(Operation operation, const Done& ended) {
  // Entered before the operation starts, since one that ends at once looks itself up here;
  // unlisted, it would not reach `ended`.
  _activeOperations.push_back(operation);
  OnOperationsChanged(_activeOperations);
  auto done = [this, operation, ended] {
    auto active = std::find(_activeOperations.begin(), _activeOperations.end(), operation);
    // A second call of the same `done` finds no entry and stops, so that an operation counts once
    // in its layer.
    if (active == _activeOperations.end()) return;
    _activeOperations.erase(active);
    OnOperationsChanged(_activeOperations);
    ended();
  };
  // DeviceAuthorityAuth has no entry and ends here. Halt has one that drops its Done, so a layer
  // that holds it stays open for good.
  auto known = operations.find(operation);
  if (known == operations.end()) return done();
  known->second(done);
}
