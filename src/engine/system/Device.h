#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "base/Global.h"

// What the app asks about the machine it runs on. What the system does not tell
// is "unknown", 0 or -1.
class Device {
 public:
  enum class Kind { Desktop, Android, IPhone, Browser, Windows };

  static inline Global<Kind> Platform{Kind::Desktop};
  // "android" or "iphone": the whole app believes it. False for other names.
  static bool ActAs(std::string_view name);
  static bool InEditor() { return Platform == Kind::Desktop; }
  static bool IsHandheld();  // a phone or a tablet: worked with fingers

  // Made at the first start and kept in the data folder, so another folder is another player.
  static std::string Id();
  static inline Global<bool> Online{true};

  static std::string Model();
  static std::string Name();
  static std::string Type();  // "Desktop" or "Handheld"
  static std::string System();
  static int Memory();                // in megabytes
  static float Battery();             // 0 to 1
  static std::string BatteryState();  // "Charging", "Discharging", "Full", "NotCharging"

  static std::string Language();                     // one of 42 English names, else "Unknown"
  static inline Global<std::string> ChosenLanguage;  // when set, the answer of Language()

  static void Open(const std::string& address);  // by the system, and only http and https
  // When set, it opens in the system's place.
  static inline Global<std::function<void(const std::string& address)>> Opener;

  static std::string Clipboard();
  static void SetClipboard(const std::string& text);
};
