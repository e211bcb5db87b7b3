#include "server/reports/StatsLog.h"

#include <algorithm>

#include "core/helpers/SettingHelpers.h"

void StatsLog::Log(const std::string& statName) {
  if (_StatValues->isNone())
    _StatValues = SettingHelpers::settingJson("client_stats_allowed")["Stat"];
  const List& allowed = _StatValues->list();
  if (std::find(allowed.begin(), allowed.end(), Value(statName)) != allowed.end())
    _Stats->push_back(statName);
}

List StatsLog::PopEvents() { return std::exchange(_Stats.get(), {}); }
