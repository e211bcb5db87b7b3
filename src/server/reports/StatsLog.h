#pragma once
#include <string>

#include "base/Global.h"
#include "base/Value.h"

// Names of things that happened, counted by the server. They travel like the records of BigData.
class StatsLog {
 public:
  // Only those that the setting "client_stats_allowed" lists.
  static void Log(const std::string& statName);
  static bool HasPendingStats() { return !_Stats->empty(); }
  static List PopEvents();

 private:
  static inline Global<List> _Stats;
  static inline Global<Value> _StatValues;
};
