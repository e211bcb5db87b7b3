#pragma once
#include <string>

#include "base/Global.h"
#include "base/Value.h"

// The client's event log. Records wait here until a request to the server takes them along.
class BigData {
 public:
  enum class Log_type { QA, Metrics, Client, Vortels };

  static void Log(const std::string& eventType, const Map& data);
  static bool HasPendingEvents() { return !_Events->empty(); }
  static List PopEvents();

 private:
  static inline Global<List> _Events;
};

class BigDataHelpers {
 public:
  // Keeps only the event types that the setting "BigData_logs" lists, and none on a desktop.
  static void BigDataLog(BigData::Log_type logType, const std::string& eventType,
                         const std::string& suffix, Map data = {});
};
