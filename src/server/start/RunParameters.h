#pragma once
#include <functional>
#include <optional>
#include <string>

#include "base/Event.h"
#include "base/Global.h"
#include "base/Value.h"

// What the app was launched with: by the link or the notification that opened it.
class RunParameters {
 public:
  static inline Global<Event<const Map&>> OnRealTimeParams;  // those that arrive while the app runs

  static void Initialize(std::function<void()> callback);  // gathers them, once
  // None when it was not given.
  static std::optional<std::string> LaunchParam(std::string_view key);

  static Map ReadLink(std::string_view address);   // "scheme://key/value/key/value"
  static Map ReadQuery(std::string_view address);  // "...?key=value&key=value"

  static void InitTestParams();          // adds Config::TestLaunchParams
  static void InitTestParamsRealTime();  // Config::TestRealTimeParams arrive five seconds later

 private:
  static void addLaunchParams(const Map& parameters);
  static void readAppLink();
  static void allDone();
  static void watch();

  static inline Global<Map> _LaunchParams;
  static inline Global<bool> _Initialized{false};
  static inline Global<std::function<void()>> _Callback;
};
