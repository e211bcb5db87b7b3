#pragma once
#include <optional>
#include <string>

#include "base/Value.h"
#include "server/sign_in/PublishingEngine.h"

// What the game server answered to a sign-in.
class PublishingSession {
 public:
  enum class ConnectedState { NotConnected, Connected, CrossConnected };
  using Platform = PublishingEngine::AuthenticationPlatform;

  explicit PublishingSession(Map reply) : _data(std::move(reply)) {}

  std::string userId() const;  // "" when the sign-in failed
  std::string auth() const;    // the session token; never log it
  bool isOneTooMany() const;   // new players have come from his address in a crowd

  // How the account is linked with a platform.
  std::optional<std::string> getForeignId(Platform platform) const;
  std::optional<std::string> getForeignAuth(Platform platform) const;
  ConnectedState getConnectionState(Platform platform) const;
  int connections() const;
  std::string supportInfo() const;  // all of it without secrets, for support requests

 private:
  const Value& platform(Platform platform) const;
  std::optional<std::string> text(Platform platform, const char* member) const;

  Map _data;
};
