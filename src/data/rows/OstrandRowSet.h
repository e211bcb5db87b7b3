#pragma once
#include <array>

#include "data/rows/Keyed.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/RowOrder.h"

namespace Tarnwell::Ostrand {

// The rows of one name that a data object has, by key. for (OstrandRow& row : set) may change the
// set as it goes.
class OstrandRowSet : public Object, public std::enable_shared_from_this<OstrandRowSet> {
 public:
  enum class Operator {
    None = -1,
    Equals,
    NotEquals,
    GreaterThan,
    LessThan,
    GreaterThanOrEquals,
    LessThanOrEquals,
    In,
    NotIn
  };
  static constexpr std::array<std::string_view, 8> OperatorTexts{"=",  "!=", ">",  "<",
                                                                 ">=", "<=", "in", "notin"};
  static Operator ToOperator(std::string_view text);  // None, with a log line, for an unknown one

  // Raised only while OstrandAuthority::SEND_EVENTS is on.
  Event<OstrandRow*> onBeforeUpdate;  // none: a new row is about to come
  Event<OstrandRowSet&> onBeforeAdd;
  Event<OstrandRow&> onAdd;
  Event<OstrandRow&> onUpdate;  // after onAdd, too
  Event<OstrandRow&> onBeforeDelete, onDelete;
  Event<> OnFrameAfterChange;  // once, in the frame after any number of changes

  OstrandRowSet(OstrandObject& object, std::string name);

  // A key is made of parts: get(), get(4), get("a", 7).
  template <class... Parts>
  Held<OstrandRow> get(const Parts&... parts) const {
    return _rows.find(toKey(parts...));
  }
  template <class Part>
  Held<OstrandRow> operator[](const Part& part) const {
    return get(part);
  }
  // A row made here enters like one from the server; the server does not learn of it.
  template <class... Parts>
  Held<OstrandRow> getOrCreate(const Parts&... parts) {
    return findOrCreate(toKey(parts...));
  }
  template <class... Parts>
  Held<OstrandRow> create(Map data, const Parts&... parts) {
    return createUnder(toKey(parts...), std::move(data));
  }
  template <class... Parts>
  static std::string toKey(const Parts&... parts) {
    if constexpr (sizeof...(Parts) == 1 && (std::is_convertible_v<Parts, std::string_view> && ...))
      return std::string(std::string_view(parts)...);
    else
      return joined({Value(parts)...});
  }

  const std::string& name() const { return _name; }
  OstrandObject& ostrandObject() const;
  size_t count() const { return _rows.size(); }
  auto begin() const { return _rows.begin(); }
  auto end() const { return _rows.end(); }
  Held<OstrandRow> first() const;
  std::vector<Held<OstrandRow>> toList() const { return _rows.list(); }

  // The matching rows as they are now. The value's kind decides how a cell is compared; "in" and
  // "notin" take a list.
  Held<OstrandRowSet> where(std::string_view column, Operator oper, const Value& value) const;
  Held<OstrandRowSet> where(std::string_view column, std::string_view oper,
                            const Value& value) const {
    return where(column, ToOperator(oper), value);
  }
  static bool test(const Value& cell, Operator oper, const Value& value);
  static bool test(const Value& cell, std::string_view oper, const Value& value) {
    return test(cell, ToOperator(oper), value);
  }
  // As numbers.
  std::vector<Held<OstrandRow>> sort(std::string_view column, bool desc = false) const;
  template <class T>  // whoever calls it includes Convert.h
  std::vector<Held<OstrandRow>> sort(std::string_view column, bool desc = false) const {
    return sortedBy(
        toList(), [&](const OstrandRow& row) { return row[column].template to<T>().value(); },
        desc);
  }
  float sum(std::string_view column) const;
  float max(std::string_view column) const;  // at least 0
  int distinct(std::string_view column) const;
  // The rows' own values.
  List list(std::string_view column) const;
  Held<OstrandRow> next(const OstrandRow& current, std::string_view sort) const;  // round and round
  Held<OstrandRow> prev(const OstrandRow& current, std::string_view sort) const;
  template <class T>
  std::vector<Held<T>> wrap() const {  // T: made of one row
    std::vector<Held<T>> wrapped;
    for (const auto& row : toList()) wrapped.push_back(std::make_shared<T>(row));
    return wrapped;
  }

  // What the server's instructions do.
  void update(const Map& meta, Map data);  // data is the whole row
  void delete_(const Map& meta);
  void delete_(OstrandRow& row);
  void reset();  // without events

  Map nativeData() const;  // row key: columns
  void setNativeData(const Map& rows);

  // Rows of the device authority report their changes here.
  void deviceAuthorityRowWillUpdate(OstrandRow& row);
  void deviceAuthorityRowDidUpdate(OstrandRow& row);
  void deviceAuthorityBecomeDirty();
  void deviceAuthorityWritten() { _deviceAuthorityDirty = false; }

 private:
  static std::string joined(std::initializer_list<Value> parts);
  Held<OstrandRow> findOrCreate(const std::string& key);
  Held<OstrandRow> createUnder(const std::string& key, Map data);
  void updateRow(std::string_view key, Map data);
  void removeRow(OstrandRow& row, std::string_view key);
  void noticeChange();

  Ref<OstrandObject> _object;
  std::string _name;
  Keyed<OstrandRow> _rows;
  bool _frameAfter = false;
  bool _deviceAuthorityDirty = false;
};

}  // namespace Tarnwell::Ostrand
