/*
 * Finds out from the device where the build is published, derives the hardware from that, and
 * turns the values of the three enums into texts. Detection and mapping are pure choices without
 * state; the names come from constant tables.
 */
#include "server/PublishingEngine.h"

#include "engine/system/Device.h"
#include "engine/values/Convert.h"

using Distribution = PublishingEngine::DistributionPlatform;
using Hardware = PublishingEngine::HardwarePlatform;
using Authentication = PublishingEngine::AuthenticationPlatform;

// Name reads nothing but these tables, so a new enum value needs its row here as well. The texts
// leave the program, so changing one changes what the receiver sees.
static const Enumeration<Distribution> distributions{{"GooglePlay", Distribution::GooglePlay},
                                                     {"AppleAppStore", Distribution::AppleAppStore},
                                                     {"Kongregate", Distribution::Kongregate},
                                                     {"FacebookCanvas", Distribution::FacebookCanvas},
                                                     {"Dev", Distribution::Dev}};
static const Enumeration<Hardware> hardware{
    {"iOS", Hardware::iOS}, {"Android", Hardware::Android}, {"WebGL", Hardware::WebGL}, {"Editor", Hardware::Editor}};
static const Enumeration<Authentication> authentications{
    {"Facebook", Authentication::Facebook},
    {"GameCenter", Authentication::GameCenter},
    {"GooglePlayGameServices", Authentication::GooglePlayGameServices},
    {"Kongregate", Authentication::Kongregate},
    {"Apple", Authentication::Apple},
    {"DeviceID", Authentication::DeviceID}};

// Whatever is neither Android nor an iPhone counts as Dev, which the map below turns into Editor.
// On Android the path is GooglePlay, then Android again.
Distribution PublishingEngine::DetectDistributionPlatform() {
  if (Device::Platform == Device::Kind::Android) return Distribution::GooglePlay;
  if (Device::Platform == Device::Kind::IPhone) return Distribution::AppleAppStore;
  return Distribution::Dev;
}

Hardware PublishingEngine::DistributionHardwareMap(Distribution distribution) {
  switch (distribution) {
    case Distribution::GooglePlay:
      return Hardware::Android;
    case Distribution::AppleAppStore:
      return Hardware::iOS;
    case Distribution::Dev:
      return Hardware::Editor;
    // Kongregate and FacebookCanvas, both played in a browser. A distribution added later also
    // lands here until it gets its own case.
    default:
      return Hardware::WebGL;
  }
}

// The enum type of the argument picks the table, so Kongregate as a shop and Kongregate as a
// sign-in are looked up separately.
std::string PublishingEngine::Name(Distribution distribution) { return distributions.name(distribution); }
std::string PublishingEngine::Name(Hardware platform) { return hardware.name(platform); }
std::string PublishingEngine::Name(Authentication platform) { return authentications.name(platform); }
