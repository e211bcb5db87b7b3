#pragma once
#include <string>

#include "engine/system/Log.h"
#include "engine/values/Value.h"

// Reports what goes wrong on this device to the server: at most ten errors per screen, none twice in a row.
class ErrorReporting {
 public:
  static void Initialize();  // from here on every error line of the log is reported
  static void ErrorOccured(const std::string& condition, Log::Level type, int errorCode, const std::string& stackTrace,
                           Map data = {});
  static List LogHistory() { return _LogHistory; }  // the last ten lines that were no errors

 private:
  static inline Global<int> _ErrorCount{0};
  static inline Global<std::string> _LastError;
  static inline Global<List> _LogHistory;
};
