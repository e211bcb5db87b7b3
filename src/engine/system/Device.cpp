#include "engine/system/Device.h"

#include <SDL.h>
#include <sys/utsname.h>

#include <array>
#include <memory>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Utf8.h"
#include "engine/system/LocalStore.h"

using Kind = Device::Kind;

bool Device::ActAs(std::string_view name) {
  if (name != "android" && name != "iphone") return false;
  Platform = name == "android" ? Kind::Android : Kind::IPhone;
  return true;
}

std::string Device::Id() {
  std::string id = LocalStore::Secret("deviceId");
  if (!id.empty()) return id;
  id = Digest::Hex(Random::Secure(16));
  LocalStore::SetSecret("deviceId", id);
  return id;
}

static std::string firstLine(const char* file) {
  std::string text = Utf8::Clean(Files::Read(file).value_or(""));
  text = Utf8::Trim(text.substr(0, text.find('\n')));
  return text.empty() ? "unknown" : text;
}

static utsname systemNames() {
  utsname names{};
  uname(&names);
  return names;
}

std::string Device::Model() { return firstLine("/sys/class/dmi/id/product_name"); }
std::string Device::Name() { return systemNames().nodename; }
bool Device::IsHandheld() { return Platform == Kind::Android || Platform == Kind::IPhone; }
std::string Device::Type() { return IsHandheld() ? "Handheld" : "Desktop"; }
std::string Device::System() {
  return std::string(systemNames().sysname) + " " + systemNames().release;
}
int Device::Memory() { return SDL_GetSystemRAM(); }

float Device::Battery() {
  int percent = -1;
  SDL_GetPowerInfo(nullptr, &percent);
  return percent < 0 ? -1 : float(percent) / 100;
}

std::string Device::BatteryState() {
  switch (SDL_GetPowerInfo(nullptr, nullptr)) {
    case SDL_POWERSTATE_ON_BATTERY:
      return "Discharging";
    case SDL_POWERSTATE_CHARGING:
      return "Charging";
    case SDL_POWERSTATE_CHARGED:
      return "Full";
    case SDL_POWERSTATE_NO_BATTERY:
      return "NotCharging";
    default:
      return "unknown";
  }
}

// By the codes of ISO 639.
struct LanguageName {
  std::string_view code, name;
};

static constexpr std::array languages{
    LanguageName{"af", "Afrikaans"},      LanguageName{"ar", "Arabic"},
    LanguageName{"eu", "Basque"},         LanguageName{"be", "Belarusian"},
    LanguageName{"bg", "Bulgarian"},      LanguageName{"ca", "Catalan"},
    LanguageName{"zh", "Chinese"},        LanguageName{"cs", "Czech"},
    LanguageName{"da", "Danish"},         LanguageName{"nl", "Dutch"},
    LanguageName{"en", "English"},        LanguageName{"et", "Estonian"},
    LanguageName{"fo", "Faroese"},        LanguageName{"fi", "Finnish"},
    LanguageName{"fr", "French"},         LanguageName{"de", "German"},
    LanguageName{"el", "Greek"},          LanguageName{"he", "Hebrew"},
    LanguageName{"hu", "Hungarian"},      LanguageName{"is", "Icelandic"},
    LanguageName{"id", "Indonesian"},     LanguageName{"it", "Italian"},
    LanguageName{"ja", "Japanese"},       LanguageName{"ko", "Korean"},
    LanguageName{"lv", "Latvian"},        LanguageName{"lt", "Lithuanian"},
    LanguageName{"no", "Norwegian"},      LanguageName{"nb", "Norwegian"},
    LanguageName{"nn", "Norwegian"},      LanguageName{"pl", "Polish"},
    LanguageName{"pt", "Portuguese"},     LanguageName{"ro", "Romanian"},
    LanguageName{"ru", "Russian"},        LanguageName{"sr", "Serbo-Croatian"},
    LanguageName{"hr", "Serbo-Croatian"}, LanguageName{"bs", "Serbo-Croatian"},
    LanguageName{"sk", "Slovak"},         LanguageName{"sl", "Slovenian"},
    LanguageName{"es", "Spanish"},        LanguageName{"sv", "Swedish"},
    LanguageName{"th", "Thai"},           LanguageName{"tr", "Turkish"},
    LanguageName{"uk", "Ukrainian"},      LanguageName{"vi", "Vietnamese"}};

std::string Device::Language() {
  if (!ChosenLanguage->empty()) return ChosenLanguage;
  std::unique_ptr<SDL_Locale, void (*)(void*)> preferred(SDL_GetPreferredLocales(), SDL_free);
  if (!preferred || !preferred->language) return "Unknown";
  std::string_view code = preferred->language,
                   country = preferred->country ? preferred->country : "";
  if (code == "zh" && !country.empty())
    return country == "CN" || country == "SG" ? "Chinese Simplified" : "Chinese Traditional";
  for (auto& language : languages) {
    if (language.code == code) return std::string(language.name);
  }
  return "Unknown";
}

void Device::Open(const std::string& address) {
  bool isWeb = address.starts_with("https://") || address.starts_with("http://");
  if (!isWeb) return Log::Warning("Only web addresses can be opened: " + address);
  if (*Opener) return Opener(address);
  if (SDL_OpenURL(address.c_str()) != 0)
    Log::Error("Cannot open " + address + ": " + SDL_GetError());
}

// For runs without a window, which have no clipboard.
static Global<std::string> ownClipboard;

std::string Device::Clipboard() {
  if (!SDL_WasInit(SDL_INIT_VIDEO)) return ownClipboard;
  std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  return Utf8::Clean(text ? text.get() : "");
}

void Device::SetClipboard(const std::string& text) {
  ownClipboard = text;
  if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}
