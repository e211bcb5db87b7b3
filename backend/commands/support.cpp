// Letters to whoever looks after the game, who reads them in the table "tickets".
#include "backend/Commands.h"
#include "base/Json.h"

namespace backend {
namespace {
// Also before sign-in: who cannot get in needs help most.
int createTicket(Call& call) {
  constexpr int64_t mostInADay = 20;
  if (call.world.tables.row("support_categories", call.whole("supportCategoryTypeId")).empty()) return Refused;
  if (call.text("message").empty() || call.text("replyEmail").find('@') == std::string::npos) return Refused;
  Database& database = call.world.database;
  auto today = database.run("SELECT count(*) FROM tickets WHERE user = ? AND time > ?", {call.user, call.now - 86400});
  if (today[0][0].toLong() >= mostInADay) return Refused;
  database.run("INSERT INTO tickets (time, user, fields) VALUES (?, ?, ?)",
               {call.now, call.user, Json::Write(call.fields)});
  return Done;
}

const Commands support{
    {"SupportTicketCreate",
     {whole("supportCategoryTypeId"), line("subject", 200), text("message", 5000), line("replyEmail", 200),
      whole("reportedId", -1), line("name", 100), line("platform", 30), line("device", 200), line("version", 20),
      line("operatingSystem", 200)},
     createTicket,
     true},
};
}  // namespace
}  // namespace backend
