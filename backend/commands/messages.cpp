// The inbox.
#include "backend/Commands.h"
#include "backend/events/Tournament.h"
#include "backend/people/Bond.h"
#include "backend/people/Inbox.h"
#include "backend/store/Ledger.h"
#include "backend/store/Samples.h"
#include "base/Json.h"
#include "base/Utf8.h"

namespace backend {
// Of those that he is done with, the latest.
static void forgetOld(Rows& rows, int64_t user, int64_t latest) {
  constexpr int64_t kept = 200;
  for (Row* message : rows.all(player(user), "messages")) {
    const bool isOpened = message->whole("att_opened") || message->text("attachment") == "[]";
    if (message->whole("read_time") && isOpened && message->whole("id") <= latest - kept)
      rows.remove(*message);
  }
}

// No id comes twice, so that a late command never meets another message than it meant.
Row& Inbox::Deliver(Rows& rows, int64_t user, int64_t messageTemplate, const Map& vars) {
  const int64_t id =
      rows.row(player(user), "personal").add("last_message", 1).whole("last_message");
  if (id % 50 == 0) forgetOld(rows, user, id);
  Row& message = rows.row(player(user), "messages", std::to_string(id));
  message.set("sender", -1).set("sender_name", "Pellorin").set("p2p", 0).set("folder", 0);
  message.set("body", std::to_string(messageTemplate)).set("vars", Json::Write(vars));
  return message.set("send_time", World::Now())
      .set("read_time", 0)
      .set("attachment", "[]")
      .set("att_opened", 0);
}

bool Inbox::IsFullOfStrangers(Rows& rows, int64_t user) {
  constexpr int most = 30;
  int letters = 0;
  for (const Row* message : rows.all(player(user), "messages")) {
    const int64_t sender = message->whole("sender");
    letters += sender > 0 && !message->whole("read_time") &&
               bondBetween(rows, user, sender) == Bond::Strangers;
  }
  return letters >= most;
}

namespace {
Row& namedMessage(Call& call) {
  return call.mine("messages", std::to_string(call.whole("messageId")));
}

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

int markRead(Call& call) {
  constexpr int64_t allFolders = -1;
  const int64_t folder = call.whole("folderId");
  for (Row* message : call.rows.all(player(call.user), "messages")) {
    if (!message->whole("read_time") &&
        (folder == allFolders || message->whole("folder") == folder))
      message->set("read_time", call.now);
  }
  return Done;
}

// --- From player to player ---

// Not across a block, and nobody fills another's inbox alone. Strangers do not even together, and
// write to so many people at once, then to one a minute.
bool mayWriteTo(Call& call, int64_t recipient) {
  constexpr int mostUnread = 30, mostOfAStranger = 10, mostStrangersAtOnce = 10;
  if (recipient == call.user || !call.rows.row(player(recipient), "users").exists()) return false;
  const Bond bond = bondBetween(call.rows, call.user, recipient);
  if (bond == Bond::Blocked) return false;
  // Computer players never read, so what they have goes when more comes.
  if (Samples::IsInhabitant(recipient))
    for (Row* old : call.rows.all(player(recipient), "messages")) call.rows.remove(*old);
  int fromMe = 0;
  for (const Row* message : call.rows.all(player(recipient), "messages"))
    fromMe += message->whole("sender") == call.user && !message->whole("read_time");
  if (bond == Bond::Known) return fromMe < mostUnread;
  return fromMe < mostOfAStranger && !Inbox::IsFullOfStrangers(call.rows, recipient) &&
         call.keepsPace("letter", mostStrangersAtOnce, 60);
}

Row& postTo(Call& call, int64_t recipient, int64_t messageTemplate = 0, const Map& vars = {}) {
  Row& message = Inbox::Deliver(call.rows, recipient, messageTemplate, vars);
  return message.set("sender", call.user).set("sender_name", call.mine("users")["name"]);
}

// A letter of line breaks would push all others out of sight.
std::string withFewLines(std::string text) {
  int breaksLeft = 5;
  for (char& c : text) {
    if (c == '\n' && --breaksLeft < 0) c = ' ';
  }
  return text;
}

int composeMessage(Call& call) {
  const int64_t recipient = call.whole("userId");
  const std::string text = withFewLines(Utf8::Trim(call.text("message")));
  const auto longest =
      size_t(call.world.tables.setting("message_p2p_max_length").toLong().value_or(0));
  if (text.empty() || Utf8::Length(text) > longest || !mayWriteTo(call, recipient)) return Refused;
  Row& message = postTo(call, recipient).set("p2p", 1).set("body", text);
  const Row& answered = call.mine("messages", std::to_string(call.whole("replyTo")));
  if (answered.whole("p2p") && answered.whole("sender") == recipient)
    message.set("reply", answered["body"]);
  return Done;
}

int callOnline(Call& call) {
  constexpr int64_t callLetter = 12;  // of "message_templates"
  const int64_t recipient = call.whole("userId");
  if (!mayWriteTo(call, recipient)) return Refused;
  for (const Row* letter : call.rows.all(player(recipient), "messages"))
    if (letter->whole("sender") == call.user && letter->whole("body") == callLetter &&
        !letter->whole("p2p") && !letter->whole("read_time"))
      return Done;  // one that he has yet to read is enough
  postTo(call, recipient, callLetter, {{"name", call.mine("users")["name"]}});
  return Done;
}

int sendGift(Call& call) {
  constexpr int enoughForToday = -2;
  constexpr int64_t pieceLetter = 4, tileLetter = 5;  // of "message_templates"
  const TableRow kind = call.world.tables.row("gifting", call.whole("giftingType"));
  const int64_t recipient = call.whole("recipient");
  if (kind.empty() || !mayWriteTo(call, recipient)) return Refused;
  if (!call.isAmongTodays("gifted_" + *kind["id"].toText(), *kind["max_daily"].toLong()))
    return enoughForToday;
  const std::string_view rowSet = kind["row_set"].text();
  // Another device may have given the spare one away, and this one would part with the last.
  const bool isSpare = call.form["spare"].text() == "1";
  if (isSpare && call.mine(rowSet, call.text("rowKey")).whole("amount") < 2) return Refused;
  const List gift = Ledger::Amount(rowSet, call["rowKey"], call.whole("amount"));
  Ledger ledger(call);
  if (!ledger.charge(gift)) return Refused;
  ledger.count("gifts_sent");

  const bool isTile = rowSet == "letter_tiles";
  Map vars{{"name", call.mine("users")["name"]}};
  if (isTile)
    vars.set("letter", call.world.tables.row("letter_tiles", call.whole("rowKey"))["letter"]);
  postTo(call, recipient, isTile ? tileLetter : pieceLetter, vars)
      .set("attachment", Json::Write(gift));
  for (auto field : {"giftingType", "rowKey"}) call.reply.set(field, call[field]);
  return Done;
}

const Commands messages{
    {"MessagesSync", {}, syncMessages},
    {"MessageOpenAttachment", {whole("messageId", 1)}, openAttachment},
    {"MessageDelete", {whole("messageId", 1)}, deleteMessage},
    {"MessagesRead", {whole("folderId")}, markRead},
    {"MessageCompose",
     {whole("userId", 1), text("message", 1000), whole("replyTo")},
     composeMessage},
    {"LobbyCallOnline", {whole("userId", 1)}, callOnline},
    {"GiftingSendAmount",
     {whole("giftingType"), whole("recipient", 1), whole("amount", 1, 1), line("rowKey", 40)},
     sendGift},
};
}  // namespace
}  // namespace backend
