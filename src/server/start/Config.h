#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "data/authorities/OstrandWrite.h"
#include "server/sign_in/PublishingEngine.h"

// What is fixed in this build, and the server that it talks to.
class Config {
 public:
  static constexpr int Version = 1, SubVersion = 1, Build = 3;
  static std::string FullVersion();  // "1.1.3"

  static constexpr const char* AppName = "Pellorin";
  static constexpr const char* AppPackage = "game.pellorin.client";
  // Where players rate and update the game: its page in their app store, "" while it is in none.
  static inline Global<std::string> StorePage;
  static constexpr const char* FacebookAppId = "1000000000000000";
  static constexpr const char* GcmAppNumber = "100000000000";
  static constexpr const char* PushAppId = "00000000-0000-4000-8000-000000000000";
  static constexpr const char* AttributionToken = "";  // "": the service is not used

  enum class AuthorityState { Disabled, Optional, Required };
  enum class Internet { Optional, Required };
  static constexpr auto ServerAuthorityState = AuthorityState::Required;
  static constexpr auto DeviceAuthorityState = AuthorityState::Disabled;
  static inline Global<Internet> InternetRequirement{Internet::Required};
  static inline Global<OstrandWrite::CloudSave> CloudSave{OstrandWrite::CloudSave::Disabled};
  static inline Global<Map> OstrandTypeAlts;              // table: the columns of its second key
  static inline Global<bool> BatchServerRequests{false};  // commands of one frame travel together
  static inline Global<std::vector<std::string>> FacebookScopeRead{{"public_profile", "email"}};
  static inline Global<std::vector<std::string>> FacebookScopeWrite;

  // How this build behaves. These describe it; nothing is switched by them.
  enum class Reliability { Slow, Spotty, Perfect, Australia };
  enum class ScreenOrientation { Portrait, Landscape, Both };
  static constexpr auto ConnectionReliability = Reliability::Perfect;
  static constexpr auto Orientation = ScreenOrientation::Portrait;
  static constexpr bool DevMode = false, Verbose = false, FastAnimations = false,
                        DisablePopups = false;
  static constexpr bool ForceAI = false, UseBigScreenMode = false;
  static constexpr bool ResumeGames = true, TweenSafeMode = true, SimplifiedTieInReceivers = true;
  static constexpr int ForceTurnLength = -1;
  static constexpr const char* ForceSpells = nullptr;
  // For trying links without one, as "key/value/key/value": see RunParameters.
  static inline Global<std::string> TestLaunchParams, TestRealTimeParams;

  static PublishingEngine::DistributionPlatform DistributionPlatform();  // detected once
  static PublishingEngine::HardwarePlatform HardwarePlatform();
  static bool IsPhone();                  // iOS or Android
  static std::string DistributionName();  // as the server reads it: "GooglePlay", "Dev"
  static std::string HardwareName();      // "iOS", "Editor"

  // What the client shares with its server. Never log the last four.
  static inline Global<std::string> Server;  // scheme, host and port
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
