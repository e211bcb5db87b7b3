#pragma once
#include <map>
#include <string>

#include "base/Value.h"

namespace backend {
// A row of a design table; one that does not exist reads as nothing. The log tells a column that
// its table does not have.
class TableRow {
 public:
  TableRow(const Value& cells, const std::string& table) : _cells(cells), _table(table) {}

  const Value& operator[](std::string_view column) const;
  int64_t whole(std::string_view column) const { return (*this)[column].toLong().value_or(0); }
  bool empty() const { return map().empty(); }
  const Map& map() const { return _cells.map(); }

 private:
  const Value& _cells;
  const std::string& _table;  // its name
};

// All rows of a table, in their order.
class TableRows {
 public:
  struct Entry {
    std::string_view id;
    TableRow row;
  };
  struct Iterator {
    Entry operator*() const { return {(*at).key, {(*at).value, *table}}; }
    Iterator& operator++() {
      ++at;
      return *this;
    }
    bool operator==(const Iterator&) const = default;
    Map::Iterator at;
    const std::string* table;
  };
  TableRows(const Map& rows, const std::string& table) : _rows(rows), _table(table) {}

  TableRow operator[](std::string_view id) const { return {_rows[id], _table}; }
  Iterator begin() const { return {_rows.begin(), &_table}; }
  Iterator end() const { return {_rows.end(), &_table}; }
  const Map& map() const { return _rows; }

 private:
  const Map& _rows;
  const std::string& _table;
};

// The design tables as they stand in backend/data/tables, one file per table: row id -> columns.
// The server reads them in English; clients get what players read in all languages.
class Tables {
 public:
  // The setting that says where the socket server is gets the address of this one.
  explicit Tables(const std::string& address);

  TableRows rows(const std::string& table) const;            // none when there is no such table
  TableRow row(const std::string& table, int64_t id) const;  // empty when there is no such row
  const Value& setting(std::string_view name) const;         // none when it is not set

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
