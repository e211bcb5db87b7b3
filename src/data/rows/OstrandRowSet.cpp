/*
 * Holds rows under text keys, applies changes to them and answers queries. Instructions and new
 * rows meet in updateRow(), removals in removeRow(); both raise the events around the change, see
 * to the dirty mark where the authority keeps files, and ask for one notice in the next frame.
 * Changes made on a row itself come back through the deviceAuthority methods. Queries leave the
 * set as it is, and where() gives a new set that shares the row objects.
 */
#include "data/rows/OstrandRowSet.h"

#include "base/Log.h"
#include "data/authorities/OstrandAuthority.h"
#include "data/authorities/OstrandWrite.h"
#include "engine/scene/App.h"

namespace Tarnwell::Ostrand {

OstrandRowSet::OstrandRowSet(OstrandObject& object, std::string name)
    : _object(object), _name(std::move(name)) {}

OstrandObject& OstrandRowSet::ostrandObject() const { return *_object; }

// Builds a key in the form of OstrandRow::rowKey(): 7 and "a" give "7|a", and no parts give "".
std::string OstrandRowSet::joined(std::initializer_list<Value> parts) {
  std::string key;
  for (const Value& part : parts) key += textForm(part) + "|";
  if (!key.empty()) key.pop_back();
  return key;
}

// --- Changes ---

Held<OstrandRow> OstrandRowSet::findOrCreate(const std::string& key) {
  auto row = _rows.find(key);
  return row ? row : createUnder(key, {});
}

// Fills the key columns from the key, so that rowKey() of the new row gives the same key again.
// With two key columns, "7|2" puts the text "7" into the first and "2" into the second. Columns
// for which the key has no part left get an empty text.
Held<OstrandRow> OstrandRowSet::createUnder(const std::string& key, Map data) {
  std::string_view rest = key;
  for (const std::string& column : _object->authority().getKeys(_object->type(), _name)) {
    size_t end = std::min(rest.find('|'), rest.size());
    data.set(column, rest.substr(0, end));
    // The last part has no "|" behind it, so the step is limited to what is left; remove_prefix()
    // must not go past the end.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  updateRow(key, std::move(data));
  // Looked up again, since a listener may have removed the row during the events; the result is
  // none then.
  return _rows.find(key);
}

void OstrandRowSet::update(const Map& meta, Map data) {
  updateRow(textForm(meta["key"]), std::move(data));
}

// For a new row the set raises onBeforeUpdate with null, onBeforeAdd, onAdd and onUpdate. For a
// known one its onBeforeUpdate and onUpdate enclose the row's own pair.
void OstrandRowSet::updateRow(std::string_view key, Map data) {
  // Read once, so that the events before and after a change stay paired even if a listener
  // switches the flag.
  bool sends = OstrandAuthority::SEND_EVENTS;
  auto row = _rows.find(key);
  if (sends) onBeforeUpdate(row.get());
  if (row) {
    // Sets the dirty mark itself, which is why only the other branch does so here.
    row->receiveUpdateFromRowSet(std::move(data));
  } else {
    if (sends) onBeforeAdd(*this);
    row = std::make_shared<OstrandRow>(*this, std::move(data));
    // Stored before onAdd, so that listeners already find the row in the set.
    _rows.set(key, row);
    if (_object->authority().keepsFiles()) deviceAuthorityBecomeDirty();
    if (sends) onAdd(*row);
  }
  if (sends) onUpdate(*row);
  noticeChange();
}

// Removes under the key of the instruction, not one worked out from the columns. For an unknown
// key the frame notice still goes out.
void OstrandRowSet::delete_(const Map& meta) {
  std::string key = textForm(meta["key"]);
  if (auto row = _rows.find(key))
    removeRow(*row, key);
  else
    noticeChange();
}

// The key comes from the present columns, so these must still hold the values under which the row
// was stored.
void OstrandRowSet::delete_(OstrandRow& row) { removeRow(row, row.rowKey()); }

void OstrandRowSet::removeRow(OstrandRow& row, std::string_view key) {
  // The set may be the last holder of the row, and onDelete still needs it after the removal.
  auto kept = row.shared_from_this();
  if (OstrandAuthority::SEND_EVENTS) onBeforeDelete(row);
  row.willBeDeleted();
  _rows.remove(key);
  if (_object->authority().keepsFiles()) deviceAuthorityBecomeDirty();
  if (OstrandAuthority::SEND_EVENTS) onDelete(row);
  noticeChange();
}

// Drops all rows at once without telling their listeners; only the frame notice goes out.
void OstrandRowSet::reset() {
  _rows.clear();
  noticeChange();
  if (_object->authority().keepsFiles()) deviceAuthorityBecomeDirty();
}

void OstrandRowSet::noticeChange() {
  if (_frameAfter || !OnFrameAfterChange.any()) return;
  _frameAfter = true;
  nextFrame(later(this, [this] {
    _frameAfter = false;
    OnFrameAfterChange();
  }));
}

Map OstrandRowSet::nativeData() const {
  Map rows;
  for (auto row = _rows.begin(); row != nullptr; ++row) rows.set(row.key(), (*row).nativeData());
  return rows;
}

// Adds rows, or replaces those under the same key, and keeps the others. It raises no events and
// sets no dirty mark, which is left to the caller.
void OstrandRowSet::setNativeData(const Map& rows) {
  for (auto [key, columns] : rows)
    _rows.set(key, std::make_shared<OstrandRow>(*this, columns.map()));
}

// With its counterpart below, lets listeners of the set hear of changes made directly on a row,
// which do not pass through updateRow().
void OstrandRowSet::deviceAuthorityRowWillUpdate(OstrandRow& row) {
  if (OstrandAuthority::SEND_EVENTS) onBeforeUpdate(&row);
}

void OstrandRowSet::deviceAuthorityRowDidUpdate(OstrandRow& row) {
  if (OstrandAuthority::SEND_EVENTS) onUpdate(row);
  noticeChange();
}

void OstrandRowSet::deviceAuthorityBecomeDirty() {
  // Only the first change reports the set for writing; further ones are silent for as long as the
  // flag is up.
  if (!std::exchange(_deviceAuthorityDirty, true)) _object->authority().write().becameDirty(*this);
}

// --- Queries ---

Held<OstrandRow> OstrandRowSet::first() const { return _rows.begin().item(); }

OstrandRowSet::Operator OstrandRowSet::ToOperator(std::string_view text) {
  auto found = std::find(OperatorTexts.begin(), OperatorTexts.end(), text);
  // The place of the text is the number of the operator, so OperatorTexts and the enumeration must
  // keep the same order.
  if (found != OperatorTexts.end()) return Operator(found - OperatorTexts.begin());
  Log::Error("Unknown operator \"" + std::string(text) + "\"");
  // No cell passes test() with None, so an unknown operator makes where() give an empty set.
  return Operator::None;
}

// The result holds the same row objects under the same keys, so changing a row there changes it
// here too. The rows still name their first set as rowSet(), and filling the result raises no
// events.
Held<OstrandRowSet> OstrandRowSet::where(std::string_view column, Operator oper,
                                         const Value& value) const {
  auto matching = std::make_shared<OstrandRowSet>(*_object, _name);
  for (auto row = _rows.begin(); row != nullptr; ++row)
    if (test((*row)[column], oper, value)) matching->_rows.set(row.key(), row.item());
  return matching;
}

// The cell as a value of that kind; none when it does not convert.
static Value converted(const Value& cell, Value::Kind kind) {
  auto value = [](const auto& result) { return result ? Value(*result) : Value(); };
  switch (kind) {
    case Value::Kind::Bool:
      return value(cell.toBool());
    case Value::Kind::Int:
      return value(cell.toInt());
    case Value::Kind::Long:
      return value(cell.toLong());
    case Value::Kind::Float:
      return value(cell.toFloat());
    case Value::Kind::Double:
      return value(cell.toDouble());
    case Value::Kind::Text:
      return value(cell.toText());
    default:
      return cell.kind() == kind ? cell : Value();
  }
}

// Converts the cell to the kind of the value before comparing for equality, so the text "5" equals
// the number 5. Greater and less compare both sides as floats.
bool OstrandRowSet::test(const Value& cell, Operator oper, const Value& value) {
  if (oper == Operator::In || oper == Operator::NotIn) {
    const List& list = value.list();
    // Each element is compared in its own kind, so a list may mix numbers and texts. With an empty
    // list In is false and NotIn true.
    bool among = std::any_of(list.begin(), list.end(), [&](const Value& element) {
      return test(cell, Operator::Equals, element);
    });
    return among == (oper == Operator::In);
  }
  Value same = converted(cell, value.kind());
  // A cell that does not convert fails every comparison, NotEquals included: "abc" against 5 is
  // false both ways. NotIn differs, as a cell that matches no element passes.
  if (same.isNone()) return false;
  auto left = cell.toFloat(), right = value.toFloat();
  switch (oper) {
    case Operator::Equals:
      return same == value;
    case Operator::NotEquals:
      return same != value;
    case Operator::GreaterThan:
      return left && right && *left > *right;
    case Operator::LessThan:
      return left && right && *left < *right;
    case Operator::GreaterThanOrEquals:
      return left && right && *left >= *right;
    case Operator::LessThanOrEquals:
      return left && right && *left <= *right;
    default:
      return false;
  }
}

std::vector<Held<OstrandRow>> OstrandRowSet::sort(std::string_view column, bool desc) const {
  // Orders by number; a cell that is no number counts as 0.
  return sortedBy(
      toList(), [&](const OstrandRow& row) { return row[column].toDouble().value_or(0); }, desc);
}

float OstrandRowSet::sum(std::string_view column) const {
  float sum = 0;
  for (const OstrandRow& row : *this) sum += row.getFloat(column);
  return sum;
}

float OstrandRowSet::max(std::string_view column) const {
  // The search starts at 0, which is also the answer for an empty set.
  float most = 0;
  for (const OstrandRow& row : *this) most = std::max(most, row.getFloat(column));
  return most;
}

// Rows without the column read as 0 and count together as one value.
int OstrandRowSet::distinct(std::string_view column) const {
  std::vector<Value> values;
  for (const OstrandRow& row : *this) {
    Value value = row[column];
    if (std::none_of(values.begin(), values.end(),
                     [&](const Value& known) { return known.sameKind(value); }))
      values.push_back(std::move(value));
  }
  return int(values.size());
}

// Takes the rows' own columns only, without design rows and without the 0 for what is missing.
// There is one entry for each row, so places match the order of the set.
List OstrandRowSet::list(std::string_view column) const {
  List values;
  for (const OstrandRow& row : *this) values.push_back(row.nativeData()[column]);
  return values;
}

// Sorts the whole set afresh at each call, so the neighbour follows the present values of the
// column.
Held<OstrandRow> OstrandRowSet::next(const OstrandRow& current, std::string_view column) const {
  return neighbour(sort(column), current, 1);
}

Held<OstrandRow> OstrandRowSet::prev(const OstrandRow& current, std::string_view column) const {
  return neighbour(sort(column), current, -1);
}

}  // namespace Tarnwell::Ostrand
