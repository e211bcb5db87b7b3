#pragma once
#include "data/Forward.h"

// What a view shows: a player's row, a design row or a map, with values laid over it by name. Views
// share one source; nothing is copied, so a later look sees what the rows hold then.
class TieInDataSource : public Object {
 public:
  TieInDataSource() = default;
  TieInDataSource(Held<OstrandRow> row);
  TieInDataSource(Held<TypeRow> typeRow);
  TieInDataSource(Held<OstrandRowWrapper> wrapper);
  TieInDataSource(Map dictionary);
  TieInDataSource(std::shared_ptr<Map> dictionary);       // may be filled later
  static Held<TieInDataSource> Over(const Value& value);  // any of these or a source; else none

  // What was set; none without.
  const Value& operator[](std::string_view name) const { return _overrides[name]; }
  TieInDataSource& set(std::string_view name, Value value);

  // What was set wins (but for getFloat). What nobody has reads as "", 0 or false; getObject also
  // logs it.
  Value getObject(std::string_view column) const;
  std::string getString(std::string_view column) const;
  int getInt(std::string_view column) const;
  float getFloat(std::string_view column) const;
  bool getBool(std::string_view column) const;
  std::optional<Map> getDictionary(std::string_view column) const;
  bool hasColumn(std::string_view column) const;

  Held<TypeRow> type() const;           // the design row behind it
  Held<OstrandRow> ostrandRow() const;  // the player's row behind it
  const std::shared_ptr<Map>& dictionary() const { return _dictionary; }
  Held<TypeRow> rarity() const;

 private:
  Map _overrides;
  Held<OstrandRow> _row;
  Held<TypeRow> _typeRow;
  Held<OstrandRowWrapper> _wrapper;
  std::shared_ptr<Map> _dictionary;
};
