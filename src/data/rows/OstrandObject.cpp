/*
 * Builds the row sets that the definition of the type lists, and passes reads and the server's
 * instructions on to them by name. All look-ups go through find(); operator[] adds a log line for
 * a missing set, and getRowSet() an exception. The shortcuts for single values work on the default
 * row, which is in the row set named after the type.
 */
#include "data/rows/OstrandObject.h"

#include "base/Log.h"
#include "data/authorities/OstrandAuthority.h"
#include "data/authorities/OstrandWrite.h"

namespace Tarnwell::Ostrand {

OstrandObject::OstrandObject(std::string id, std::string type, OstrandAuthority& authority)
    : _id(std::move(id)), _type(std::move(type)), _authority(authority) {
  for (const std::string& name : authority.getDef(_type)) {
    _rowSets.push_back(std::make_shared<OstrandRowSet>(*this, name));
    // Read at once, so that the rows are there when the constructor returns.
    if (authority.keepsFiles()) OstrandWrite::Read(*_rowSets.back());
  }
}

Held<OstrandRowSet> OstrandObject::find(std::string_view name) const {
  for (const auto& rowSet : _rowSets)
    if (rowSet->name() == name) return rowSet;
  return nullptr;
}

Held<OstrandRowSet> OstrandObject::operator[](std::string_view name) const {
  auto rowSet = find(name);
  if (!rowSet) Log::Error("Cannot find rowset" + std::string(name));
  return rowSet;
}

OstrandRowSet& OstrandObject::getRowSet(std::string_view name) const {
  if (auto rowSet = find(name)) return *rowSet;
  throw std::runtime_error("Cannot find rowset" + std::string(name));
}

// The name is the type with an "s" behind it: "user" leads to "users". A missing row set throws,
// while a missing row gives none, which val() and getInt() turn into 0.
Held<OstrandRow> OstrandObject::defaultRow() const { return getRowSet(_type + "s").get(); }
Held<OstrandRow> OstrandObject::getOrCreateDefaultRow() {
  return getRowSet(_type + "s").getOrCreate();
}
Held<OstrandRow> OstrandObject::personal() { return getRowSet("personal").getOrCreate(); }

Value OstrandObject::val(std::string_view column) const {
  auto row = defaultRow();
  return row ? (*row)[column] : 0;
}

int OstrandObject::getInt(std::string_view column) const {
  auto row = defaultRow();
  return row ? row->getInt(column) : 0;
}

Map OstrandObject::nativeData() const {
  Map sets;
  for (const auto& rowSet : _rowSets) sets.set(rowSet->name(), rowSet->nativeData());
  return sets;
}

// Replaces whole row sets by name and adds those not yet known. Sets that the map does not name
// keep their rows.
void OstrandObject::setNativeData(const Map& sets) {
  for (auto [name, rows] : sets) {
    auto fresh = std::make_shared<OstrandRowSet>(*this, std::string(name));
    fresh->setNativeData(rows.map());
    // Filling a row set does not mark it as changed, so it is done here; otherwise the new rows
    // would not be reported for writing.
    if (_authority.keepsFiles()) fresh->deviceAuthorityBecomeDirty();
    auto old = std::find_if(_rowSets.begin(), _rowSets.end(),
                            [&](const auto& set) { return set->name() == name; });
    if (old != _rowSets.end())
      *old = fresh;
    else
      _rowSets.push_back(fresh);
  }
}

void OstrandObject::reset() {
  for (const auto& rowSet : _rowSets) rowSet->reset();
}

// The same meta serves twice: "row_set" picks the set here, and the set then takes the row's "key"
// from it.
void OstrandObject::update(const Map& meta, Map data) {
  if (auto rowSet = (*this)[meta["row_set"].text()]) rowSet->update(meta, std::move(data));
}

void OstrandObject::delete_(const Map& meta) {
  if (auto rowSet = (*this)[meta["row_set"].text()]) rowSet->delete_(meta);
}

}  // namespace Tarnwell::Ostrand
