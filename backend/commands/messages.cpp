// The inbox.
#include "backend/Commands.h"
#include "backend/Inbox.h"
#include "backend/Ledger.h"
#include "backend/Tournament.h"
#include "base/Json.h"

namespace backend {
// No id comes twice, so that a late command never meets another message than it meant.
Row& Inbox::Deliver(Rows& rows, int64_t user, int64_t messageTemplate, const Map& vars) {
  const int64_t id = rows.row(player(user), "personal").add("last_message", 1).whole("last_message");
  Row& message = rows.row(player(user), "messages", std::to_string(id));
  message.set("sender", -1).set("sender_name", "Pellorin").set("p2p", 0).set("folder", 0);
  message.set("body", std::to_string(messageTemplate)).set("vars", Json::Write(vars));
  return message.set("send_time", World::Now()).set("read_time", 0).set("attachment", "[]").set("att_opened", 0);
}

namespace {
Row& namedMessage(Call& call) { return call.mine("messages", std::to_string(call.whole("messageId"))); }

int syncMessages(Call& call) {
  Tournament::Settle(call);
  call.rows.showAll(player(call.user), "messages");
  return Done;
}

int openAttachment(Call& call) {
  Row& message = namedMessage(call);
  if (!message.exists() || message.whole("att_opened")) return Refused;
  message.set("att_opened", 1);
  call.reply.set("paid", Ledger(call).grant(message["attachment"]));
  return Done;
}

int deleteMessage(Call& call) {
  if (!namedMessage(call).exists()) return Refused;
  call.rows.remove(namedMessage(call));
  return Done;
}

const Commands messages{
    {"MessagesSync", {}, syncMessages},
    {"MessageOpenAttachment", {whole("messageId", 1)}, openAttachment},
    {"MessageDelete", {whole("messageId", 1)}, deleteMessage},
};
}  // namespace
}  // namespace backend
