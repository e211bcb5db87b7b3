// What every start of the client asks for.
#include "backend/Commands.h"
#include "backend/events/Tournament.h"
#include "backend/people/Club.h"
#include "base/Digest.h"
#include "base/Json.h"

namespace backend {
namespace {
int typesGetCachable(Call& call) {
  for (auto [type, rowSets] : call.world.objects) {
    call.instructions.push_back(Map{{"0", "ObjDef"},
                                    {"object", type},
                                    {"rowSets", rowSets},
                                    {"columns", call.world.columns.of(type)}});
  }
  call.instructions.push_back(Map{{"0", "DeviceObjDef"},
                                  {"object", "user"},
                                  {"rowSets", Map{{"users", List()}, {"personal", List()}}}});
  for (auto& table : call.world.tables.newerThan(call.form)) call.instructions.push_back(table);
  call.reply.set("hashes", call.world.tables.hashes());
  return Done;
}

// One row alone, for a client that misses it.
int typesRequest(Call& call) {
  const std::string id = std::to_string(call.whole("typeId"));
  const Value row = call.world.tables.sent(call.text("table"))[id];
  if (row.isNone()) return Refused;
  call.instructions.push_back(
      Map{{"0", "TypeAppend"}, {"table", call["table"]}, {"data", Map{{id, row}}}});
  return Done;
}

// The texts of all languages stand in one table, which goes out when the client's is another.
int localizationTranslations(Call& call) {
  constexpr const char* table = "localizations";
  if (call.world.tables.hashes()[table] != call["hash"])
    call.instructions.push_back(
        Map{{"0", "TypeSet"}, {"table", table}, {"data", call.world.tables.sent(table)}});
  return Done;
}

int logSession(Call& call) {
  // The first session reads as 0: it counts those before this one.
  Row& sessions = call.mine("stats", "sessions");
  sessions.set("c", sessions.exists() ? sessions.whole("c") + 1 : 0);
  const bool onPhone = call["distro"] == "GooglePlay" || call["distro"] == "AppleAppStore";
  call.mine("stats", onPhone ? "mobile_sessions" : "desktop_sessions").add("c", 1);
  call.world.log(call.user, "session", Json::Write(call.fields));
  return Done;
}

int getMe(Call& call) {
  Tournament::Settle(call);
  for (auto [set, keys] : call.world.objects["user"].map())
    call.rows.showAll(player(call.user), set);
  if (auto club = Club::Of(call)) club->showToMember();
  return Done;
}

// The player's keys to other platforms. None of those is asked from here, so nothing is kept.
int saveKeys(Call& call) {
  const auto keys = Json::Read(Digest::FromBase64(call.text("payload")).value_or(""));
  return keys && keys->isMap() ? Done : BadField;
}

int clearCache(Call& call) {
  call.mine("personal").set("version", call["version"]).set("last_cleared_cache", call.now);
  return Done;
}

const Commands start{
    {"TypesGetCachable", {}, typesGetCachable, Command::Open},
    {"TypesRequest", {line("table", 40), whole("typeId")}, typesRequest, Command::Open},
    {"LocalizationTranslations", {line("hash", 32)}, localizationTranslations},
    {"LogSession",
     {line("distro", 30), line("lang", 10), number("latency"), whole("notif"), line("source", 200)},
     logSession},
    {"GetMe", {}, getMe, Command::Look},
    {"PESaveKeys", {text("payload", 20000)}, saveKeys},
    {"ClearCache", {line("version", 20)}, clearCache},
};
}  // namespace
}  // namespace backend
