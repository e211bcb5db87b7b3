#pragma once
#include <functional>
#include <optional>
#include <string>

#include "base/Event.h"
#include "base/Global.h"
#include "services/Push.h"

// Push notifications. The one that launched the app gives its data to the launch parameters; those
// that the player opens later are raised as events.
class NotificationWrapper {
 public:
  static inline Global<Event<const Push::Notification&>> OnNotificationOpened;
  // While the app runs.
  static inline Global<Event<const Push::Notification&>> OnNotificationReceived;
  static inline Global<Event<const std::string& /*playerId*/, const std::string& /*pushToken*/>>
      OnRegisteredForNotifications;

  // Starts the service once; always calls back before it returns.
  static void Initialize(std::function<void()> callback);
  static Push::Permission GetPermissionState();
  static void PromptForPermission(std::function<void(bool)> response);
  static void ProvideConsent(bool consent);

  static inline Global<std::optional<Push::Notification>> LaunchNotification;
  static inline Global<int> LaunchNotifType{0};
  static inline Global<std::string> PlayerId, PushToken;  // "" until the service has told them

 private:
  static void GotPushIds(const std::string& playerId, const std::string& pushToken);
  static void NotificationOpened(const Push::Notification& notification);

  static inline Global<bool> _Initialized{false};
  static inline Global<double> _PushInitTime{0.0};
};
