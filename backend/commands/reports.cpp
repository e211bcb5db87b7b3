// What the client reports about itself: kept for whoever looks after the game, never shown to
// players.
#include "backend/Commands.h"
#include "base/Json.h"

namespace backend {
namespace {
int keep(Call& call) {
  call.world.log(call.user, call.form["c"].text(), Json::Write(call.fields));
  return Done;
}

int nothing(Call&) { return Done; }

const Commands reports{
    {"EmptyRequest", {}, nothing, Command::Open},  // exists to carry the client's event log
    {"Null", {}, nothing, Command::Open},
    {"LogRunParameters", {json("runParameters", 10000), line("device", 30)}, keep},
    {"LogAdvertisingId", {line("adId", 100)}, keep},
    {"InstallAttributionMap", {line("attributionId", 200)}, keep},
    {"ErrorLog",
     {text("command", 50000), whole("value"), json("details", 100000)},
     keep,
     Command::Open},
    {"TutorialStep", {line("tutorial", 100), whole("step"), whole("variant")}, keep},
    {"VideoAdPlayed", {whole("placementId", 1)}, keep},
    {"VideoAdViewLog", {line("provider", 100), line("distro", 30)}, keep},
    {"TermsPrompted", {}, keep},
    {"StatsReportSocketNC", {}, keep},
    {"StatsReportSocketDC", {line("reason", 200)}, keep},
};
}  // namespace
}  // namespace backend
