#include "server/sign_in/PublishingEngine.h"

#include <algorithm>
#include <map>

#include "core/dialogs/ModalConnectionError.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/names/Convert.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/reports/BigData.h"
#include "server/sign_in/Authentications.h"
#include "server/sign_in/PublishingEngineKeyTracker.h"
#include "server/sign_in/PublishingReceiver.h"
#include "server/sign_in/PublishingSession.h"
#include "server/start/Config.h"
#include "services/PhoneAccount.h"
#include "services/PlatformGames.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"

using Engine = PublishingEngine;
using Distribution = PublishingEngine::DistributionPlatform;
using Hardware = PublishingEngine::HardwarePlatform;
using Authentication = PublishingEngine::AuthenticationPlatform;

static const Enumeration<Distribution> distributions{
    {"GooglePlay", Distribution::GooglePlay},
    {"AppleAppStore", Distribution::AppleAppStore},
    {"Kongregate", Distribution::Kongregate},
    {"FacebookCanvas", Distribution::FacebookCanvas},
    {"Dev", Distribution::Dev}};
static const Enumeration<Hardware> hardware{{"iOS", Hardware::iOS},
                                            {"Android", Hardware::Android},
                                            {"WebGL", Hardware::WebGL},
                                            {"Editor", Hardware::Editor}};
static const Enumeration<Authentication> authentications{
    {"Facebook", Authentication::Facebook},
    {"GameCenter", Authentication::GameCenter},
    {"GooglePlayGameServices", Authentication::GooglePlayGameServices},
    {"Kongregate", Authentication::Kongregate},
    {"Apple", Authentication::Apple},
    {"DeviceID", Authentication::DeviceID}};

Distribution PublishingEngine::DetectDistributionPlatform() {
  if (Device::Platform == Device::Kind::Android) return Distribution::GooglePlay;
  if (Device::Platform == Device::Kind::IPhone) return Distribution::AppleAppStore;
  if (Device::Platform != Device::Kind::Browser) return Distribution::Dev;
  std::string page = Services::Get<WebPage>().address();
  if (page.find("localhost:") != page.npos) return Distribution::Dev;
  size_t query = page.find('?');
  bool onPortal = query != page.npos && page.find("kongregate", query) < page.find('?', query + 1);
  return onPortal ? Distribution::Kongregate : Distribution::FacebookCanvas;
}

Hardware PublishingEngine::DistributionHardwareMap(Distribution distribution) {
  switch (distribution) {
    case Distribution::GooglePlay:
      return Hardware::Android;
    case Distribution::AppleAppStore:
      return Hardware::iOS;
    case Distribution::Dev:
      return Hardware::Editor;
    default:
      return Hardware::WebGL;
  }
}

std::string PublishingEngine::Name(Distribution distribution) {
  return distributions.name(distribution);
}
std::string PublishingEngine::Name(Hardware platform) { return hardware.name(platform); }
std::string PublishingEngine::Name(Authentication platform) {
  return authentications.name(platform);
}

// --- Signing in ---

// Whether this device knows it.
static bool canAsk(Authentication platform) {
  switch (platform) {
    case Authentication::Facebook:
      return Services::Has<SocialNetwork>();
    case Authentication::Apple:
      return Services::Has<PhoneAccount>();
    case Authentication::GameCenter:
    case Authentication::GooglePlayGameServices:
      return Services::Has<PlatformGames>();
    case Authentication::Kongregate:
      return Services::Has<WebPage>();
    default:
      return true;
  }
}

static Engine::Platforms priorities() {
  static const std::map<Distribution, Engine::Platforms> all{
      {Distribution::GooglePlay,
       {Authentication::Facebook, Authentication::GooglePlayGameServices,
        Authentication::DeviceID}},
      {Distribution::AppleAppStore,
       {Authentication::Facebook, Authentication::Apple, Authentication::GameCenter,
        Authentication::DeviceID}},
      {Distribution::Kongregate, {Authentication::Kongregate}},
      {Distribution::FacebookCanvas, {Authentication::Facebook}},
      {Distribution::Dev, {Authentication::Apple, Authentication::DeviceID}}};
  Engine::Platforms platforms = all.at(Config::DistributionPlatform());
  std::erase_if(platforms, [](Authentication platform) { return !canAsk(platform); });
  // A portal that tells the game nothing of its players.
  if (platforms.empty()) platforms = {Authentication::DeviceID};
  return platforms;
}

static Engine::Platforms promptedByDefault() {
  return Config::DistributionPlatform() == Distribution::FacebookCanvas &&
                 canAsk(Authentication::Facebook)
             ? Engine::Platforms{Authentication::Facebook}
             : Engine::Platforms{};
}

// One sign-in on its way; its callbacks keep it alive.
struct PublishingEngine::Run : std::enable_shared_from_this<Run> {
  using Asked = std::vector<std::shared_ptr<Authenication>>;

  enum class Aim { SignIn, Renewal };
  Run(SessionCallback callback, OstrandAuthority& authority, Aim aim = Aim::SignIn)
      : callback(std::move(callback)), authority(authority), aim(aim) {}

  void prompt(size_t next) {  // one after the other, since each may cover the screen
    if (next == prompted) return gather();
    all[next]->authenticate([run = shared_from_this(), next] { run->prompt(next + 1); });
  }
  void gather() {
    if (prompted == all.size()) return exchange();
    auto open = std::make_shared<size_t>(all.size() - prompted);
    for (size_t i = prompted; i < all.size(); ++i)
      all[i]->authenticate([run = shared_from_this(), open] {
        if (--*open == 0) run->exchange();
      });
  }
  void exchange() {
    Map credentials;
    for (const auto& platform : all)
      credentials.set(platform->platformName(), platform->asDictionary());
    auto answered = [run = shared_from_this()](const Map& reply) { run->complete(reply); };
    if (aim == Aim::Renewal)
      OstrandAuthorityServer::Singleton().renew(credentials, answered);
    else
      authority->authenticate(credentials, answered);
  }
  void complete(const Map& reply) {
    auto session = std::make_shared<PublishingSession>(reply);
    if (!session->userId().empty()) CurrentSession = session;
    callback(*session);
    LogPrimaryAuth();
  }

  void askAll(Platforms platforms) {  // those that may show something, then the others
    prompted = platforms.size();
    for (AuthenticationPlatform platform : priorities())
      if (std::ranges::find(platforms, platform) == platforms.end()) platforms.push_back(platform);
    for (AuthenticationPlatform platform : platforms)
      all.push_back(Authenication::Make(platform, all.size() < prompted));
    prompt(0);
  }

  SessionCallback callback;
  Ref<OstrandAuthority> authority;
  const Aim aim;
  Asked all;
  size_t prompted = 0;  // the first ones of them
};

PublishingEngine::PublishingEngine(SessionCallback callback, OstrandAuthority& authority,
                                   std::optional<Platforms> promptFor) {
  PublishingReceiver::Make();
  auto run = std::make_shared<Run>(std::move(callback), authority);
  auto begin = [run, platforms = promptFor ? *promptFor : promptedByDefault()] {
    run->askAll(platforms);
  };
  if (std::exchange(_NetworkStarted.get(), true))
    begin();
  else
    Services::Get<SocialNetwork>().start(begin);
}

void PublishingEngine::Renew(SessionCallback callback) {
  auto run = std::make_shared<Run>(std::move(callback), OstrandAuthorityServer::Singleton(),
                                   Run::Aim::Renewal);
  run->askAll({});
}

static bool isConnected(Authentication platform) {
  using State = Engine::Authenication::ConnectedState;
  switch (platform) {
    case Authentication::Facebook:
      return Engine::AuthenticationFacebook::Connected;
    case Authentication::Apple:
      return Engine::AuthenticationApple::Connected;
    case Authentication::GameCenter:
      return Engine::AuthenicationGameCenter::State() == State::Connected;
    case Authentication::GooglePlayGameServices:
      return Engine::AuthenticationGPGS::State() == State::Connected;
    case Authentication::Kongregate:
      return Engine::AuthenticationKongregate::State() == State::Connected;
    default:
      return true;
  }
}

void PublishingEngine::LogPrimaryAuth() {
  const Platforms platforms = priorities();
  auto primary = std::ranges::find_if(platforms, isConnected);
  std::string name =
      Name(primary == platforms.end() ? AuthenticationPlatform::DeviceID : *primary);
  BigDataHelpers::BigDataLog(BigData::Log_type::Client, "authentication", "primary",
                             {{"primary", name}});
}

void PublishingEngine::AwaitMe(std::function<void()> done) {
  ServerBase::GetMe([done](const auto& reply) {
    if (reply->code() == 1) return done();
    ModalConnectionError::Make([done] { AwaitMe(done); });
  });
}

// --- Menus ---

// Everything on the screen belongs to the player before. The views go with the context: they would
// ask for its modules.
static void enterAnew(const std::string& context, std::function<void()> takePlayer,
                      Engine::ConnectCallback callback) {
  MonoModal::CloseAll();
  Game::reloadScene("");
  nextFrame([=] {
    takePlayer();
    PublishingEngine::AwaitMe([=] {
      Game::reloadScene(context, [=] {
        if (callback) callback(true);
      });
    });
  });
}

void PublishingEngine::ForcePromptConnect(AuthenticationPlatform platform,
                                          const std::string& returnToContext,
                                          ConnectCallback callback) {
  if (!callback) callback = [](bool) {};
  const bool offered = canAsk(platform) && (platform == AuthenticationPlatform::Facebook ||
                                            platform == AuthenticationPlatform::Apple);
  if (!offered || isConnected(platform)) return callback(offered);
  auto& flag = platform == AuthenticationPlatform::Facebook ? AuthenticationFacebook::Connected
                                                            : AuthenticationApple::Connected;
  auto signedIn = [=, &flag](const PublishingSession& session) {
    // The platform agreed, the game server did not: ask again next time.
    if (session.userId().empty()) flag = false;
    if (!flag) return callback(false);
    PublishingEngineKeyTracker();
    enterAnew(
        returnToContext,
        [userId = session.userId()] {
          Game::Me = OstrandAuthorityServer::Singleton().get<User>(userId);
          PlatformHelpers::Log("Connected - GetMe");
        },
        callback);
  };
  PublishingEngine(signedIn, OstrandAuthorityServer::Singleton(), Platforms{platform});
}

void PublishingEngine::FacebookConnect(const std::string& returnToContext,
                                       ConnectCallback callback) {
  ForcePromptConnect(AuthenticationPlatform::Facebook, returnToContext, std::move(callback));
}

void PublishingEngine::FacebookDisconnect(const std::string& returnToContext,
                                          ConnectCallback callback) {
  Services::Get<SocialNetwork>().signOut();
  AuthenticationFacebook::Connected = false;
  enterAnew(
      returnToContext, [] {}, std::move(callback));
}
