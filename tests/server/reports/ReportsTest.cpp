#include "base/Digest.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "data/tables/TypeSelect.h"
#include "engine/system/Device.h"
#include "server/commands/ServerBase.h"
#include "server/reports/BigData.h"
#include "server/reports/ErrorReporting.h"
#include "server/reports/StatsLog.h"
#include "support/Stage.h"

namespace {
using Texts = std::vector<std::string>;

void settings(const Map& values) {
  Map rows;
  for (auto [name, value] : values)
    rows.set(std::to_string(rows.size() + 1),
             Map{{"id", int(rows.size() + 1)}, {"name", name}, {"value", Json::Write(value)}});
  TypeSelect::Register(std::make_shared<TypeTable>("settings", rows));
}

Texts reported(const FakeServer& server) {
  Texts commands;
  for (const auto& form : server.forms) {
    const Value members =
        form.command == "Batch" ? *Json::Read(form.fields["batches"].text()) : List{form.fields};
    for (const Value& member : members.list()) commands.emplace_back(member["command"].text());
  }
  return commands;
}

TEST(ReportsTest, ErrorsReachTheServerOnce) {
  Stage stage;
  settings({{"ignored_errors", List{"harmless"}}});
  stage.expectError("");
  ErrorReporting::Initialize();
  for (int i = 0; i < 12; ++i) Log::Warning("line " + std::to_string(i));
  for (const char* error : {"A", "A", "B", "A", "quite harmless"}) {
    Log::Error(error);
    stage.frame(2);
  }
  EXPECT_EQ(reported(stage.server()), (Texts{"[C] A", "[C] B", "[C] A"}));
  Value details = *Json::Read(stage.server().sent("ErrorLog")["details"].text());
  EXPECT_EQ(details["condition"], "A");
  EXPECT_EQ(details["_game"], "pellorin");
  EXPECT_EQ(details["context"], "none");
  const Value history = *Json::Read(details["logHistory"].text());
  EXPECT_EQ(history.size(), 10u);
  EXPECT_EQ(history.at(0), "line 2");

  for (int i = 0; i < 9; ++i)
    ErrorReporting::ErrorOccured("C" + std::to_string(i), Log::Level::Error, 4, "", {});
  stage.frame(30);
  EXPECT_EQ(reported(stage.server()).size(), 10u) << "Ten per screen";
  Game::OnContextChange(nullptr, nullptr);
  ErrorReporting::ErrorOccured("NullReferenceException", Log::Level::Exception, -1, "first\nsecond",
                               {});
  stage.frame(2);
  EXPECT_EQ(reported(stage.server()).back(), "[C] [NR]first");

  EXPECT_LT(Json::Write(ErrorReporting::Diagnosis({{"long", std::string(20000, 'x')}})).size(),
            23000u);
}

TEST(ReportsTest, EventsOfInterestTravelWithCommands) {
  for (const char* platform : {"", "android"}) {
    Stage stage;
    if (*platform) Device::ActAs(platform);
    settings({{"BigData_logs", Map()}});
    BigDataHelpers::BigDataLog(BigData::Log_type::QA, "bootstrap", "before");
    settings({{"BigData_logs", Map{{"QA", List{"bootstrap"}}}},
              {"client_stats_allowed", Map{{"Stat", List{"wins"}}}}});
    BigDataHelpers::BigDataLog(BigData::Log_type::QA, "bootstrap", "getme_1");
    BigDataHelpers::BigDataLog(BigData::Log_type::Client, "bootstrap", "getme_1");
    StatsLog::Log("wins");
    StatsLog::Log("losses");
    ServerBase::LangSet("en");
    stage.frame(4);
    const Map& fields = stage.server().sent("LangSet");
    auto unpacked = [&](const char* field) {
      return Digest::FromBase64(fields[field].text()).value_or("");
    };
    EXPECT_EQ(unpacked("_stats"), R"(["wins"])");
    EXPECT_EQ(
        unpacked("_bd"),
        *platform
            ? R"([{"_type":"bootstrap_getme_1","data":"{\"distro\":\"Android\",\"build\":\"1.1.3\"}"}])"
            : "");
  }
}
}  // namespace
