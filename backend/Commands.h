#pragma once
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "backend/World.h"
#include "backend/store/Rows.h"

namespace backend {
// The reply's "code". 1 is success; small negative numbers are refusals that a command defines for
// itself.
enum Code {
  Done = 1,
  Refused = -1,
  NotSignedIn = -101,
  WrongSignature = -102,
  BadField = -103,
  NoSuchCommand = -104,
  Failed = -105,
  Later = -106,           // nothing was done yet: the others of its batch took too long
  TooManyPlayers = -107,  // new ones have come from that address
};

// A field of a command, checked before the command sees it: a missing one, another kind or a value
// beyond the limits refuses the command. Lengths count UTF-16 units, as the client's own limits do.
struct Field {
  enum class Kind { Text, Line, Whole, Number, Flag, Json, Ids };
  std::string_view name;
  Kind kind;
  int64_t least = 0, most = 0;
};
constexpr Field text(std::string_view name, int64_t most) {
  return {name, Field::Kind::Text, 0, most};
}
// A text without line breaks.
constexpr Field line(std::string_view name, int64_t most) {
  return {name, Field::Kind::Line, 0, most};
}
constexpr Field whole(std::string_view name, int64_t least = INT32_MIN, int64_t most = INT32_MAX) {
  return {name, Field::Kind::Whole, least, most};
}
constexpr Field number(std::string_view name) { return {name, Field::Kind::Number}; }
constexpr Field flag(std::string_view name) { return {name, Field::Kind::Flag, 0, 1}; }
constexpr Field json(std::string_view name, int64_t most) {
  return {name, Field::Kind::Json, 0, most};
}
// "100,101", which the command sees as a list.
constexpr Field ids(std::string_view name, int64_t most) {
  return {name, Field::Kind::Ids, 0, most};
}

struct Form;

// One command being carried out.
struct Call {
  Call(World& world, int64_t user, const Form& sent);  // which has to outlive it

  // Of the fields that the command's table names; any other throws.
  const Value& operator[](std::string_view field) const;
  int64_t whole(std::string_view field) const { return (*this)[field].toLong().value_or(0); }
  std::string text(std::string_view field) const { return std::string((*this)[field].text()); }

  Row& mine(std::string_view set, std::string_view key = "") {
    return rows.row(player(user), set, key);
  }

  // Counts a deed of the player; false once he has done it that often today.
  bool isAmongTodays(const std::string& deed, int64_t most);
  // Whether he does it at a person's pace: so often at once, then one every `pause` seconds.
  bool keepsPace(const std::string& deed, int atOnce, double pause);
  // Where the uploaded picture lies now; none when it is none, or comes too soon after others.
  std::optional<std::string> keepPicture(const std::string& owner, std::string_view inUse);

  World& world;
  const int64_t user;          // who is signed in; 0 before that
  const int64_t now;           // Unix seconds
  const Map& form;             // everything that was sent, unchecked
  const std::string& file;     // the uploaded picture
  const std::string& address;  // of the device; empty for this machine
  Map fields;                  // the command's own fields, checked and converted
  Rows rows;
  Map reply;          // fields of the answer besides its code and the rows
  List instructions;  // for the client beyond those that tell rows; they come first
};

// An entry of the command table. `work` changes rows, fills the reply and gives its code.
struct Command {
  enum Kind {
    Deed,  // must not count twice, so its reply is kept for who has missed it
    Open,  // the same, also before the sign-in
    Look,  // may simply be repeated
  };
  std::string_view name;
  std::vector<Field> fields;
  int (*work)(Call&);
  Kind kind = Deed;
};

// Each file of commands/ has one, and that makes its commands known.
class Commands {
 public:
  Commands(std::initializer_list<Command> commands);
  static const Command* Find(std::string_view name);
};

// Fills call.fields; the name of the first bad field, or "".
std::string_view takeFields(const Command& command, Call& call);
}  // namespace backend
