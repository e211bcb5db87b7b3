#pragma once

// Where this build is published, on what it runs, and with what players can sign in. The names travel as texts.
class PublishingEngine {
 public:
  enum class DistributionPlatform { GooglePlay, AppleAppStore, Kongregate, FacebookCanvas, Dev };
  enum class HardwarePlatform { iOS, Android, WebGL, Editor };
  enum class AuthenticationPlatform { Facebook, GameCenter, GooglePlayGameServices, Kongregate, Apple, DeviceID };

  static DistributionPlatform DetectDistributionPlatform();
  static HardwarePlatform DistributionHardwareMap(DistributionPlatform distribution);
};
