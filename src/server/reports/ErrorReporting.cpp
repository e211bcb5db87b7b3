#include "server/reports/ErrorReporting.h"

#include <boost/core/demangle.hpp>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Json.h"
#include "core/helpers/SettingHelpers.h"
#include "core/machines/MonoStateMachine.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Scene.h"
#include "engine/system/Device.h"
#include "engine/ui/Canvas.h"
#include "server/commands/ServerBase.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"

constexpr int mostErrors = 10;                       // per screen
constexpr size_t mostLines = 10, mostBytes = 20480;  // of the log, and of a report

void ErrorReporting::Initialize() {
  Log::Added->listen(nullptr, [](const std::string& text, const std::string& stack,
                                 Log::Level level) { ErrorOccured(text, level, -1, stack); });
  Game::OnContextChange->listen(nullptr, [](Node*, Node*) { _ErrorCount = 0; });
}

static bool isIgnored(const std::string& condition) {
  for (const Value& part : SettingHelpers::settingList("ignored_errors"))
    if (condition.find(part.text()) != std::string::npos) return true;
  return false;
}

void ErrorReporting::ErrorOccured(const std::string& condition, Log::Level type, int errorCode,
                                  const std::string& stackTrace, Map data) {
  if (type < Log::Level::Error) {
    _LogHistory->push_back(condition);
    if (_LogHistory->size() > mostLines) _LogHistory->erase(_LogHistory->begin());
    return;
  }
  const std::string typeName = type == Log::Level::Error ? "Error" : "Exception";
  std::string fingerprint = Digest::Md5(condition + stackTrace + typeName);
  if (_ErrorCount >= mostErrors || fingerprint == _LastError.get() || isIgnored(condition)) return;
  ++_ErrorCount.get();
  _LastError = fingerprint;

  data.set("condition", condition);
  data.set("stackTrace", stackTrace);
  data.set("type", typeName);
  bool saysLittle = condition.find("NullReferenceException") != std::string::npos;
  ServerBase::ErrorLog(
      "[C] " + (saysLittle ? "[NR]" + stackTrace.substr(0, stackTrace.find('\n')) : condition),
      errorCode, data);
}

// --- Diagnosis ---

static Value treeBelow(const Node& node) {
  if (!node.count()) return "";
  Map children;
  for (size_t i = 0; i < size_t(node.count()); ++i)
    children.set(node.child(i)->name, treeBelow(*node.child(i)));
  return children;
}

static std::string packed(const Map& map) { return Digest::Base64(Json::Write(map)); }

static std::string hierarchy() {
  Map canvases;
  for (const Canvas* canvas : Scene::All<Canvas>())
    canvases.set(canvas->node().name, treeBelow(canvas->node()));
  return packed(canvases);
}

static std::string machines() {
  Map states;
  for (const MonoStateMachine* machine : Scene::All<MonoStateMachine>()) {
    const auto* state = machine->state();
    states.set(machine->node().name + ":" + machine->info().name + ":" + machine->node().path(),
               state ? boost::core::demangle(typeid(*state).name()) : "none");
  }
  return packed(states);
}

static int sessionCount() {
  return Game::Me && Game::Me->has("stats") ? Game::Me->statistic("sessions") : 0;
}

Map ErrorReporting::Diagnosis(Map details) {
  const Ref<Node> context = Game::Context();
  const std::pair<const char*, Value> facts[] = {
      {"distro", Config::DistributionName()},
      {"platform", Config::HardwareName()},
      {"context", context ? context->name : "none"},
      {"heirarchy", hierarchy()},
      {"machines", machines()},
      {"_battery", Device::Battery()},
      {"_batteryStatus", Device::BatteryState()},
      {"_deviceModel", Device::Model()},
      {"_deviceName", Device::Name()},
      {"_deviceType", Device::Type()},
      {"_operatingSystem", Device::System()},
      {"_memory", Device::Memory()},
      {"_version", std::to_string(Config::Version) + "." + std::to_string(Config::SubVersion)},
      {"_build", std::to_string(Config::Build)},
      {"_appTime", Clock::App().real},
      {"_localTime", ServerTime::Now()},
      {"_game", "pellorin"},
      {"_session", sessionCount()},
      {"_systemStackTrace", Log::StackTrace()},
      {"logHistory", Json::Write(_LogHistory.get())},
  };
  for (const auto& [name, value] : facts) details.set(name, value);
  if (!details.has("stackTrace")) details.set("stackTrace", details["_systemStackTrace"]);
  for (const char* largest : {"machines", "logHistory"})
    if (Json::Write(details).size() > mostBytes) details.remove(largest);
  return details;
}
