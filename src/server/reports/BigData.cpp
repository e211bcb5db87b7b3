#include "server/reports/BigData.h"

#include <algorithm>
#include <array>

#include "base/Json.h"
#include "core/helpers/SettingHelpers.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/start/Config.h"

void BigData::Log(const std::string& eventType, const Map& data) {
  _Events->push_back(Map{{"_type", eventType}, {"data", Json::Write(data)}});
  if (ServerRequest::QueueIsEmpty()) ServerBase::EmptyRequest();
}

List BigData::PopEvents() { return std::exchange(_Events.get(), {}); }

static bool isWanted(BigData::Log_type logType, const std::string& eventType) {
  static constexpr std::array names{"QA", "Metrics", "Client", "Vortels"};
  const Value setting = SettingHelpers::settingJson("BigData_logs");
  const List& wanted = setting[names[size_t(logType)]].list();
  return std::find(wanted.begin(), wanted.end(), Value(eventType)) != wanted.end();
}

void BigDataHelpers::BigDataLog(BigData::Log_type logType, const std::string& eventType,
                                const std::string& suffix, Map data) {
  if (Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::Editor) return;
  if (!isWanted(logType, eventType)) return;
  data.set("distro", Config::HardwareName());
  data.set("build", Config::FullVersion());
  PlatformHelpers::Log(eventType + " " + suffix);
  BigData::Log(eventType + "_" + suffix, data);
}
