#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "data/Forward.h"

class PublishingSession;

// Where this build is published, on what it runs, with what players can sign in, and the sign-in
// itself. Players need no password here: the platforms say who they are, and the game server
// answers with a session.
class PublishingEngine {
 public:
  enum class DistributionPlatform { GooglePlay, AppleAppStore, Kongregate, FacebookCanvas, Dev };
  enum class HardwarePlatform { iOS, Android, WebGL, Editor };
  enum class AuthenticationPlatform {
    Facebook,
    GameCenter,
    GooglePlayGameServices,
    Kongregate,
    Apple,
    DeviceID
  };

  // One platform that is asked who the player is: Authentications.h.
  class Authenication;
  class AuthenticationFacebook;
  class AuthenicationGameCenter;
  class AuthenticationGPGS;
  class AuthenticationKongregate;
  class AuthenticationApple;
  class AuthenticationDeviceID;

  static DistributionPlatform DetectDistributionPlatform();
  static HardwarePlatform DistributionHardwareMap(DistributionPlatform distribution);

  // As the server reads them: "GooglePlay", "iOS", "DeviceID".
  static std::string Name(DistributionPlatform distribution);
  static std::string Name(HardwarePlatform platform);
  static std::string Name(AuthenticationPlatform platform);

  using Platforms = std::vector<AuthenticationPlatform>;
  using SessionCallback = std::function<void(const PublishingSession& session)>;
  using ConnectCallback = std::function<void(bool connected)>;

  // Signs in. Only the platforms in promptFor may show the player something; without it those that
  // this distribution prompts for. The session has no user id when the server gave none; then the
  // one before stays.
  PublishingEngine(SessionCallback callback, OstrandAuthority& authority,
                   std::optional<Platforms> promptFor = {});

  // Another session for the player whose own has run out on the server, unseen. Without a user id
  // when there is none for him.
  static void Renew(SessionCallback callback);

  static inline Global<std::shared_ptr<PublishingSession>> CurrentSession;

  // Until the player's rows are there: without them he would see that he owns nothing.
  static void AwaitMe(std::function<void()> done);

  // For menus: signs in with that platform too, which may bring another player, and enters the
  // context anew. False when the player or a server refused; then nothing has changed.
  static void ForcePromptConnect(AuthenticationPlatform platform,
                                 const std::string& returnToContext, ConnectCallback callback = {});
  static void FacebookConnect(const std::string& returnToContext, ConnectCallback callback = {});
  static void FacebookDisconnect(const std::string& returnToContext, ConnectCallback callback = {});

 private:
  struct Run;
  static void LogPrimaryAuth();

  static inline Global<bool> _NetworkStarted{false};
};
