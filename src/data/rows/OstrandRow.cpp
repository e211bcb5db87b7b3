/*
 * Reads and changes the columns of one row. Reading goes through find(), which tries the row's own
 * data and then its design row; the typed getters convert what comes back. Changing follows a
 * fixed order: events before, new data, the dirty mark for authorities that keep files, events
 * after, and a notice for the next frame. Events of the row set are raised through its
 * deviceAuthority methods, or by the set itself when the change comes from there.
 */
#include "data/rows/OstrandRow.h"

#include "base/Json.h"
#include "data/authorities/OstrandAuthority.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/App.h"

std::string textForm(const Value& value) {
  auto text = value.toText();
  // Values without a text form of their own are written as JSON.
  return text ? std::move(*text) : Json::Write(value);
}

namespace Tarnwell::Ostrand {

OstrandRow::OstrandRow(OstrandRowSet& rowSet, Map data) : _data(std::move(data)), _rowSet(rowSet) {}

OstrandRowSet& OstrandRow::rowSet() const { return *_rowSet; }
OstrandAuthority& OstrandRow::authority() const { return _rowSet->ostrandObject().authority(); }

Value OstrandRow::operator[](std::string_view column) const {
  Value value = find(column);
  // Only here does none become 0. get() asks find() directly, so that there a missing column gives
  // the empty value of its type.
  if (value.isNone()) value = 0;
  return value;
}

// Rows without a design row of their own may still be asked for its columns.
static void expectColumn(const Ref<OstrandRowSet>& set, std::string_view column) {
  if (!set) return;
  const OstrandObject& object = set->ostrandObject();
  const Columns& known = object.authority().columns;
  // A column known for the row set needs no look at the design table.
  if (known.has(object.type(), set->name(), column)) return;
  const Held<TypeTable> designs = TypeSelect::raw().find(set->name());
  // The first design row speaks for the whole table: if it has the column, asking for it is
  // accepted.
  const Held<TypeRow> design = designs ? designs->first() : nullptr;
  if (!design || !design->has(column)) known.expect(object.type(), set->name(), column);
}

Value OstrandRow::find(std::string_view column) const {
  const Value* own = _data.find(column);
  // A column that is there but none falls through to the design row as well.
  if (own && !own->isNone()) return *own;
  Held<TypeRow> design = type();
  // Only a column that neither the row nor its design row has is checked. One that the row holds
  // as none is known and passes.
  if (!own && (!design || !design->has(column))) expectColumn(_rowSet, column);
  if (!design) return {};
  const Value& cell = (*design)[column];
  return cell.isText() ? design->getString(column) : cell;
}

void OstrandRow::set(std::string_view column, Value value) {
  auto kept = weak_from_this().lock();  // a listener may take the row out of its set
  bool inFile = authority().keepsFiles();
  // Has to run before the column is stored, since has() would be true afterwards and nothing would
  // be checked.
  if (!_data.has(column)) expectColumn(_rowSet, column);
  if (inFile) _rowSet->deviceAuthorityRowWillUpdate(*this);
  if (OstrandAuthority::SEND_EVENTS) onBeforeUpdate(*this);
  _data.set(column, std::move(value));
  if (inFile) _rowSet->deviceAuthorityBecomeDirty();
  if (OstrandAuthority::SEND_EVENTS) onUpdate(*this);
  noticeChange();
  if (inFile) _rowSet->deviceAuthorityRowDidUpdate(*this);
}

// Does nothing unless the authority keeps files. All columns go in between one pair of events, so
// listeners never see a half-merged row, as they could with a set() for each column.
void OstrandRow::update(const Map& data) {
  if (!authority().keepsFiles()) return;
  auto kept = weak_from_this().lock();
  _rowSet->deviceAuthorityRowWillUpdate(*this);
  if (OstrandAuthority::SEND_EVENTS) onBeforeUpdate(*this);
  for (auto [column, value] : data) _data.set(column, value);
  _rowSet->deviceAuthorityBecomeDirty();
  if (OstrandAuthority::SEND_EVENTS) onUpdate(*this);
  noticeChange();
  _rowSet->deviceAuthorityRowDidUpdate(*this);
}

void OstrandRow::receiveUpdateFromRowSet(Map data) {
  purgeTarget = false;
  if (OstrandAuthority::SEND_EVENTS) onBeforeUpdate(*this);
  // Replaces where update() merges: a row {"a": 1, "b": 2} that receives {"a": 3} has no "b" of
  // its own any more.
  _data = std::move(data);
  if (authority().keepsFiles()) _rowSet->deviceAuthorityBecomeDirty();
  if (OstrandAuthority::SEND_EVENTS) onUpdate(*this);
  noticeChange();
}

void OstrandRow::willBeDeleted() { onBeforeDelete(*this); }

// The flag lets one notice stand for all changes until it is raised. Without listeners nothing is
// scheduled, so whoever joins later hears only of later changes.
void OstrandRow::noticeChange() {
  if (_frameAfter || !OnFrameAfterChange.any()) return;
  _frameAfter = true;
  nextFrame(later(this, [this] {
    // Taken back before the event, so that a listener who changes the row gets another notice in a
    // later frame.
    _frameAfter = false;
    OnFrameAfterChange(*this);
  }));
}

[[noreturn]] static void cannotRead(std::string_view column, std::string_view kind) {
  throw std::runtime_error("Cannot read column " + std::string(column) + " as " +
                           std::string(kind));
}

std::string OstrandRow::getString(std::string_view column) const {
  return textForm((*this)[column]);
}

// Takes over from getInt() when the row has no number of its own that converts. The design row and
// the 0 for a missing column come in here, through operator[].
int OstrandRow::convertedInt(std::string_view column) const {
  Value value = (*this)[column];
  if (auto whole = value.toInt()) return *whole;
  if (value.isText()) return 0;
  cannotRead(column, "an integer");
}

float OstrandRow::getFloat(std::string_view column) const {
  return (*this)[column].toFloat().value_or(0);
}

double OstrandRow::getDouble(std::string_view column) const {
  Value value = (*this)[column];
  if (auto number = value.toDouble()) return *number;
  if (value.isText()) return 0;
  cannotRead(column, "a number");
}

int64_t OstrandRow::getLong(std::string_view column) const {
  // Cuts the fraction towards zero: 12.9 gives 12 and -12.9 gives -12.
  return Value(std::trunc(getDouble(column))).toLong().value_or(0);
}

Held<OstrandML> OstrandRow::getOML(std::string_view column, int level,
                                   Held<OstrandObject> who) const {
  return OstrandML::Make((*this)[column], level, std::move(who));
}

Held<TypeRow> OstrandRow::type() const {
  const Value* type = _data.find("type");
  // Looks into the row's own data, because find() calls type() for whatever the row lacks. Without
  // this return, a row with no "type" would send getInt() through find() back to here without end.
  if (!type || type->isNone()) return nullptr;
  return TypeSelect::Select(_rowSet->name(), getInt("type"));
}

// Key columns with the values 7 and 2 give "7|2". The order is that of getKeys(), which
// createUnder() in the row set relies on to split a key again.
std::string OstrandRow::rowKey() const {
  std::string key;
  for (const std::string& column :
       authority().getKeys(_rowSet->ostrandObject().type(), _rowSet->name()))
    key += getString(column) + "|";
  // With no key columns the text is empty, and there is no last "|" to take off.
  if (!key.empty()) key.pop_back();
  return key;
}

Held<OstrandRow> OstrandRow::next() const { return neighbour(_rowSet->toList(), *this, 1); }
Held<OstrandRow> OstrandRow::prev() const { return neighbour(_rowSet->toList(), *this, -1); }

}  // namespace Tarnwell::Ostrand
