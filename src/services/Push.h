#pragma once
#include <functional>
#include <memory>
#include <string>

#include "base/Global.h"
#include "base/Value.h"

// Push notifications of the operating system.
class Push {
 public:
  struct Notification {
    std::string title, body;
    Map data;  // what the sender put into it for the app
  };
  enum class Permission { NotDetermined, Denied, Authorised, Other };
  using Handler = std::function<void(const Notification&)>;

  // A file with the notification that starts the app, for the local version.
  static inline Global<std::string> OpenedBy;

  static std::shared_ptr<Push> Local();
  virtual ~Push() = default;

  // opened: by the player, also the one that started the app; received: while the app runs.
  virtual void start(const std::string& app, const std::string& sender, Handler opened,
                     Handler received) = 0;
  virtual void ids(
      std::function<void(const std::string& player, const std::string& token)> answer) = 0;
  virtual Permission state() = 0;
  virtual bool askedBefore() = 0;
  virtual void ask(std::function<void(bool)> answer) = 0;
  virtual void consent(bool given) = 0;
  virtual void logOff() = 0;  // the service's own log lines
};
