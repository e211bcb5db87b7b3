#pragma once
#include "data/rows/Keyed.h"
#include "data/tables/TypeTable.h"

namespace Tarnwell::Ostrand {

// All design tables by name.
class TypeSelect {
 public:
  static Held<TypeTable> Select(std::string_view table);  // none when there is no such table
  static Held<TypeRow> Select(std::string_view table, const Value& id);
  static bool Exists(std::string_view table) { return bool(Select(table)); }
  static std::vector<std::string> TableList();  // in the order in which they first came
  static const Keyed<TypeTable>& raw();

  static void Register(Held<TypeTable> table);  // replaces one of the same name
  // Dropped while no table at all is there.
  static void Append(const std::string& table, const Value& data);

  // Values for the player's test group: {table: {row key: {column: value}}}. What the set before
  // had replaced is put back first, except in tables that the server has sent anew meanwhile.
  static void SetOverrides(const Value& overrides);
  static void RetoreOverrides();

  static void LoadTranslations(const Map& texts);  // "table.row key.column": text
};

}  // namespace Tarnwell::Ostrand
