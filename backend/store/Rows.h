#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "base/Value.h"

class Columns;

namespace backend {
struct World;

// Whose rows: a player ("user") or a club ("alliance").
struct Owner {
  std::string type;
  int64_t id = 0;
  auto operator<=>(const Owner&) const = default;
};
inline Owner player(int64_t id) { return {"user", id}; }

// One row: values by column. A column that is missing reads as 0 or "", and the log tells one that
// such rows never have.
class Row {
 public:
  const Value& operator[](std::string_view column) const;
  int64_t whole(std::string_view column) const { return (*this)[column].toLong().value_or(0); }
  std::string text(std::string_view column) const { return (*this)[column].toText().value_or(""); }
  const Map& columns() const { return _columns; }
  bool exists() const { return _exists; }

  Row& set(std::string_view column, Value value);
  Row& add(std::string_view column, int64_t amount) { return set(column, whole(column) + amount); }

 private:
  friend class Rows;
  Owner _owner;
  std::string _set, _key;
  Map _columns;
  const Columns* _known = nullptr;
  bool _exists = false, _changed = false, _shown = false;
  bool _renamed = false, _moved = false;  // for the search, and for the places among all
};

// The rows that one command works with. They are read when first asked for and written by save().
// The reply carries what the signed-in player must learn: every changed row of those it follows,
// and whatever was shown.
class Rows {
 public:
  explicit Rows(World& world) : _world(world) {}

  // The row under this key; when there is none, it begins to exist with the first value set. Good
  // until the end.
  Row& row(const Owner& owner, std::string_view set, std::string_view key = "");
  Row& purse(const Owner& owner, int currency);  // its "amount" is what he has of it
  std::vector<Row*> all(const Owner& owner, std::string_view set);
  void remove(Row& row);

  void follow(Owner owner) { _followed.push_back(std::move(owner)); }
  void show(Row& row) { row._shown = true; }
  // The whole set: the client drops what it holds beyond it.
  void showAll(const Owner& owner, std::string_view set);

  // Forgets all changes, and shows the followed sets that were looked at as they are stored.
  void revert();

  void save();
  List instructions() const;                          // for "ins" of the reply
  const List& replaced() const { return _replaced; }  // for "rowSets" of the reply

 private:
  Row& add(const Owner& owner, std::string_view set, std::string_view key, const Value& columns);
  void correctTimes(Row& row) const;
  // Throws when there is no such set.
  const List& keyNames(const Owner& owner, std::string_view set) const;
  Map keyColumns(const Row& row) const;
  bool follows(const Owner& owner) const;

  World& _world;
  std::map<std::tuple<Owner, std::string, std::string>, Row> _rows;
  std::vector<Row*> _order;                        // as first asked for
  std::set<std::pair<Owner, std::string>> _asked;  // the sets, also those without a row
  std::vector<Owner> _followed;
  List _replaced;
};
}  // namespace backend
