#pragma once
#include <map>
#include <string>

#include "base/Value.h"

namespace backend {
// The design tables as they stand in backend/data/tables, one file per table: row id -> columns.
class Tables {
 public:
  // The setting that says where the socket server is gets the address of this one.
  explicit Tables(const std::string& address);

  const Map& rows(const std::string& table) const;             // empty when there is no such table
  const Map& row(const std::string& table, int64_t id) const;  // empty when there is no such row
  const Value& setting(std::string_view name) const;           // none when it is not set

  Map hashes() const;
  // Those whose hash the client does not name, as instructions.
  List newerThan(const Map& form) const;

 private:
  struct Table {
    Value rows;
    std::string hash;
  };
  std::map<std::string, Table> _tables;
};
}  // namespace backend
