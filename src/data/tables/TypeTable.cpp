/*
 * Keeps the rows of one design table in order and answers lookups, filters, sorting and random
 * draws on them. A row stays plain data until made turns it, in place, into a TypeRow; from then
 * on each lookup yields that same object. Filtered tables share these objects with their source,
 * and next, prev and containsRow rely on comparing addresses. Overrides are passed on to the rows,
 * which hand back the old cells.
 */
#include "data/tables/TypeTable.h"

#include "base/Log.h"
#include "base/Random.h"
#include "data/rows/RowOrder.h"
#include "server/start/Config.h"

namespace Tarnwell::Ostrand {

TypeTable::TypeTable(std::string name, const Value& data, std::string hash)
    : _name(std::move(name)), _hash(std::move(hash)), _rows(data.map()) {}

void TypeTable::append(const Value& data) {
  for (auto [key, columns] : data.map()) _rows.set(key, columns);
  changed();
}

// A row becomes an object when somebody looks at it: most of them nobody ever does.
Held<TypeRow> TypeTable::made(std::string_view key, Value& row) const {
  if (row.kind() != Value::Kind::Object) {
    if (!row.isMap())
      Log::Error("Row " + std::string(key) + " of table " + _name + " has no columns");
    // Rows may come without an id, their key being enough. It has to be added before the TypeRow
    // is built from these columns, since next, prev and the log lines read it.
    if (!row.map().has("id")) row.editMap().set("id", key);
    row = std::make_shared<TypeRow>(row, *this);
  }
  return std::static_pointer_cast<TypeRow>(row.object());
}

Held<TypeRow> TypeTable::row(std::string_view key) const {
  Value* found = _rows.find(key);
  return found ? made(key, *found) : nullptr;
}

Held<TypeRow> TypeTable::rowAt(size_t place) const {
  return place < _rows.size() ? made(_rows.at(place).key, _rows.valueAt(place)) : nullptr;
}

Held<TypeRow> TypeTable::first() const { return rowAt(0); }
// In an empty table, count() - 1 becomes the greatest size_t, which rowAt answers with none.
Held<TypeRow> TypeTable::last() const { return rowAt(count() - 1); }

std::vector<Held<TypeRow>> TypeTable::toList() const {
  std::vector<Held<TypeRow>> rows;
  for (size_t i = 0; i < count(); ++i) rows.push_back(rowAt(i));
  return rows;
}

Held<TypeRow> TypeTable::named(std::string_view name) const {
  // The index is built at the first call, which makes every row into an object. Where several rows
  // share a name, the first one in table order wins.
  if (!_named) {
    _named = Map();
    for (TypeRow& row : *this)
      if (std::string own = textForm(row["name"]); !_named->has(own))
        _named->set(own, row.shared_from_this());
  }
  return std::static_pointer_cast<TypeRow>((*_named)[name].object());
}

// --- Filters ---

template <class Test>
Held<TypeTable> TypeTable::filtered(Test passes) const {
  auto matching = std::make_shared<TypeTable>(_name);
  // rowAt has to come before the value is copied: it puts the TypeRow into _rows, so both tables
  // then hold the same object. Copied earlier, the plain data would become a second, separate row.
  for (size_t i = 0; i < count(); ++i)
    if (passes(*rowAt(i))) matching->_rows.set(_rows.at(i).key, _rows.at(i).value);
  return matching;
}

Held<TypeTable> TypeTable::where(std::string_view column, std::string_view oper,
                                 const Value& value) const {
  // Whole numbers are compared as such because a float is exact only up to 16777216; 16777217
  // would equal it.
  if (value.kind() == Value::Kind::Int || value.kind() == Value::Kind::Long)
    return filtered([&, wanted = *value.toLong()](const TypeRow& row) {
      auto cell = row[column].toLong();
      // A cell that cannot be read as a number passes no test, not even "!=".
      return cell && test(*cell, wanted, oper);
    });
  if (value.isNumber())
    return filtered([&, wanted = *value.toFloat()](const TypeRow& row) {
      auto cell = row[column].toFloat();
      return cell && test(*cell, wanted, oper);
    });
  std::string text = textForm(value);
  return filtered(
      [&](const TypeRow& row) { return testString(textForm(row[column]), text, oper); });
}

Held<TypeTable> TypeTable::where(std::string_view column, OstrandRowSet::Operator oper,
                                 std::string_view text) const {
  // The enum's value is the place in OperatorTexts: GreaterThanOrEquals is 4 and gives ">=". For
  // None, which is -1, at() throws std::out_of_range.
  return where(column, OstrandRowSet::OperatorTexts.at(size_t(oper)), text);
}

// Both sides are compared as text, so the number 7 in a cell matches "7".
static bool among(const std::vector<std::string>& values, const Value& cell) {
  return std::find(values.begin(), values.end(), textForm(cell)) != values.end();
}

Held<TypeTable> TypeTable::whereIn(std::string_view column,
                                   const std::vector<std::string>& values) const {
  return filtered([&](const TypeRow& row) { return among(values, row[column]); });
}

Held<TypeTable> TypeTable::whereNotIn(std::string_view column,
                                      const std::vector<std::string>& values) const {
  return filtered([&](const TypeRow& row) { return !among(values, row[column]); });
}

// One cell that is no number must not cost the player the whole list.
static float number(const TypeRow& row, std::string_view column) {
  return row[column].toFloat().value_or(0);
}

std::vector<Held<TypeRow>> TypeTable::sort(std::string_view column, bool desc) const {
  return sortedBy(
      toList(), [&](const TypeRow& row) { return number(row, column); }, desc);
}

Held<TypeRow> TypeTable::next(const TypeRow& current, std::string_view sortColumn) const {
  // The given one may be of the table that this one has replaced.
  auto own = row(textForm(current["id"]));
  // neighbour looks for the row by its address, and sort lists the same objects that row()
  // returns. When the id is not in this table, it starts from the first row.
  return neighbour(sort(sortColumn), own ? *own : current, 1);
}

Held<TypeRow> TypeTable::prev(const TypeRow& current, std::string_view sortColumn) const {
  auto own = row(textForm(current["id"]));
  // From the first of three rows, (0 + 3 - 1) % 3 is 2, the last one.
  return neighbour(sort(sortColumn), own ? *own : current, -1);
}

float TypeTable::max(std::string_view column) const {
  // Also the answer for an empty table. A cell that is no number counts as 0, so -5 and such a
  // cell give 0.
  float most = -9999;
  for (const TypeRow& row : *this) most = std::max(most, number(row, column));
  return most;
}

std::vector<std::string> TypeTable::listString(std::string_view column) const {
  std::vector<std::string> texts;
  for (const TypeRow& row : *this) texts.push_back(textForm(row[column]));
  return texts;
}

bool TypeTable::containsRow(const TypeRow& row) const {
  // Compares objects and not ids: a row found by a filter on this table is contained, one with the
  // same id from a replaced table is not.
  for (const TypeRow& own : *this)
    if (&own == &row) return true;
  return false;
}

Held<TypeRow> TypeTable::random() const {
  auto rows = toList();
  return rows.empty() ? nullptr : rows[size_t(Random::App().whole(0, int(rows.size())))];
}

Held<TypeRow> TypeTable::weightedRandom(std::string_view column) const {
  auto weight = [&](const TypeRow& row) { return row[column].toInt().value_or(0); };
  int sum = 0;
  for (const TypeRow& row : *this) sum += weight(row);
  int drawn = Random::App().whole(1, sum + 1);
  // Each row takes as many of the draws as its weight. With weights 2, 0 and 3, the draws 1 and 2
  // give the first row and 3 to 5 the third. A weight of 0, which also stands for a cell that is
  // no integer, is never drawn. An empty table gives none.
  for (TypeRow& row : *this)
    if ((drawn -= weight(row)) <= 0) return row.shared_from_this();
  return nullptr;
}

Held<TypeRow> TypeTable::alt(const List& keys) const {
  const List& columns = Config::OstrandTypeAlts.get()[_name].list();
  if (columns.empty()) return nullptr;
  auto hasKeys = [&](const TypeRow& row) {
    auto same = [&](const Value& column, const Value& key) {
      return textForm(row[column.text()]) == textForm(key);
    };
    // Columns and keys are paired by position, and std::equal also compares their number, so too
    // few or too many keys match no row.
    return std::equal(columns.begin(), columns.end(), keys.begin(), keys.end(), same);
  };
  return filtered(hasKeys)->first();
}

Map TypeTable::setOverrides(const Map& rows) {
  Map before;
  for (auto [key, cells] : rows)
    if (auto known = row(key)) before.set(key, known->setOverrides(cells.map()));
  changed();
  return before;
}

Map TypeTable::data() const {
  Map all;
  all.reserve(count());
  for (auto [key, row] : _rows)
    all.set(key, row.kind() == Value::Kind::Object ? Value(this->row(key)->columns()) : row);
  return all;
}

}  // namespace Tarnwell::Ostrand
