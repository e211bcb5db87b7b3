#pragma once
#include <functional>
#include <memory>
#include <string>

#include "engine/scene/Event.h"
#include "engine/values/Global.h"
#include "engine/values/Value.h"
#include "server/PublishingEngine.h"

// Asks one platform who the player is. Whatever goes wrong there, the answer is that nobody is connected.
class PublishingEngine::Authenication : public std::enable_shared_from_this<Authenication> {
 public:
  enum class ConnectedState { NotConnected, Connected };

  static std::shared_ptr<Authenication> Make(AuthenticationPlatform platform, bool prompt);
  Authenication(AuthenticationPlatform platform, bool prompt) : _platform(platform), _prompt(prompt) {}
  virtual ~Authenication() = default;

  // Calls back once. With prompt the player may be shown something.
  void authenticate(std::function<void()> callback);
  ConnectedState connectedState() const { return _identity.state; }
  std::string platformName() const { return Name(_platform); }
  Map asDictionary() const;  // as the server takes it

 protected:
  struct Identity {
    ConnectedState state = ConnectedState::NotConnected;
    std::string userId, authKey;                                  // the key proves who it is: never log it
    static Identity Of(std::string userId, std::string authKey);  // nobody without a user id
  };

  virtual void ask() { answer({}); }
  void answer(Identity identity);  // the first one counts

  template <class Self>
  std::shared_ptr<Self> self() {
    return std::static_pointer_cast<Self>(shared_from_this());
  }

  const AuthenticationPlatform _platform;
  const bool _prompt;
  Identity _identity;

 private:
  std::function<void()> _callback;
};

class PublishingEngine::AuthenticationFacebook : public Authenication {
 public:
  static inline Global<bool> Connected{false};
  static inline Global<std::string> UserId;
  static inline Global<Event<>> OnNewConnection;

  explicit AuthenticationFacebook(bool prompt) : Authenication(AuthenticationPlatform::Facebook, prompt) {}

 private:
  void ask() override;
  void askForScopes(const std::vector<std::string>& scopes, const char* askedAt, std::function<void()> then);
  void finish();
};

// The game services of both phone makers. A launch asks them once; later sign-ins get the same answer.
class PublishingEngine::AuthenicationGameCenter : public Authenication {
 public:
  explicit AuthenicationGameCenter(bool prompt) : Authenication(AuthenticationPlatform::GameCenter, prompt) {}
  static ConnectedState State();

 private:
  void ask() override;
  static inline Global<std::optional<Identity>> _Answer;
};

class PublishingEngine::AuthenticationGPGS : public Authenication {
 public:
  explicit AuthenticationGPGS(bool prompt) : Authenication(AuthenticationPlatform::GooglePlayGameServices, prompt) {}
  static ConnectedState State();

 private:
  void ask() override;
  static inline Global<std::optional<Identity>> _Answer;
};

// The web portal, through the hosting page.
class PublishingEngine::AuthenticationKongregate : public Authenication {
 public:
  explicit AuthenticationKongregate(bool prompt) : Authenication(AuthenticationPlatform::Kongregate, prompt) {}
  static ConnectedState State();
  static std::string UserId();

 private:
  void ask() override;
  static inline Global<std::optional<Identity>> _Answer;
};

class PublishingEngine::AuthenticationApple : public Authenication {
 public:
  static inline Global<bool> Connected{false};
  static inline Global<std::string> UserId;

  explicit AuthenticationApple(bool prompt) : Authenication(AuthenticationPlatform::Apple, prompt) {}

 private:
  void ask() override;
  void signIn();
  void finish(const std::string& userId, const std::string& identityToken);
};

// The device itself: always there, so nobody has to sign in anywhere to play.
class PublishingEngine::AuthenticationDeviceID : public Authenication {
 public:
  explicit AuthenticationDeviceID(bool prompt) : Authenication(AuthenticationPlatform::DeviceID, prompt) {}

 private:
  void ask() override;
};
