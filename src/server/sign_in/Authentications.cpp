#include "server/sign_in/Authentications.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Dates.h"
#include "base/Digest.h"
#include "base/Random.h"
#include "core/root/Game.h"
#include "data/Forward.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "server/sign_in/PublishingReceiver.h"
#include "server/start/Config.h"
#include "services/PhoneAccount.h"
#include "services/PlatformGames.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"

using Engine = PublishingEngine;

std::shared_ptr<Engine::Authenication> Engine::Authenication::Make(AuthenticationPlatform platform,
                                                                   bool prompt) {
  switch (platform) {
    case AuthenticationPlatform::Facebook:
      return std::make_shared<AuthenticationFacebook>(prompt);
    case AuthenticationPlatform::GameCenter:
      return std::make_shared<AuthenicationGameCenter>(prompt);
    case AuthenticationPlatform::GooglePlayGameServices:
      return std::make_shared<AuthenticationGPGS>(prompt);
    case AuthenticationPlatform::Kongregate:
      return std::make_shared<AuthenticationKongregate>(prompt);
    case AuthenticationPlatform::Apple:
      return std::make_shared<AuthenticationApple>(prompt);
    default:
      return std::make_shared<AuthenticationDeviceID>(prompt);
  }
}

void Engine::Authenication::authenticate(std::function<void()> callback) {
  _callback = std::move(callback);
  orNobody([this] { ask(); })();
}

std::function<void()> Engine::Authenication::orNobody(std::function<void()> step) {
  return [me = shared_from_this(), step = std::move(step)] {
    try {
      step();
    } catch (...) {
      logCaught();
      me->answer({});
    }
  };
}

void Engine::Authenication::answer(Identity identity) {
  if (!_callback) return;
  _identity = std::move(identity);
  std::exchange(_callback, nullptr)();
}

Map Engine::Authenication::asDictionary() const {
  if (_identity.state == ConnectedState::NotConnected) return {{"isLoggedIn", 0}};
  return {{"isLoggedIn", 1}, {"userId", _identity.userId}, {"authKey", _identity.authKey}};
}

Engine::Authenication::Identity Engine::Authenication::Identity::Of(std::string userId,
                                                                    std::string authKey) {
  if (userId.empty()) return {};
  return {ConnectedState::Connected, std::move(userId), std::move(authKey)};
}

// --- The social network ---

static SocialNetwork& network() { return Services::Get<SocialNetwork>(); }

static bool holdsAll(const SocialNetwork::Texts& scopes) {
  auto token = network().token();
  return token && std::ranges::all_of(scopes, [&](const std::string& scope) {
           return std::ranges::find(token->permissions, scope) != token->permissions.end();
         });
}

static bool askedThisWeek(const char* key) {
  constexpr double week = 7 * 86400;
  auto asked = Dates::Parse(LocalStore::Text(key));
  return asked && Clock::App().utc - *asked < week;
}

static void noteAsked(const char* key) { LocalStore::Set(key, Dates::Utc(Clock::App().utc)); }

void Engine::AuthenticationFacebook::ask() {
  auto me = self<AuthenticationFacebook>();
  if (!_prompt) return finish();
  auto scopes = [me] {
    me->askForScopes(Config::FacebookScopeRead, "fb_last_read", [me] {
      me->askForScopes(Config::FacebookScopeWrite, "fb_last_write", [me] { me->finish(); });
    });
  };
  if (network().signedIn()) return scopes();
  network().signIn({"public_profile"}, orNobody([me, scopes] {
                     if (network().signedIn())
                       scopes();
                     else
                       me->finish();
                   }));
}

// Players who said no are left alone for a week.
void Engine::AuthenticationFacebook::askForScopes(const std::vector<std::string>& scopes,
                                                  const char* askedAt, std::function<void()> then) {
  if (holdsAll(scopes) || askedThisWeek(askedAt)) return then();
  network().signIn(scopes, orNobody([askedAt, then] {
                     noteAsked(askedAt);
                     then();
                   }));
}

void Engine::AuthenticationFacebook::finish() {
  auto token = network().token();
  if (!token) return answer({});
  Connected = true;
  UserId = token->userId;
  if (_prompt) OnNewConnection();
  answer(Identity::Of(token->userId, token->text));
}

// --- The game services of the phone makers ---

static PlatformGames& games() { return Services::Get<PlatformGames>(); }

// Who plays, with what proves it. Without a proof anybody could name that id, so it counts as
// nobody.
static void askGames(std::function<void(std::string userId, std::string proof)> answer) {
  games().signIn([answer = std::move(answer)](bool signedIn) {
    std::string player = games().playerId();
    if (!signedIn || player.empty()) return answer("", "");
    games().proof(
        [answer, player](const std::string& proof) { answer(proof.empty() ? "" : player, proof); });
  });
}

void Engine::AuthenicationGameCenter::askFirst() {
  constexpr int mostFails = 2;
  constexpr float patience = 8;
  if (LocalStore::Int("gcFails") > mostFails) return settle({});

  auto me = self<AuthenicationGameCenter>();
  auto working = std::make_shared<bool>(true);  // until it has answered or patience is over
  askGames([me, working](std::string userId, std::string proof) {
    if (!std::exchange(*working, false)) return;
    LocalStore::Set("gcFails", 0);
    me->settle(Identity::Of(std::move(userId), std::move(proof)));
  });
  auto giveUp = [me, working] {
    if (!std::exchange(*working, false)) return;
    LocalStore::Set("gcFails", LocalStore::Int("gcFails") + 1);
    me->settle({});
  };
  Game::DelayedCallback(giveUp, patience);
}

void Engine::AuthenticationGPGS::askFirst() {
  askGames([me = self<AuthenticationGPGS>()](std::string userId, std::string proof) {
    me->settle(Identity::Of(std::move(userId), std::move(proof)));
  });
}

// --- The web portal ---

void Engine::AuthenticationKongregate::askFirst() {
  PublishingReceiver::KongregateLoginListener =
      [me = self<AuthenticationKongregate>()](const Map& info) {
        std::string userId = textForm(info["userId"]);
        me->settle(userId == "0" ? Identity() : Identity::Of(userId, textForm(info["token"])));
      };
  Services::Get<WebPage>().call("sendKongregateAuth");
}

// --- The phone's account ---

static PhoneAccount& phone() { return Services::Get<PhoneAccount>(); }

void Engine::AuthenticationApple::ask() {
  auto me = self<AuthenticationApple>();
  std::string known = LocalStore::Text("appleUserId", "NONE");
  auto askAnew = [me] {
    if (me->_prompt)
      me->signIn();
    else
      me->answer({});
  };
  if (known == "NONE") return nextFrame(askAnew);
  phone().stateOf(known, [me, known, askAnew](PhoneAccount::State state) {
    if (state != PhoneAccount::State::Authorised) return askAnew();
    me->finish(known, LocalStore::Secret("appleIdToken"));
  });
}

void Engine::AuthenticationApple::signIn() {
  phone().signIn([me = self<AuthenticationApple>()](PhoneAccount::State state,
                                                    const std::string& userId,
                                                    const std::string& identityToken) {
    if (state != PhoneAccount::State::Authorised) return me->answer({});
    me->finish(userId, identityToken);
  });
}

void Engine::AuthenticationApple::finish(const std::string& userId,
                                         const std::string& identityToken) {
  LocalStore::Set("appleUserId", userId);
  LocalStore::SetSecret("appleIdToken", identityToken);
  Connected = true;
  UserId = userId;
  answer(Identity::Of(userId, identityToken));
}

// --- The device ---

// Browsers have no id of their own, so one is made up and kept.
static std::string browserId() {
  constexpr const char* key = "webGL_fake_did";
  if (!LocalStore::Has(key)) LocalStore::Set(key, Digest::Md5(Random::Secure(16)));
  return LocalStore::Text(key);
}

void Engine::AuthenticationDeviceID::ask() {
  std::string base =
      Config::HardwarePlatform() == HardwarePlatform::WebGL ? browserId() : Device::Id();
  std::string digest = Digest::Md5(Digest::Md5(base + Config::DeviceSalt1.get()) +
                                   Digest::Md5(base + Config::DeviceSalt2.get()));
  answer(Identity::Of(digest, digest));
}
