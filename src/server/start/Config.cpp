/*
 * Answers what platform the game runs on and loads the address and signing texts of its server.
 * UseServer has to succeed before the endpoints and HostName mean anything, as they are built from
 * Server on each call.
 */
#include "server/start/Config.h"

#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"

std::string Config::FullVersion() {
  return std::to_string(Version) + "." + std::to_string(SubVersion) + "." + std::to_string(Build);
}

PublishingEngine::DistributionPlatform Config::DistributionPlatform() {
  auto& detected = _DistributionPlatform.get();
  // Detected at the first question and kept; the hardware platform is derived from it each time.
  if (!detected) detected = PublishingEngine::DetectDistributionPlatform();
  return *detected;
}

PublishingEngine::HardwarePlatform Config::HardwarePlatform() {
  return PublishingEngine::DistributionHardwareMap(DistributionPlatform());
}

bool Config::IsPhone() {
  return HardwarePlatform() == PublishingEngine::HardwarePlatform::iOS ||
         HardwarePlatform() == PublishingEngine::HardwarePlatform::Android;
}

std::string Config::DistributionName() { return PublishingEngine::Name(DistributionPlatform()); }
std::string Config::HardwareName() { return PublishingEngine::Name(HardwarePlatform()); }

bool Config::UseServer(const std::filesystem::path& file) {
  Value shared = Json::ReadOrNone(Files::Read(file).value_or(""));
  std::string address(shared["endpoint"].text());
  // A missing file and broken JSON end here as well, and the former server stays in use.
  if (address.empty()) {
    Log::Error("No server is described in " + file.string());
    return false;
  }
  while (address.ends_with('/')) address.pop_back();
  // Stored without slashes at the end, because Address adds its own.
  Server = address;
  SignSuffix = std::string(shared["signSuffix"].text());
  SignPrefix = std::string(shared["signPrefix"].text());
  DeviceSalt1 = std::string(shared["deviceSalt1"].text());
  DeviceSalt2 = std::string(shared["deviceSalt2"].text());
  return true;
}

std::string Config::HostName() {
  size_t from = Server->find("://");
  from = from == std::string::npos ? 0 : from + 3;
  // For a four-letter scheme followed by host:80, the name starts at 4 + 3 = 7, the colon stands
  // at 11, and four characters are taken. With no colon or slash behind the name, substr runs to
  // the end.
  return Server->substr(from, Server->find_first_of(":/", from) - from);
}
