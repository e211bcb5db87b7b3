#include "backend/store/Rows.h"

#include <algorithm>

#include "backend/World.h"
#include "backend/people/Spelling.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Nearest.h"

namespace backend {
namespace {
// Columns that say when something happened, or until when it counts: then how far ahead that may
// lie.
struct Moment {
  std::string_view column;
  int64_t unit = 1, ahead = 0;  // seconds
};
constexpr Moment Moments[] = {
    {"last"},
    {"last_used"},
    {"last_request"},
    {"last_active"},
    {"last_match_end"},
    {"sync_last"},
    {"time"},
    {"last_mission_sync"},
    {"rank_time"},
    {"joined"},
    {"rating_time"},
    {"chat_key_time"},
    {"buy_time"},
    {"last_content_alarm"},
    {"sales_last_seen"},
    {"daily_login_day", 86400},
    {"send_time"},
    {"read_time"},
    {"sales_daily_reset", 1, 86400},
};
}  // namespace

const Value& Row::operator[](std::string_view column) const {
  if (const Value* own = _columns.find(column)) return *own;
  _known->expect(_owner.type, _set, column);
  return _columns[column];
}

Row& Row::set(std::string_view column, Value value) {
  if (!_columns.has(column)) _known->expect(_owner.type, _set, column);
  _moved |= !_exists || column == "trophies" || _set == "trophies";
  _renamed |= column == "name" && _set == "users";
  _exists = _changed = true;
  if (value.isNone())
    _columns.remove(column);
  else
    _columns.set(column, std::move(value));
  return *this;
}

Row& Rows::row(const Owner& owner, std::string_view set, std::string_view key) {
  auto known = _rows.find({owner, std::string(set), std::string(key)});
  if (known != _rows.end()) return known->second;
  _asked.emplace(owner, set);
  auto found = _world.database.run(
      "SELECT columns FROM rows WHERE object = ? AND id = ? AND rowSet = ? AND key = ?",
      {owner.type, owner.id, set, key});
  return add(owner, set, key, found.empty() ? Value() : found[0][0]);
}

Row& Rows::purse(const Owner& owner, int currency) {
  return row(owner, "currencies", std::to_string(currency));
}

std::vector<Row*> Rows::all(const Owner& owner, std::string_view set) {
  keyNames(owner, set);  // a misspelt set would seem to be empty
  _asked.emplace(owner, set);
  auto found = _world.database.run(
      "SELECT key, columns FROM rows WHERE object = ? AND id = ? AND rowSet = ?",
      {owner.type, owner.id, set});
  for (auto& row : found) {
    if (!_rows.contains({owner, std::string(set), std::string(row[0].text())}))
      add(owner, set, row[0].text(), row[1]);
  }
  std::vector<Row*> rows;
  for (Row* row : _order) {
    if (row->_exists && row->_owner == owner && row->_set == set) rows.push_back(row);
  }
  return rows;
}

void Rows::remove(Row& row) {
  if (!row._exists) return;
  row._exists = false;
  row._changed = row._moved = true;
  row._columns = keyColumns(row);
}

void Rows::showAll(const Owner& owner, std::string_view set) {
  for (Row* row : all(owner, set)) show(*row);
  _replaced.push_back(List{owner.type, std::to_string(owner.id), set});
}

bool Rows::follows(const Owner& owner) const {
  return std::ranges::find(_followed, owner) != _followed.end();
}

void Rows::revert() {
  const auto asked = std::exchange(_asked, {});
  _order.clear();
  _rows.clear();
  _replaced.clear();
  for (const auto& [owner, set] : asked)
    if (follows(owner)) showAll(owner, set);
}

static void indexName(Database& database, int64_t user, const std::string& name) {
  database.run("DELETE FROM playerNames WHERE user = ?", {user});
  for (const std::string& ending : Spelling::Endings(name))
    database.run("INSERT INTO playerNames VALUES (?, ?)", {ending, user});
}

void Rows::save() {
  for (Row* row : _order) {
    if (!row->_changed) continue;
    if (row->_renamed) indexName(_world.database, row->_owner.id, row->text("name"));
    if (row->_exists) {
      _world.database.run(
          "INSERT OR REPLACE INTO rows VALUES (?, ?, ?, ?, ?)",
          {row->_owner.type, row->_owner.id, row->_set, row->_key, Json::Write(row->_columns)});
    } else {
      _world.database.run("DELETE FROM rows WHERE object = ? AND id = ? AND rowSet = ? AND key = ?",
                          {row->_owner.type, row->_owner.id, row->_set, row->_key});
    }
    const bool isRanked =
        row->_set == "users" || row->_set == "alliances" || row->_set == "trophies";
    if (row->_moved && isRanked) _world.leaders.follow(row->_owner);
  }
}

List Rows::instructions() const {
  List instructions;
  for (const Row* row : _order) {
    if (!row->_shown && !(row->_changed && follows(row->_owner))) continue;
    Map meta{{"object", row->_owner.type},
             {"object_id", std::to_string(row->_owner.id)},
             {"row_set", row->_set},
             {"key", row->_key}};
    if (row->_exists) {
      Map data = row->_columns;
      if (const Value* image = data.find("image"))
        data.set("image", _world.downloads.address(image->text()));
      instructions.push_back(
          Map{{"0", "update"}, {"meta", std::move(meta)}, {"data", std::move(data)}});
    } else if (row->_changed) {
      instructions.push_back(Map{{"0", "delete"}, {"meta", std::move(meta)}});
    }
  }
  return instructions;
}

Row& Rows::add(const Owner& owner, std::string_view set, std::string_view key,
               const Value& columns) {
  Row& row = _rows[{owner, std::string(set), std::string(key)}];
  row._owner = owner;
  row._set = set;
  row._key = key;
  row._known = &_world.columns;
  row._exists = !columns.isNone();
  row._columns = row._exists ? Json::Read(columns.text()).value().map() : keyColumns(row);
  _order.push_back(&row);
  correctTimes(row);
  return row;
}

// What has happened cannot lie ahead: the machine's clock was wrong when it was written. It counts
// as now.
void Rows::correctTimes(Row& row) const {
  const int64_t now = World::Now(), smallest = now / 86400;
  for (size_t i = 0; i < row._columns.size(); ++i) {
    const auto [column, value] = row._columns.at(i);
    if (!value.isNumber() || value.toLong().value_or(0) <= smallest) continue;
    const auto moment = std::ranges::find(Moments, column, &Moment::column);
    if (moment != std::end(Moments) && value.toLong() > (now + moment->ahead) / moment->unit)
      row.set(moment->column, now / moment->unit);
  }
}

const List& Rows::keyNames(const Owner& owner, std::string_view set) const {
  const Map& sets = _world.objects[owner.type].map();
  if (const Value* names = sets.find(set)) return names->list();
  throw std::logic_error("No row set " + owner.type + "." + std::string(set) +
                         " in objects.json; nearest: " + nearestTo(set, sets));
}

// The client finds a row by the key that it builds from these columns.
Map Rows::keyColumns(const Row& row) const {
  const List& names = keyNames(row._owner, row._set);
  const auto parts = row._key.empty() ? 0 : std::ranges::count(row._key, '|') + 1;
  if (parts != std::ssize(names))
    Log::Warning("\"" + row._key + "\" is no key of " + row._owner.type + "." + row._set +
                 ", which has " + std::to_string(names.size()) + " key columns");
  Map columns;
  std::string_view rest = row._key;
  for (const Value& name : names) {
    std::string_view part = rest.substr(0, rest.find('|'));
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
    std::optional<int64_t> number = Value(part).toLong();
    bool whole = number && std::to_string(*number) == part;
    columns.set(name.text(), whole ? Value(*number) : Value(part));
  }
  return columns;
}
}  // namespace backend
