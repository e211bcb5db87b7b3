/*
 * Signs in the one local player without asking a server. The token and the player's id are the
 * same fixed text, and the callback runs before authenticate returns. Of the credentials only the
 * platform names are used, each sent back with an empty map.
 */
#include "data/authorities/OstrandAuthorityDevice.h"

#include "base/Clock.h"
#include "core/helpers/LocalTime.h"
#include "core/root/User.h"

namespace Tarnwell::Ostrand {

OstrandAuthorityDevice& OstrandAuthorityDevice::Singleton() {
  // The cast is unchecked: the authority registered for Device must be of this class.
  return static_cast<OstrandAuthorityDevice&>(
      Ostrand::GetAuthority(Ostrand::AuthorityType::Device));
}

void OstrandAuthorityDevice::authenticate(const Map& credentials,
                                          std::function<void(const Map&)> callback) {
  constexpr const char* localPlayer = "A1";
  Map platforms;
  for (auto [platform, theirs] : credentials) platforms.set(platform, Map());
  auth = localPlayer;
  _me = get<User>(localPlayer);
  LocalTime::set(int64_t(Clock::App().utc));
  // Player, token and time are set before this and before the callback, which may therefore use
  // me() at once.
  _ready = true;
  callback({{"userId", localPlayer}, {"auth", localPlayer}, {"platforms", std::move(platforms)}});
}

}  // namespace Tarnwell::Ostrand
