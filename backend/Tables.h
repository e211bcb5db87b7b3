#pragma once
#include <map>
#include <string>

#include "base/Value.h"

namespace backend {
// The design tables as they stand in backend/data/tables, one file per table: row id -> columns.
// The server reads them in English; clients get what players read in all languages.
class Tables {
 public:
  // The setting that says where the socket server is gets the address of this one.
  explicit Tables(const std::string& address);

  const Map& rows(const std::string& table) const;             // empty when there is no such table
  const Map& row(const std::string& table, int64_t id) const;  // empty when there is no such row
  const Value& setting(std::string_view name) const;           // none when it is not set

  // A text of the tables for letters and logs, which keep it for readers of any language: {"en":
  // ..., "fr": ...}.
  const Value& inAllLanguages(const Value& english) const;
  const Map& sent(const std::string& table) const;  // the rows, for clients

  Map hashes() const;
  // Those whose hash the client does not name, as instructions.
  List newerThan(const Map& form) const;

 private:
  struct Table {
    Value rows;
    Map sent;
    std::string hash;  // of what is sent
  };
  Map inAllLanguages(const std::string& table, Map rows) const;

  std::map<std::string, Table> _tables;
  Value _columns;     // columns.json: the kinds of all columns
  Map _translations;  // English -> {"en": ..., "fr": ...}
};
}  // namespace backend
