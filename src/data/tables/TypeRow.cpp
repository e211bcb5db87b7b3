/*
 * Reads the cells of one design table row in the form that the caller wants: number, text, JSON,
 * colour, sprite or OstrandML. Texts pass through localised, which picks a translation, and JSON
 * held in text passes through parsed, which keeps the result in _parsed. Only setOverrides writes
 * to the columns, and it has to empty _parsed as well. Missing columns are logged and read as an
 * empty value, while a cell that cannot be read as a number throws.
 */
#include "data/tables/TypeRow.h"

#include <set>

#include "base/Functions.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Nearest.h"
#include "core/assets/FactoryHelpers.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Convert.h"

namespace Tarnwell::Ostrand {

TypeRow::TypeRow(Value columns, const TypeTable& table)
    : _columns(std::move(columns)),
      _table(const_cast<TypeTable&>(table)),
      _tableName(table.name()) {}

template <class T>
static T number(const std::optional<T>& converted, std::string_view column) {
  if (!converted)
    throw std::runtime_error("Cannot read column " + std::string(column) + " as a number");
  return *converted;
}

// Reads as 0.
static const Value& numberOrNone(const TypeRow& row, const std::string& table,
                                 std::string_view column) {
  // One warning for each table and column in a run, however many rows are read: the pair goes in
  // as "table.column", and insert reports it as new only the first time.
  static Global<std::set<std::string>> told;
  if (const Value* cell = row.columns().find(column)) return *cell;
  if (told->insert(table + "." + std::string(column)).second) {
    Log::Warning("Table " + table + " has no column " + std::string(column) +
                 "; nearest: " + nearestTo(column, row.columns()));
  }
  return row[column];
}

int TypeRow::getInt(std::string_view column) const {
  return number(numberOrNone(*this, _tableName, column).toInt(), column);
}
int64_t TypeRow::getInt64(std::string_view column) const {
  return number(numberOrNone(*this, _tableName, column).toLong(), column);
}
float TypeRow::getFloat(std::string_view column) const {
  return number(numberOrNone(*this, _tableName, column).toFloat(), column);
}

std::string TypeRow::getString(std::string_view column) const {
  if (has(column)) return localised(column, Language::Player);
  // The id is logged as text, because id() would throw for one that is no number.
  Log::Error("Coun't find " + std::string(column) + " in type row (" + _tableName + ":" +
             textForm((*this)["id"]) + ")");
  return "";
}

Value TypeRow::getJson(std::string_view column) const {
  if (!has(column)) {
    Log::Error(std::string(column) + " was not found in this type table (" + _tableName + ":" +
               textForm((*this)["id"]) + ")");
    return {};
  }
  const Value& cell = (*this)[column];
  // Only text needs parsing; a cell that came as a map, a list or a number is handed out as it is.
  return cell.isText() ? parsed(column) : cell;
}

Value TypeRow::getJsonList(std::string_view column) const {
  Value json = getJson(column);
  return json.isList() ? json : Value();
}

std::shared_ptr<Sprite> TypeRow::getSprite(std::string_view column) const {
  return FactoryHelpers::create<Sprite>(getString(column));
}

Colour TypeRow::colour(std::string_view column) const {
  const Value& cell = (*this)[column];
  // The theme's names and the other notations reach stringToColor only when the cell does not
  // convert by itself.
  auto known = cell.to<Colour>();
  return known ? *known : ConversionHelpers::stringToColor(textForm(cell));
}

Held<OstrandML> TypeRow::getOML(std::string_view column, int level, Held<OstrandObject> who) const {
  return OstrandML::Make(getJsonList(column), level, std::move(who));
}

double TypeRow::runFunction(std::string_view column, int level) const {
  return Functions::run(getString(column), level);
}

bool TypeRow::found(std::string_view column) const {
  if (has(column)) return true;
  Log::Error(std::string(column) + " is not in type row!");
  return false;
}

// The answer points into _parsed, so it must not be held across setOverrides, which empties that.
const Value& TypeRow::parsed(std::string_view column) const {
  if (const Value* known = _parsed.map().find(column)) return *known;
  Value& value = _parsed.editMap().edit(column);
  return value = Json::ReadOrNone((*this)[column].text());
}

std::string TypeRow::localised(std::string_view column, Language language) const {
  const Value& cell = (*this)[column];
  std::string_view text = cell.text();
  // Only a map, or a text in braces, can hold translations. The check on the braces spares plain
  // texts the settings lookup and the JSON parser.
  bool maybe = cell.isMap() || (text.starts_with('{') && text.ends_with('}'));
  if (!maybe || SettingHelpers::settingInt("parse_type_localizations") != 1) return textForm(cell);

  const Map& translations = cell.isMap() ? cell.map() : parsed(column).map();
  if (SettingHelpers::settingInt("localize_type_localizations") == 1) {
    std::string code = language == Language::Player ? LocalizationLoader::MyLanguageCode()
                                                    : LocalizationLoader::DeviceLanguageCode();
    if (const Value* translated = translations.find(code)) return textForm(*translated);
  }
  // English serves when the language has no entry or the second setting is off. With {"en":
  // "Sword", "de": "Schwert"}, the code "de" gives Schwert and "fr" gives Sword. Without "en", the
  // whole cell is returned as text.
  const Value* english = translations.find("en");
  return textForm(english ? *english : cell);
}

// Prefers the table that made the row; when _table is empty, the one now registered under the same
// name stands in.
Held<TypeTable> TypeRow::table() const {
  return _table ? Held<TypeTable>(_table->shared_from_this()) : TypeSelect::Select(_tableName);
}
Held<TypeRow> TypeRow::next() const { return table()->next(*this); }
Held<TypeRow> TypeRow::prev() const { return table()->prev(*this); }

Map TypeRow::setOverrides(const Map& cells) {
  Map before;
  for (auto [column, value] : cells) {
    // The old value has to be saved before the next line overwrites it. If power is 5, the cells
    // {power: 9, bonus: 1} give back {power: 5}.
    if (const Value* old = columns().find(column)) before.set(column, *old);
    _columns.editMap().set(column, value);
  }
  // Otherwise parsed would go on answering with the JSON of texts that have just been replaced.
  _parsed = {};
  return before;
}

}  // namespace Tarnwell::Ostrand

std::string columnFor(std::string_view typeName) {
  // "Game.HeroType" becomes "herotype". For a name without a dot, rfind gives npos, and npos + 1
  // is 0, so the whole name is kept.
  return TextHelpers::ToLower(typeName.substr(typeName.rfind('.') + 1));
}
