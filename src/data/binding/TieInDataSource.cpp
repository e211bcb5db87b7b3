/*
 * Gives views one way to read a value by column name, whatever kind of data stands behind it. A
 * source is built over one kind of data; the readers try the kinds in a fixed order and convert
 * what they find. Values laid over the data are kept apart from it, so setting one changes neither
 * the row nor the map. A column that a map lacks gives an empty or zero value instead of an
 * exception, in some readers with a log entry.
 */
#include "data/binding/TieInDataSource.h"

#include <set>

#include "base/Log.h"
#include "base/Nearest.h"
#include "data/rows/OstrandRowWrapper.h"
#include "data/tables/TypeSelect.h"

TieInDataSource::TieInDataSource(Held<OstrandRow> row) : _row(std::move(row)) {}
TieInDataSource::TieInDataSource(Held<TypeRow> typeRow) : _typeRow(std::move(typeRow)) {}
TieInDataSource::TieInDataSource(Held<OstrandRowWrapper> wrapper) : _wrapper(std::move(wrapper)) {}
TieInDataSource::TieInDataSource(Map dictionary)
    : _dictionary(std::make_shared<Map>(std::move(dictionary))) {}
TieInDataSource::TieInDataSource(std::shared_ptr<Map> dictionary)
    : _dictionary(std::move(dictionary)) {}

// A value that is already a source comes back as the same object, so what is set on it is seen by
// all who hold it. Plain text or a number gives nullptr.
Held<TieInDataSource> TieInDataSource::Over(const Value& value) {
  auto object = value.object();
  if (auto source = std::dynamic_pointer_cast<TieInDataSource>(object)) return source;
  if (auto row = std::dynamic_pointer_cast<OstrandRow>(object))
    return std::make_shared<TieInDataSource>(row);
  if (auto row = std::dynamic_pointer_cast<OstrandRowWrapper>(object))
    return std::make_shared<TieInDataSource>(row);
  if (auto row = std::dynamic_pointer_cast<TypeRow>(object))
    return std::make_shared<TieInDataSource>(row);
  return value.isMap() ? std::make_shared<TieInDataSource>(value.map()) : nullptr;
}

TieInDataSource& TieInDataSource::set(std::string_view name, Value value) {
  _overrides.set(name, std::move(value));
  return *this;
}

Held<OstrandRow> TieInDataSource::ostrandRow() const { return _wrapper ? _wrapper->row() : _row; }

Held<TypeRow> TieInDataSource::type() const {
  if (_row) return _row->type();
  return _wrapper ? _wrapper->type() : _typeRow;
}

bool TieInDataSource::hasColumn(std::string_view column) const {
  auto row = ostrandRow();
  auto design = type();
  return _overrides.has(column) || (row && row->nativeData().has(column)) ||
         (_dictionary && _dictionary->has(column)) || (design && design->has(column));
}

Value TieInDataSource::getObject(std::string_view column) const {
  if (const Value* own = _overrides.find(column)) return *own;
  // A map answers for itself: a column it lacks reads as "" here without a log entry, and nothing
  // further down is asked.
  if (_dictionary) return _dictionary->has(column) ? (*_dictionary)[column] : "";
  if (_row) return (*_row)[column];
  if (_wrapper) return _wrapper->row()->nativeData()[column];
  if (_typeRow) {
    if (_typeRow->has(column)) {
      // Text goes through the row's getString, so getObject and getString agree on a design row's
      // text; other cells keep their type.
      const Value& cell = (*_typeRow)[column];
      return cell.isText() ? _typeRow->getString(column) : cell;
    }
    Log::Error("Couldn't find " + std::string(column) + " in data source type row");
  }
  Log::Error(std::string(column) + " was not set on dispatched data source!");
  return "";
}

// What code hands over names all that is read of it, be it empty.
static const Value& named(const Map& dictionary, std::string_view column) {
  // Shared by all sources, so a missing name is told once, whichever map lacks it first.
  static Global<std::set<std::string, std::less<>>> told;
  if (!dictionary.has(column) && told->emplace(column).second) {
    Log::Warning("The data have no \"" + std::string(column) +
                 "\"; nearest: " + nearestTo(column, dictionary));
  }
  return dictionary[column];
}

std::string TieInDataSource::getString(std::string_view column) const {
  if (const Value* own = _overrides.find(column)) return textForm(*own);
  if (auto row = ostrandRow()) return row->getString(column);
  if (_dictionary) return textForm(named(*_dictionary, column));
  return _typeRow ? _typeRow->getString(column) : "";
}

int TieInDataSource::getInt(std::string_view column) const {
  if (const Value* own = _overrides.find(column)) return own->toInt().value_or(0);
  if (auto row = ostrandRow()) return row->getInt(column);
  if (_dictionary) return named(*_dictionary, column).toInt().value_or(0);
  return _typeRow ? (*_typeRow)[column].toInt().value_or(0) : 0;
}

float TieInDataSource::getFloat(std::string_view column) const {
  if (auto row = ostrandRow()) return row->getFloat(column);
  if (_dictionary) return named(*_dictionary, column).toFloat().value_or(0);
  return _typeRow ? (*_typeRow)[column].toFloat().value_or(0) : 0;
}

bool TieInDataSource::getBool(std::string_view column) const {
  // Read through getObject, so a set value wins here too. The text "1" counts as true without
  // asking toBool, and what can't be converted is false.
  Value value = getObject(column);
  return value.text() == "1" || value.toBool().value_or(false);
}

std::optional<Map> TieInDataSource::getDictionary(std::string_view column) const {
  auto row = ostrandRow();
  // Only the row's own data or the map is searched; a cell that is no map gives nothing.
  const Value* value = row           ? row->nativeData().find(column)
                       : _dictionary ? _dictionary->find(column)
                                     : nullptr;
  return value && value->isMap() ? std::optional(value->map()) : std::nullopt;
}

Held<TypeRow> TieInDataSource::rarity() const {
  std::string text = getString("rarity");
  // The part before the first dash counts: "3-5" selects "3". Without a dash substr gets npos and
  // takes it all, so "2" stays "2", while "*" selects "1".
  return TypeSelect::Select("rarities", text == "*" ? "1" : text.substr(0, text.find('-')));
}
