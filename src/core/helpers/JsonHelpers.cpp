/*
 * Looks up an entry and passes it through a filter of its kind, so callers get a list, a map or
 * none.
 */
#include "core/helpers/JsonHelpers.h"

#include "base/Json.h"
#include "base/Log.h"

static Value listOrNone(const Value& value) { return value.isList() ? value : Value(); }
static Value mapOrNone(const Value& value) { return value.isMap() ? value : Value(); }
// Index 2 of a two-item list, like a negative one, gives none and no read past the end.
static Value itemAt(const List& list, int index) {
  return index >= 0 && size_t(index) < list.size() ? list[size_t(index)] : Value();
}

Value JsonHelpers::jsonArray(const Map& map, std::string_view key) { return listOrNone(map[key]); }
Value JsonHelpers::jsonArray(const List& list, int index) {
  return listOrNone(itemAt(list, index));
}
Value JsonHelpers::jsonDictionary(const Map& map, std::string_view key) {
  return mapOrNone(map[key]);
}
Value JsonHelpers::jsonDictionary(const List& list, int index) {
  return mapOrNone(itemAt(list, index));
}
std::string JsonHelpers::jsonEncode(const Map& map) { return Json::Write(map); }

void JsonHelpers::Dump(const Map& map) {
  // Values without a text form are logged as JSON.
  for (auto [key, value] : map)
    Log::Debug(std::string(key) + " :: " + value.toText().value_or(Json::Write(value)));
}
