#include "server/platform/PlatformHelpers.h"

#include "base/Clock.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/Utf8.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/draw/Texture.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/Painter.h"
#include "server/start/Config.h"
#include "services/Attribution.h"
#include "services/Services.h"
#include "services/Share.h"
#include "services/SocialNetwork.h"

bool PlatformHelpers::ConnectionAvailable() { return bool(Game::Me); }
bool PlatformHelpers::InternetAvailable() { return Device::Online; }
bool PlatformHelpers::isDesktop() { return Device::InEditor(); }

bool PlatformHelpers::VibrateEnabled() { return LocalStore::Int("vibrate", 1) == 1; }
void PlatformHelpers::SetVibrateEnabled(bool enabled) { LocalStore::Set("vibrate", int(enabled)); }
void PlatformHelpers::Vibrate(Haptics::Type type) {
  if (VibrateEnabled()) Services::Get<Haptics>().play(type);
}

void PlatformHelpers::OpenUrl(const std::string& url) { Device::Open(url); }

void PlatformHelpers::OpenAppStore() {
  if (Config::StorePage->empty())
    Log::Debug("App Store");
  else
    OpenUrl(Config::StorePage);
}

void PlatformHelpers::NativeShare(const std::string& message) {
  Services::Get<Share>().text(message);
}

void PlatformHelpers::TakeSSAndShare() {
  nextFrame([] {
    Files::Path file = Files::Data() / "shared img.png";
    auto picture = Painter::Picture();
    if (!picture || !Files::Write(file, picture->toPng()) || Device::InEditor()) return;
    Game::DelayedCallback(
        [file] {
          Services::Get<Share>().picture(file.string(), localized("Check out my screenshot"));
        },
        1);
  });
}

static bool attributes() {
  return *Config::AttributionToken &&
         Config::HardwarePlatform() != PublishingEngine::HardwarePlatform::WebGL;
}
void PlatformHelpers::AttributionEvent(const std::string& token) {
  if (attributes()) Services::Get<Attribution>().event(token);
}
void PlatformHelpers::AttributionRevenueEvent(double revenue, const std::string& currency,
                                              const std::string& transactionId) {
  if (!attributes()) return;
  std::string token = SettingHelpers::settingString("attribution_revenue_token");
  if (!token.empty()) Services::Get<Attribution>().revenue(token, revenue, currency, transactionId);
}
void PlatformHelpers::LogFacebookTutorialEvent(const std::string& contentData, Map parameters) {
  parameters.set("fb_content_type", contentData);
  Services::Get<SocialNetwork>().event("fb_mobile_tutorial_completion", 1, parameters);
}

void PlatformHelpers::LogFacebookLevelEvent(int level, Map parameters) {
  parameters.set("fb_level", level);
  Services::Get<SocialNetwork>().event("fb_mobile_level_achieved", 1, parameters);
}

void PlatformHelpers::Log(const std::string& message) {
  if (Game::Me && Game::Me->getInt("dev") == 1 && Game::Me->getInt("verbose") == 1)
    Log::Debug(message);
}

void PlatformHelpers::LogLongString(const std::string& text) {
  constexpr int longest = 1023;
  for (std::string_view rest = text; !rest.empty();) {
    std::string piece = Utf8::Cut(rest, longest);
    if (piece.empty()) piece = rest;  // one endless text element
    Log::Debug(piece);
    rest.remove_prefix(piece.size());
  }
}

std::string PlatformHelpers::ToFirebaseSafeName(const std::string& name) {
  std::string safe;
  for (unsigned char c : name) {
    if (c == ' ') c = '_';
    if (c < 128 && (isalnum(c) || c == '_')) safe += char(c);
  }
  bool beginsWithDigit = !safe.empty() && isdigit(safe[0]);
  return beginsWithDigit ? "fire_" + safe : safe;
}

bool PlatformHelpers::RequiresPrompt() { return Clock::App().zone >= -1 && Clock::App().zone <= 2; }

static int personal(std::string_view column) {
  return Game::Me ? Game::Me->personal()->getInt(column) : 0;
}
bool PlatformHelpers::AcceptedTerms() {
  return personal("tos_accepted") >= SettingHelpers::settingInt("tos_version", 0);
}
bool PlatformHelpers::AdvertisingDisabled() { return personal("targeted_ads_opted_out") == 1; }
