#pragma once
#include <string>

#include "base/Value.h"
#include "server/transport/ServerRequest.h"
#include "services/Haptics.h"

// The device, its services, and what the player has agreed to.
class PlatformHelpers {
 public:
  static bool ConnectionAvailable();  // somebody is signed in; says nothing about the network
  static bool InternetAvailable();
  static bool isDesktop();
  static bool isIPad() { return false; }

  static bool VibrateEnabled();
  static void SetVibrateEnabled(bool enabled);
  static void Vibrate(Haptics::Type type);

  static void OpenUrl(const std::string& url);
  static void OpenAppStore();  // at this game
  static void NativeShare(const std::string& message);
  static void TakeSSAndShare();  // a picture of the screen

  static void AttributionEvent(const std::string& token);
  static void AttributionRevenueEvent(double revenue, const std::string& currency,
                                      const std::string& transactionId);
  static void LogFacebookTutorialEvent(const std::string& contentData, Map parameters = {});
  static void LogFacebookLevelEvent(int level, Map parameters = {});

  // Only for players who are developers and want to see it.
  static void Log(const std::string& message);
  static void LogLongString(const std::string& text);
  static std::string ToFirebaseSafeName(const std::string& name);

  // Says what it brought, or why it brings nothing; ModalBonusCode does so.
  static inline void (*ApplyBonusCode)(const std::string& code,
                                       ServerRequest::Callback callback) = nullptr;

  static bool RequiresPrompt();  // the law asks for the player's consent where the device is
  static bool AcceptedTerms();   // in their present version
  static bool AdvertisingDisabled();
};
