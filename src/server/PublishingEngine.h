#pragma once
#include <string>

// Where this build is published, on what it runs, and with what players can sign in.
class PublishingEngine {
 public:
  enum class DistributionPlatform { GooglePlay, AppleAppStore, Kongregate, FacebookCanvas, Dev };
  enum class HardwarePlatform { iOS, Android, WebGL, Editor };
  enum class AuthenticationPlatform { Facebook, GameCenter, GooglePlayGameServices, Kongregate, Apple, DeviceID };

  static DistributionPlatform DetectDistributionPlatform();
  static HardwarePlatform DistributionHardwareMap(DistributionPlatform distribution);

  // As the server reads them: "GooglePlay", "iOS", "DeviceID".
  static std::string Name(DistributionPlatform distribution);
  static std::string Name(HardwarePlatform platform);
  static std::string Name(AuthenticationPlatform platform);
};
