#pragma once
#include <set>
#include <string>
#include <string_view>

#include "base/Value.h"

// The columns that the rows of players and clubs may have, as backend/data/rows.json lists them for
// the server and the clients. What a row lacks reads as 0, so nobody would notice a misspelt one.
class Columns {
 public:
  Columns() = default;
  explicit Columns(Map objects) : _objects(std::move(objects)) {}

  // {row set: [column, ...]} of a type of object; "seen_*" stands for all that begin so.
  void set(std::string_view type, const Value& rowSets) { _objects.set(type, rowSets); }
  const Value& of(std::string_view type) const { return _objects[type]; }

  // Without a list every column is taken for right.
  bool has(std::string_view type, std::string_view rowSet, std::string_view column) const;
  // Logs a column that is not listed, with the nearest one that is; each of them once.
  void expect(std::string_view type, std::string_view rowSet, std::string_view column) const;

 private:
  Map _objects;
  mutable std::set<std::string> _told;
};
