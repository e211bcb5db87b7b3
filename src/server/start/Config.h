#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "server/sign_in/PublishingEngine.h"
#include "server/start/BootStrap.h"

// What is fixed in this build, and the server that it talks to.
class Config {
 public:
  static constexpr int Version = 1, SubVersion = 1, Build = 3;
  static std::string FullVersion();  // "1.1.3"

  static constexpr const char* AppName = "Pellorin";
  static constexpr const char* AppPackage = "game.pellorin.client";
  static constexpr const char* AppLink = "https://play.pellorin.game/get";
  static constexpr const char* AppStoreId = "1400000000";
  static constexpr const char* FacebookAppId = "1000000000000000";
  static constexpr const char* GcmAppNumber = "100000000000";
  static constexpr const char* PushAppId = "00000000-0000-4000-8000-000000000000";
  static constexpr const char* AttributionToken = "";  // "": the service is not used

  static constexpr auto ServerAuthorityState = BootStrap::AuthorityState::Required;
  static constexpr auto DeviceAuthorityState = BootStrap::AuthorityState::Disabled;
  static inline Global<BootStrap::InternetRequirement> InternetRequirement{BootStrap::InternetRequirement::Required};
  static inline Global<bool> BatchServerRequests{false};  // commands of one frame travel together
  static inline Global<std::vector<std::string>> FacebookScopeRead{{"public_profile", "email"}};
  static inline Global<std::vector<std::string>> FacebookScopeWrite;

  static PublishingEngine::DistributionPlatform DistributionPlatform();  // detected once
  static PublishingEngine::HardwarePlatform HardwarePlatform();
  static bool IsPhone();                  // iOS or Android
  static std::string DistributionName();  // as the server reads it: "GooglePlay", "Dev"
  static std::string HardwareName();      // "iOS", "Editor"

  // What the client shares with its server. Never log the last four.
  static inline Global<std::string> Server{"https://play.pellorin.game"};  // scheme, host and port
  static inline Global<std::string> SignSuffix, SignPrefix, DeviceSalt1, DeviceSalt2;
  // Takes them from the file that the server writes; false when it cannot be read.
  static bool UseServer(const std::filesystem::path& file);

  static std::string Address(const std::string& path) { return Server.get() + "/" + path; }
  static std::string AuthEndpoint() { return Address("authPE.php"); }
  static std::string ApiEndpoint() { return Address("index.php"); }
  static std::string HostName();

 private:
  static inline Global<std::optional<PublishingEngine::DistributionPlatform>> _DistributionPlatform;
};
