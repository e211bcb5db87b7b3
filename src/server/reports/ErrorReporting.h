#pragma once
#include <string>

#include "base/Log.h"
#include "base/Value.h"

// Reports what goes wrong on this device to the server: at most ten errors per screen, none twice
// in a row.
class ErrorReporting {
 public:
  static void Initialize();  // from here on the log's errors are reported
  static void ErrorOccured(const std::string& condition, Log::Level type, int errorCode,
                           const std::string& stackTrace, Map data = {});

  // The details, completed with what helps to understand an error: screen, device, recent log
  // lines. Long parts are left out when it would grow too large.
  static Map Diagnosis(Map details);
  static const List& LogHistory() { return _LogHistory.get(); }

 private:
  static inline Global<int> _ErrorCount{0};
  static inline Global<std::string> _LastError;
  static inline Global<List> _LogHistory;  // the last lines that were no errors
};
