/*
 * Turns the typed fields of a declared command into texts and its mode into request options, then
 * passes both to ServerRequest::Send. Commands with a cost can first go through HelpToPay, which
 * sends them once the player can pay.
 */
#include "server/commands/CommandForms.h"

#include <charconv>

#include "base/Json.h"
#include "data/expressions/OstrandML.h"

// Seven significant digits hide the rounding of a float: 0.1f becomes "0.1", and 12345678 becomes
// "1.234568e+07". The returned pointer marks the end, as to_chars writes no closing zero.
static std::string shortNumber(float number) {
  char text[32];
  return {text, std::to_chars(text, std::end(text), number, std::chars_format::general, 7).ptr};
}

static std::string asField(const Value& value) {
  switch (value.kind()) {
    case Value::Kind::Bool:
      return *value.toBool() ? "1" : "0";
    case Value::Kind::Float:
      return shortNumber(*value.toFloat());
    case Value::Kind::List:
    case Value::Kind::Map:
      return Json::Write(value);
    // A value that has no text form travels as an empty text.
    default:
      return value.toText().value_or("");
  }
}

void CommandForms::ServerCommand::send(const char* method, const Map& fields, Callback callback,
                                       Mode mode) {
  using Request = ServerRequest;
  Request::Options options;
  // Queued matches none of these lines and keeps the defaults, InQueue and AutoDetect.
  if (mode == Mode::Immediate) options.sendBehaviour = Request::SendBehaviour::Immediate;
  if (mode == Mode::Batchable) options.batchability = Request::Batchability::Batchable;
  if (mode == Mode::Alone) options.batchability = Request::Batchability::DoNotBatch;
  send(method, fields, std::move(callback), std::move(options));
}

void CommandForms::ServerCommand::send(const char* method, const Map& fields, Callback callback,
                                       ServerRequest::Options options) {
  Map texts;
  for (auto [name, value] : fields) texts.set(name, asField(value));
  ServerRequest::Send(method, std::move(callback), std::move(texts), std::move(options));
}

void CommandForms::ServerCommand::upload(const char* method, std::string bytes, Callback callback) {
  ServerRequest::Options options;
  options.sendBehaviour = ServerRequest::SendBehaviour::Immediate;
  options.files = {{"avatar", std::move(bytes)}};
  send(method, {}, std::move(callback), std::move(options));
}

void CommandForms::ServerCommand::sendWhenAffordable(const Held<OstrandML>& cost, bool checkAfford,
                                                     std::function<void()> send,
                                                     std::function<void()> fail) {
  // Without a cost, or with the check turned off, the command goes out at once. Otherwise
  // HelpToPay must have been set beforehand, since it starts as null.
  if (!checkAfford || !cost || cost->canAfford())
    send();
  else
    HelpToPay(cost, std::move(send), std::move(fail));
}

std::string CommandForms::join(const std::vector<std::string>& texts) {
  std::string joined;
  // The comma goes before a text once something is there, so "a" and "b" give "a,b" with none at
  // the end.
  for (const std::string& text : texts) joined += (joined.empty() ? "" : ",") + text;
  return joined;
}
