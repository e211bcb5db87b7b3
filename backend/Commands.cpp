/*
 * Keeps the table of commands and turns what a client sent into values that a command can work
 * with. Commands objects fill the table, Find() reads it, and takeFields() runs each field of a
 * command through checked() and stores the result in call.fields, from which the command takes it
 * with operator[]. Call also limits how often a player does something, by day or by pace.
 */
#include "backend/Commands.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <stdexcept>

#include "backend/wire/Form.h"
#include "base/Json.h"
#include "base/Nearest.h"
#include "base/Utf8.h"

namespace backend {
namespace {
std::map<std::string_view, Command>& table() {
  // Made at the first use, so static Commands objects in different files can register in any
  // order.
  static std::map<std::string_view, Command> table;
  return table;
}

// Without the cast the bytes of UTF-8 beyond ASCII could be negative and count as control
// characters.
bool isControl(char c) { return static_cast<unsigned char>(c) < ' ' || c == 127; }

std::optional<Value> within(const Field& field, std::optional<int64_t> number) {
  if (!number || *number < field.least || *number > field.most) return {};
  return *number;
}

std::optional<Value> idList(const Field& field, std::string_view text) {
  List ids;
  while (!text.empty()) {
    // "100,101" gives 100 with end 3 and drops four characters; then no comma is found, end is 3
    // again and nothing is left. An empty text gives an empty list.
    size_t end = std::min(text.find(','), text.size());
    auto id = Value(text.substr(0, end)).toLong();
    if (!id || ids.size() == size_t(field.most)) return {};
    ids.push_back(*id);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return ids;
}

std::optional<Value> checked(const Field& field, const Value& sent) {
  // A form has nothing but texts; the members of a batch could have anything.
  std::string_view text = sent.text();
  if (!sent.isText() || Utf8::Clean(text) != text) return {};
  switch (field.kind) {
    case Field::Kind::Line:
      if (std::ranges::any_of(text, isControl)) return {};
      [[fallthrough]];
    case Field::Kind::Text:
      if (Utf8::Length(text) > size_t(field.most)) return {};
      return sent;
    case Field::Kind::Whole:
    case Field::Kind::Flag:
      return within(field, sent.toLong());
    case Field::Kind::Number:
      if (auto number = sent.toDouble(); number && std::isfinite(*number)) return *number;
      return {};
    case Field::Kind::Json:
      // Here the limit counts bytes and is checked before the parser does any work.
      return text.size() > size_t(field.most) ? std::nullopt : Json::Read(text);
    case Field::Kind::Ids:
      return idList(field, text);
  }
  return {};
}
}  // namespace

Call::Call(World& world, int64_t user, const Form& sent)
    : world(world),
      user(user),
      now(World::Now()),
      form(sent.fields),
      file(sent.file),
      address(sent.address),
      rows(world) {
  rows.follow(player(user));
}

const Value& Call::operator[](std::string_view field) const {
  if (const Value* found = fields.find(field)) return *found;
  // A mistake in the command itself; Gate::attempt() catches it and answers Failed.
  throw std::logic_error("The command's table names no field " + std::string(field) +
                         "; nearest: " + nearestTo(field, fields));
}

bool Call::isAmongTodays(const std::string& deed, int64_t most) {
  const int64_t today = now / 86400;
  Row& personal = mine("personal");
  // With most 3, the fourth call of a day gives false. Days change at midnight UTC.
  if (personal.whole(deed + "_day") != today) personal.set(deed + "_day", today).set(deed, 0);
  return personal.add(deed, 1).whole(deed) <= most;
}

bool Call::keepsPace(const std::string& deed, int atOnce, double pause) {
  return world.patience.allows(deed + " of ", user, address, atOnce, pause, double(now));
}

std::optional<std::string> Call::keepPicture(const std::string& owner, std::string_view inUse) {
  if (!keepsPace("picture", 20, 1800)) return {};  // everybody waits until it is on the disk
  return world.downloads.keepPicture(owner, file, inUse);
}

Commands::Commands(std::initializer_list<Command> commands) {
  for (auto& command : commands)
    if (!table().emplace(command.name, command).second)
      throw std::logic_error("Two commands are called " + std::string(command.name));
}

const Command* Commands::Find(std::string_view name) {
  auto found = table().find(name);
  // Entries of a std::map do not move, so the pointer stays good as the table grows.
  return found == table().end() ? nullptr : &found->second;
}

std::string_view takeFields(const Command& command, Call& call) {
  for (const Field& field : command.fields) {
    const Value* sent = call.form.find(field.name);
    std::optional<Value> value = sent ? checked(field, *sent) : std::nullopt;
    // A missing field is as bad as a wrong one, so no field is optional. Sent fields that the
    // command does not list are ignored.
    if (!value) return field.name;
    call.fields.set(field.name, *value);
  }
  return "";
}
}  // namespace backend
