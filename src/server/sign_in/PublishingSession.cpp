/*
 * Reads the server's sign-in reply on demand: nothing is unpacked beforehand, and the getters look
 * into the same stored map. The questions about a platform go through text, which tells a missing
 * link from a link with content.
 */
#include "server/sign_in/PublishingSession.h"

#include "base/Digest.h"
#include "base/Json.h"
#include "data/Forward.h"

using Platform = PublishingSession::Platform;

constexpr Platform platforms[] = {
    Platform::Facebook,   Platform::GameCenter, Platform::GooglePlayGameServices,
    Platform::Kongregate, Platform::Apple,      Platform::DeviceID};

std::string PublishingSession::userId() const { return textForm(_data["userId"]); }
std::string PublishingSession::auth() const { return textForm(_data["auth"]); }
bool PublishingSession::isOneTooMany() const {
  constexpr int tooManyPlayers = -107;
  return _data["code"] == tooManyPlayers;
}

const Value& PublishingSession::platform(Platform platform) const {
  return _data["platforms"][PublishingEngine::Name(platform)];
}

std::optional<std::string> PublishingSession::text(Platform platform, const char* member) const {
  const Value& link = this->platform(platform);
  // Only a missing link gives nullopt; a link without this member still gives a text.
  return link.isNone() ? std::nullopt : std::optional(textForm(link[member]));
}
std::optional<std::string> PublishingSession::getForeignId(Platform platform) const {
  return text(platform, "foreignId");
}
std::optional<std::string> PublishingSession::getForeignAuth(Platform platform) const {
  return text(platform, "foreignAuth");
}

PublishingSession::ConnectedState PublishingSession::getConnectionState(Platform platform) const {
  auto state = text(platform, "state");
  if (!state) return ConnectedState::NotConnected;
  // Any other state of an existing link counts as CrossConnected, and so connections counts it as
  // well.
  return state == "connected" ? ConnectedState::Connected : ConnectedState::CrossConnected;
}

int PublishingSession::connections() const {
  int count = 0;
  for (Platform platform : platforms)
    count += getConnectionState(platform) != ConnectedState::NotConnected;
  return count;
}

std::string PublishingSession::supportInfo() const {
  // Secrets are removed from a copy, as the session itself still needs them. Base64 hides nothing,
  // so a new secret in the reply must be removed here too.
  Map harmless = _data;
  harmless.remove("auth");
  Map links = harmless["platforms"].map();
  for (size_t i = 0; i < links.size(); ++i) {
    Map& link = links.valueAt(i).editMap();
    link.remove("foreignAuth");
    link.remove("auth");
  }
  // The links were edited in a map of their own and have to be put back. Without the check, a
  // reply without platforms would gain an empty entry.
  if (harmless.has("platforms")) harmless.set("platforms", links);
  return Digest::Base64(Json::Write(harmless));
}
