/*
 * Holds the rows of one table by key and answers questions about them. Filters return a new table
 * that shares its rows with this one, while sorting and listing return vectors. The index by name
 * is built at the first lookup. Sorting, max and the weighted draw read cells through number,
 * where a cell that is no number counts as 0.
 */
#include "data/TypeTable.h"

#include "engine/values/Random.h"
#include "engine/values/Sorted.h"

namespace Tarnwell::Ostrand {

TypeTable::TypeTable(std::string name, const Value& data, std::string hash)
    : _name(std::move(name)), _hash(std::move(hash)) {
  append(data);
}

void TypeTable::append(const Value& data) {
  for (auto [key, columns] : data.map()) {
    Value row = columns.map();
    // A row without an id gets its key as one: {"7": {"cost": 5}} gives a row with cost 5 and id
    // 7. An id of its own is kept.
    if (!row.map().has("id")) row.editMap().set("id", key);
    _rows.set(key, std::make_shared<TypeRow>(std::move(row), *this));
  }
  changed();
}

Held<TypeRow> TypeTable::first() const { return _rows.begin().item(); }

Held<TypeRow> TypeTable::last() const {
  auto rows = toList();
  return rows.empty() ? nullptr : rows.back();
}

Held<TypeRow> TypeTable::named(std::string_view name) const {
  if (!_named) {
    _named = std::make_shared<Keyed<TypeRow>>();
    // When several rows share a name, the first in table order is the one found.
    for (TypeRow& row : *this)
      if (std::string own = textForm(row["name"]); !_named->find(own)) _named->set(own, row.shared_from_this());
  }
  return _named->find(name);
}

// Filters

template <class Test>
Held<TypeTable> TypeTable::filtered(Test test) const {
  // Only the holders are copied. The rows stay the same objects, so containsRow finds a filtered
  // row in the original table too, and a change to a row shows in both.
  auto matching = std::make_shared<TypeTable>(_name);
  for (auto row = _rows.begin(); row != nullptr; ++row)
    if (test(*row)) matching->_rows.set(row.key(), row.item());
  return matching;
}

// An operator that is none of these six gives false, so no row matches.
template <class T>
static bool compare(T cell, std::string_view oper, T value) {
  if (oper == "=") return cell == value;
  if (oper == "!=") return cell != value;
  if (oper == ">") return cell > value;
  if (oper == "<") return cell < value;
  if (oper == ">=") return cell >= value;
  return oper == "<=" && cell <= value;
}

Held<TypeTable> TypeTable::where(std::string_view column, std::string_view oper, const Value& value) const {
  // Whole numbers are compared as long because a float would lose digits: 16777217 and 16777216
  // are the same float. A cell that yields no number drops out whatever the operator, even with
  // "!=".
  if (value.kind() == Value::Kind::Int || value.kind() == Value::Kind::Long)
    return filtered([&, wanted = *value.toLong()](const TypeRow& row) {
      auto cell = row[column].toLong();
      return cell && compare(*cell, oper, wanted);
    });
  if (value.isNumber())
    return filtered([&, wanted = *value.toFloat()](const TypeRow& row) {
      auto cell = row[column].toFloat();
      return cell && compare(*cell, oper, wanted);
    });
  std::string text = textForm(value);
  // Everything else is compared in text form: "=" keeps the rows whose text is equal, "!=" those
  // whose text differs.
  return filtered([&](const TypeRow& row) { return (textForm(row[column]) == text) == (oper == "="); });
}

// The cell is compared by its text form, so a number 5 matches "5".
static bool among(const std::vector<std::string>& values, const Value& cell) {
  return std::find(values.begin(), values.end(), textForm(cell)) != values.end();
}

Held<TypeTable> TypeTable::whereIn(std::string_view column, const std::vector<std::string>& values) const {
  return filtered([&](const TypeRow& row) { return among(values, row[column]); });
}

Held<TypeTable> TypeTable::whereNotIn(std::string_view column, const std::vector<std::string>& values) const {
  return filtered([&](const TypeRow& row) { return !among(values, row[column]); });
}

// One cell that is no number must not cost the player the whole list.
static float number(const TypeRow& row, std::string_view column) { return row[column].toFloat().value_or(0); }

std::vector<Held<TypeRow>> TypeTable::sort(std::string_view column, bool desc) const {
  // Each number is read once and kept beside its row, so the comparison need not convert cells
  // again. Both directions compare strictly, as a sort requires for equal numbers.
  std::vector<std::pair<float, Held<TypeRow>>> rows;
  for (auto& row : toList()) rows.emplace_back(number(*row, column), row);
  rows = sorted(std::move(rows),
                [desc](const auto& a, const auto& b) { return desc ? a.first > b.first : a.first < b.first; });
  std::vector<Held<TypeRow>> result;
  for (auto& [number, row] : rows) result.push_back(std::move(row));
  return result;
}

Held<TypeRow> TypeTable::next(const TypeRow& current, std::string_view sortColumn) const {
  return neighbour(current, sortColumn, 1);
}

Held<TypeRow> TypeTable::prev(const TypeRow& current, std::string_view sortColumn) const {
  return neighbour(current, sortColumn, -1);
}

Held<TypeRow> TypeTable::neighbour(const TypeRow& current, std::string_view sortColumn, int step) const {
  auto rows = sort(sortColumn);
  if (rows.empty()) return nullptr;
  // The order is a ring. Adding the size before the step keeps the sum from ending below zero:
  // with three rows, prev of the first gives (0 + 3 - 1) % 3 = 2, the last. The row is recognised
  // by its address, not by its id.
  for (size_t i = 0; i < rows.size(); ++i)
    if (rows[i].get() == &current) return rows[(i + rows.size() + size_t(step)) % rows.size()];
  // A row that is not in this table has no neighbours, so next starts at the front and prev at the
  // back.
  return step > 0 ? rows.front() : rows.back();
}

float TypeTable::max(std::string_view column) const {
  // This is also the answer for an empty table.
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
  for (const TypeRow& own : *this)
    if (&own == &row) return true;
  return false;
}

Held<TypeRow> TypeTable::random() const {
  auto rows = toList();
  return rows.empty() ? nullptr : rows[size_t(Random::App().whole(0, int(rows.size())))];
}

Held<TypeRow> TypeTable::weightedRandom(std::string_view column) const {
  int sum = 0;
  for (const TypeRow& row : *this) sum += int(number(row, column));
  // Draws from 1 to the sum, then takes weights off until nothing is left. With weights 2, 0 and
  // 3, a draw of 3 goes to 1, stays 1 and falls to -2, so the third row is taken; 1 and 2 give the
  // first. A row of weight 0 is never taken, and fractions are cut off, so 0.9 counts as 0. The
  // sum must cut them in the same way as the loop.
  int drawn = Random::App().whole(1, sum + 1);
  for (TypeRow& row : *this)
    if ((drawn -= int(number(row, column))) <= 0) return row.shared_from_this();
  return nullptr;
}

Map TypeTable::setOverrides(const Map& rows) {
  Map before;
  // Keys without a row are skipped and do not appear in the answer, which has the same shape as
  // the argument. The rows change in place, so filtered tables that share them change too.
  for (auto [key, cells] : rows)
    if (auto row = _rows.find(key)) before.set(key, row->setOverrides(cells.map()));
  changed();
  return before;
}

Map TypeTable::data() const {
  Map all;
  for (auto row = _rows.begin(); row != nullptr; ++row) all.set(row.key(), (*row).columns());
  return all;
}

}  // namespace Tarnwell::Ostrand
