/*
 * Reads each .json file of a folder into memory once and answers from there, both lookups by the
 * server and clients that ask what has changed. Lookups that find no table or setting return a
 * shared empty value. A table's hash is taken only at loading, so rows changed afterwards would go
 * unnoticed by newerThan.
 */
#include "backend/Tables.h"

#include "backend/Samples.h"
#include "engine/values/Digest.h"
#include "engine/values/Json.h"

namespace backend {
namespace {
void setSocketAddress(Map& settings, const std::string& address) {
  for (size_t i = 0; i < settings.size(); ++i) {
    if (settings.at(i).value["name"].text() == "chat_server") settings.valueAt(i).editMap().set("value", address);
  }
}
}  // namespace

Tables::Tables(const std::filesystem::path& folder, const std::string& address) {
  if (!std::filesystem::exists(folder)) return;
  for (auto& file : std::filesystem::directory_iterator(folder)) {
    if (file.path().extension() != ".json") continue;
    Table& table = _tables[file.path().stem()];
    table.rows = Samples::Read(file.path());
    // Has to come before the hash, which then covers the address too: a server with another
    // address gives another hash, and clients get the settings anew.
    if (file.path().stem() == "settings") setSocketAddress(table.rows.editMap(), "ws://" + address + "/socket");
    table.hash = Digest::Md5(Json::Write(table.rows));
  }
}

const Map& Tables::rows(const std::string& table) const {
  // Static, because the reference outlives the call.
  static const Map none;
  auto found = _tables.find(table);
  return found == _tables.end() ? none : found->second.rows.map();
}

const Map& Tables::row(const std::string& table, int64_t id) const { return rows(table)[std::to_string(id)].map(); }

const Value& Tables::setting(std::string_view name) const {
  static const Value none;
  for (auto [id, row] : rows("settings")) {
    if (row["name"].text() == name) return row["value"];
  }
  return none;
}

Map Tables::hashes() const {
  Map hashes;
  for (auto& [name, table] : _tables) hashes.set(name, table.hash);
  return hashes;
}

List Tables::newerThan(const Map& form) const {
  List instructions;
  for (auto& [name, table] : _tables) {
    // The table "settings" is compared with the form's "settings_hash". A table that only the
    // client knows brings no instruction.
    if (form[name + "_hash"].text() == table.hash) continue;
    instructions.push_back(Map{{"0", "TypeSet"}, {"table", name}, {"data", table.rows}});
  }
  return instructions;
}
}  // namespace backend
