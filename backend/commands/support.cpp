// Letters to whoever looks after the game, who reads them in the table "tickets".
#include "backend/Commands.h"
#include "base/Json.h"

namespace backend {
namespace {
// Who has not signed in is known by his address.
bool mayWrite(Call& call) {
  constexpr int inADay = 20;
  constexpr double pause = 86400 / inADay;
  if (call.user) return call.keepsPace("ticket", inADay, pause);
  return call.world.patience.allows("ticket at " + call.address, inADay, pause, double(call.now));
}

int keepLetter(Call& call) {
  if (!mayWrite(call)) return Refused;
  call.world.database.run("INSERT INTO tickets (time, user, fields) VALUES (?, ?, ?)",
                          {call.now, call.user, Json::Write(call.fields)});
  return Done;
}

int writeToSupport(Call& call) {
  if (call.text("message").empty() || call.text("replyEmail").find('@') == std::string::npos)
    return Refused;
  return keepLetter(call);
}

int createTicket(Call& call) {
  const bool known =
      !call.world.tables.row("support_categories", call.whole("supportCategoryTypeId")).empty();
  return known ? writeToSupport(call) : Refused;
}

int reportUser(Call& call) {
  const bool exists = call.rows.row(player(call.whole("otherUser")), "users").exists();
  return exists ? keepLetter(call) : Refused;
}

// With the message itself: the player may delete his.
int reportMessage(Call& call) {
  const Row& message = call.mine("messages", std::to_string(call.whole("messageId")));
  if (!message.exists()) return Refused;
  for (auto column : {"sender", "body"}) call.fields.set(column, message[column]);
  return keepLetter(call);
}

// The first two also before sign-in: who cannot get in needs help most.
const Commands support{
    {"SupportTicketCreate",
     {whole("supportCategoryTypeId"), line("subject", 200), text("message", 5000),
      line("replyEmail", 200), whole("reportedId", -1), line("name", 100), line("platform", 30),
      line("device", 200), line("version", 20), line("operatingSystem", 200)},
     createTicket,
     Command::Open},
    {"SendSupportEmail",
     {line("title", 200), line("type", 100), text("message", 5000), line("replyEmail", 200),
      line("name", 100), line("platform", 30), line("device", 200), line("version", 20)},
     writeToSupport,
     Command::Open},
    {"UserReport",
     {whole("otherUser", 1), line("gameName", 100), text("messageReason", 1000)},
     reportUser},
    {"MessageReport",
     {whole("messageId", 1), line("gameName", 100), text("messageReason", 1000)},
     reportMessage},
};
}  // namespace
}  // namespace backend
