#pragma once
#include <functional>
#include <memory>
#include <string>

#include "base/Event.h"
#include "base/Global.h"
#include "base/Value.h"
#include "server/sign_in/PublishingEngine.h"

// Asks one platform who the player is. Whatever goes wrong there, the answer is that nobody is
// connected.
class PublishingEngine::Authenication : public std::enable_shared_from_this<Authenication> {
 public:
  enum class ConnectedState { NotConnected, Connected };

  static std::shared_ptr<Authenication> Make(AuthenticationPlatform platform, bool prompt);
  Authenication(AuthenticationPlatform platform, bool prompt)
      : _platform(platform), _prompt(prompt) {}
  virtual ~Authenication() = default;

  // Calls back once. With prompt the player may be shown something.
  void authenticate(std::function<void()> callback);
  ConnectedState connectedState() const { return _identity.state; }
  std::string platformName() const { return Name(_platform); }
  Map asDictionary() const;  // as the server takes it

 protected:
  struct Identity {
    ConnectedState state = ConnectedState::NotConnected;
    // The key proves who it is: never log it.
    std::string userId, authKey;
    static Identity Of(std::string userId, std::string authKey);  // nobody without a user id
  };

  virtual void ask() { answer({}); }
  void answer(Identity identity);  // the first one counts
  // When the step throws, that is the answer.
  std::function<void()> orNobody(std::function<void()> step);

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

  explicit AuthenticationFacebook(bool prompt)
      : Authenication(AuthenticationPlatform::Facebook, prompt) {}

 private:
  void ask() override;
  void askForScopes(const std::vector<std::string>& scopes, const char* askedAt,
                    std::function<void()> then);
  void finish();
};

// A platform that is asked once per launch; later sign-ins get the same answer.
template <PublishingEngine::AuthenticationPlatform platform>
class AskedOnce : public PublishingEngine::Authenication {
 public:
  explicit AskedOnce(bool prompt) : Authenication(platform, prompt) {}
  static ConnectedState State() { return Answer ? Answer->state : ConnectedState::NotConnected; }

 protected:
  void ask() override {
    if (Answer)
      answer(**Answer);
    else
      askFirst();
  }
  virtual void askFirst() = 0;
  void settle(Identity identity) {
    Answer = identity;
    answer(std::move(identity));
  }

  static inline Global<std::optional<Identity>> Answer;
};

class PublishingEngine::AuthenicationGameCenter
    : public AskedOnce<AuthenticationPlatform::GameCenter> {
  using AskedOnce::AskedOnce;
  void askFirst() override;
};

class PublishingEngine::AuthenticationGPGS
    : public AskedOnce<AuthenticationPlatform::GooglePlayGameServices> {
  using AskedOnce::AskedOnce;
  void askFirst() override;
};

// The web portal, through the hosting page.
class PublishingEngine::AuthenticationKongregate
    : public AskedOnce<AuthenticationPlatform::Kongregate> {
 public:
  using AskedOnce::AskedOnce;
  static std::string UserId() { return Answer ? Answer->userId : ""; }

 private:
  void askFirst() override;
};

class PublishingEngine::AuthenticationApple : public Authenication {
 public:
  static inline Global<bool> Connected{false};
  static inline Global<std::string> UserId;

  explicit AuthenticationApple(bool prompt)
      : Authenication(AuthenticationPlatform::Apple, prompt) {}

 private:
  void ask() override;
  void signIn();
  void finish(const std::string& userId, const std::string& identityToken);
};

// The device itself: always there, so nobody has to sign in anywhere to play.
class PublishingEngine::AuthenticationDeviceID : public Authenication {
 public:
  explicit AuthenticationDeviceID(bool prompt)
      : Authenication(AuthenticationPlatform::DeviceID, prompt) {}

 private:
  void ask() override;
};
