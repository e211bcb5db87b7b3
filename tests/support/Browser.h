#pragma once
#include <memory>

#include "base/Files.h"
#include "base/Value.h"

// A real browser under remote control, with the window of a phone. It is Chromium, or what PHONE
// names: firefox or webkit (Safari's engine). Those need a screen, which they get in memory.
class Browser {
 public:
  // What WebDriver calls it over HTTP, and what Firefox itself understands.
  struct Command {
    const char *method, *path, *name;
  };
  static constexpr Command Navigate{"POST", "/url", "WebDriver:Navigate"};
  static constexpr Command Run{"POST", "/execute/sync", "WebDriver:ExecuteScript"};
  static constexpr Command RunUntilDone{"POST", "/execute/async", "WebDriver:ExecuteAsyncScript"};
  static constexpr Command TakePicture{"GET", "/screenshot", "WebDriver:TakeScreenshot"};
  static constexpr Command Act{"POST", "/actions", "WebDriver:PerformActions"};
  static constexpr Command SetPatience{"POST", "/timeouts", "WebDriver:SetTimeouts"};
  static constexpr Command SetWindow{"POST", "/window/rect", "WebDriver:SetWindowRect"};

  // What it keeps from visit to visit.
  static std::unique_ptr<Browser> Open(const Files::Path& profile);
  static std::string Packages();  // Debian's, that the one in use needs
  virtual ~Browser() = default;
  // Throws what the browser refuses.
  virtual Value tell(const Command& command, const Map& parameters = {}) = 0;
};
