/*
 * Holds the design tables by name, together with the cells that the overrides in force have
 * replaced. SetOverrides writes new values into the tables and keeps the old ones in replaced;
 * RetoreOverrides writes those back through the same TypeTable::setOverrides. Register and Append
 * therefore also have to drop what replaced holds for the rows they bring.
 */
#include "data/tables/TypeSelect.h"

#include <set>

#include "base/Global.h"
#include "base/Log.h"
#include "base/Nearest.h"

namespace Tarnwell::Ostrand {

static Global<Keyed<TypeTable>> tables;
static Global<Map> replaced;  // what the overrides in force have replaced: table: row key: column

// All of them come together, so one that is missing then is misspelt.
Held<TypeTable> TypeSelect::Select(std::string_view table) {
  static Global<std::set<std::string, std::less<>>> told;
  auto found = tables->find(table);
  if (!found && tables->size() && told->emplace(table).second)
    Log::Warning("No design table " + std::string(table) +
                 "; nearest: " + nearestTo(table, TableList()));
  return found;
}

Held<TypeRow> TypeSelect::Select(std::string_view table, const Value& id) {
  auto found = tables->find(table);
  auto row = id.toInt();
  return found && row ? found->row(*row) : nullptr;
}

const Keyed<TypeTable>& TypeSelect::raw() { return *tables; }

std::vector<std::string> TypeSelect::TableList() {
  std::vector<std::string> names;
  for (const TypeTable& table : raw()) names.push_back(table.name());
  return names;
}

void TypeSelect::Register(Held<TypeTable> table) {
  // Without this, the next RetoreOverrides would write cells of the old table into the new one.
  replaced->remove(table->name());
  tables->set(table->name(), table);
}

// New rows are no longer what the overrides have replaced.
void TypeSelect::Append(const std::string& name, const Value& data) {
  if (!tables->size()) return;
  auto table = tables->find(name);
  if (!table) return Register(std::make_shared<TypeTable>(name, data));
  table->append(data);
  if (Value* rows = replaced->find(name))
    for (auto [key, row] : data.map()) rows->editMap().remove(key);
}

void TypeSelect::SetOverrides(const Value& overrides) {
  // Goes first so that replaced holds the original values. If power is 5, one set makes it 9 and
  // the next 7, then 5 is saved again and not 9.
  RetoreOverrides();
  for (auto [name, rows] : overrides.map())
    if (auto table = tables->find(name)) replaced->set(name, table->setOverrides(rows.map()));
}

void TypeSelect::RetoreOverrides() {
  for (auto [name, rows] : *replaced)
    if (auto table = tables->find(name)) table->setOverrides(rows.map());
  replaced->clear();
}

void TypeSelect::LoadTranslations(const Map& texts) {
  for (auto [place, text] : texts) {
    size_t first = place.find('.'), second = place.find('.', first + 1);
    // "heroes.12.name" has its dots at 6 and 9, which gives table "heroes", row "12" and column
    // "name". Further dots belong to the column. With fewer than two dots, second is npos and the
    // entry is skipped.
    if (second == place.npos) continue;
    auto table = tables->find(place.substr(0, first));
    std::string_view row = place.substr(first + 1, second - first - 1),
                     column = place.substr(second + 1);
    // The answer is not kept in replaced, so RetoreOverrides does not know of these writes.
    if (table) table->setOverrides({{row, Map{{column, text.isText() ? text : Value()}}}});
  }
}

}  // namespace Tarnwell::Ostrand
