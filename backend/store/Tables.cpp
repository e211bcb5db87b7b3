/*
 * Loads the design tables once, in the constructor, and keeps each in two forms: English rows for
 * the server, and a translated copy with its hash for clients. Lookups hand out references into
 * these tables, so their results must not outlive the Tables object. A wrong name is no failure:
 * it is logged with the nearest known one and reads as empty. Clients send the hashes they hold
 * and get the tables that differ.
 */
#include "backend/store/Tables.h"

#include <set>

#include "backend/store/Samples.h"
#include "backend/store/Translations.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/Global.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Nearest.h"

namespace backend {
namespace {
// Settings that lead to this server. What its pages say in another language stands in a folder of
// it.
void setAddresses(Map& settings, const std::string& address) {
  for (size_t i = 0; i < settings.size(); ++i) {
    Map& row = settings.valueAt(i).editMap();
    std::string value(row["value"].text());
    if (row["name"] == "chat_server") row.set("value", "ws" + address.substr(4) + "/socket");
    if (constexpr std::string_view pages = "/pages/"; value.starts_with(pages)) {
      const Files::Path folder = Samples::Folder() / "downloads/pages";
      Map addresses{{"en", address + value}};
      // Each folder's name serves as a language: with a folder "fr", "/pages/terms" also gets
      // address + "/pages/fr/terms". The cut leaves the slash before "terms" in place.
      for (const std::string& entry : Files::List(folder))
        if (std::filesystem::is_directory(folder / entry))
          addresses.set(entry, address + "/pages/" + entry + value.substr(pages.size() - 1));
      row.set("value", Json::Write(addresses));
    }
  }
}
}  // namespace

const Value& TableRow::operator[](std::string_view column) const {
  static ::Global<std::set<std::string>> told;
  if (const Value* cell = map().find(column)) return *cell;
  // Each missing column is logged once per run, however often it is read. An empty row says
  // nothing, since it has no columns to compare with.
  if (!empty() && told->insert(_table + "." + std::string(column)).second)
    Log::Error("Table " + _table + " has no column " + std::string(column) +
               "; nearest: " + nearestTo(column, map()));
  return map()[column];
}

Tables::Tables(const std::string& address)
    : _columns(Samples::Read("columns.json")), _translations(Translations::Read("tables.json")) {
  for (auto& file : Files::List(Samples::Folder() / "tables")) {
    std::string name = file.substr(0, file.rfind(".json"));
    Table& table = _tables[name];
    table.rows = Samples::Read("tables/" + file);
    // Both additions come before the copy and the hash are made, or clients would never get them.
    if (name == "settings") setAddresses(table.rows.editMap(), address);
    if (name == "localizations") {
      // New ids follow the table's own: after 10 rows they start at 11. Ids in the file must not
      // exceed its number of rows, or they would be overwritten here.
      for (auto [id, row] : Translations::Rows(int(table.rows.size()) + 1))
        table.rows.editMap().set(id, row);
    }
    table.sent = inAllLanguages(name, table.rows.map());
    // Taken of the translated copy, so that a changed translation alone also makes clients fetch
    // the table again.
    table.hash = Digest::Md5(Json::Write(table.sent));
  }
}

TableRows Tables::rows(const std::string& table) const {
  // Static because TableRows only refers to its map and name, which must outlive this call.
  static const Map none;
  static const std::string unknown;
  auto found = _tables.find(table);
  if (found != _tables.end()) return {found->second.rows.map(), found->first};
  std::vector<std::string> known;
  for (const auto& [name, other] : _tables) known.push_back(name);
  Log::Error("No design table " + table + "; nearest: " + nearestTo(table, known));
  return {none, unknown};
}

TableRow Tables::row(const std::string& table, int64_t id) const {
  return rows(table)[std::to_string(id)];
}

const Value& Tables::setting(std::string_view name) const {
  static const Value none;
  for (auto [id, row] : rows("settings")) {
    if (row["name"].text() == name) return row["value"];
  }
  std::vector<std::string> known;
  for (auto [id, row] : rows("settings")) known.emplace_back(row["name"].text());
  Log::Error("No setting " + std::string(name) + "; nearest: " + nearestTo(name, known));
  return none;
}

// A text without translations comes back itself, so the result may refer to the argument, which
// the caller must keep alive.
const Value& Tables::inAllLanguages(const Value& english) const {
  const Value* known = _translations.find(english.text());
  return known ? *known : english;
}

// Works on its own copy of the rows, so the server's stay English. Only cells of kind "phrase"
// change, into JSON written as text; one without translations stays plain.
Map Tables::inAllLanguages(const std::string& table, Map rows) const {
  for (auto [column, kind] : _columns[table]["columns"].map()) {
    if (kind != "phrase") continue;
    for (size_t i = 0; i < rows.size(); ++i) {
      Value* cell = rows.valueAt(i).editMap().find(column);
      if (const Value* languages = cell ? _translations.find(cell->text()) : nullptr)
        *cell = Json::Write(*languages);
    }
  }
  return rows;
}

const Map& Tables::sent(const std::string& table) const {
  static const Map none;
  auto found = _tables.find(table);
  return found == _tables.end() ? none : found->second.sent;
}

Map Tables::hashes() const {
  Map hashes;
  for (auto& [name, table] : _tables) hashes.set(name, table.hash);
  return hashes;
}

List Tables::newerThan(const Map& form) const {
  List instructions;
  for (auto& [name, table] : _tables) {
    // A table that the form does not mention counts as different, so a client that names none gets
    // them all.
    if (form[name + "_hash"].text() == table.hash) continue;
    instructions.push_back(Map{{"0", "TypeSet"}, {"table", name}, {"data", table.sent}});
  }
  return instructions;
}
}  // namespace backend
