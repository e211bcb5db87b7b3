#pragma once
#include "base/Event.h"
#include "data/Forward.h"

namespace Tarnwell::Ostrand {

// One row of a data object: values by column. What it lacks is read from its design row (the row of
// the design table named like the row set, with this row's "type" as id), and else as 0. Kept as
// Held<OstrandRow>; a row that has left its set stays readable.
class OstrandRow : public Object, public std::enable_shared_from_this<OstrandRow> {
 public:
  // Raised only while OstrandAuthority::SEND_EVENTS is on, onBeforeDelete always.
  Event<OstrandRow&> onBeforeUpdate, onUpdate, onBeforeDelete;
  Event<OstrandRow&> OnFrameAfterChange;  // once, in the frame after any number of changes

  explicit OstrandRow(OstrandRowSet& rowSet, Map data = {});

  Value operator[](std::string_view column) const;  // never none
  // Changes the client's copy only; the server learns of it through a command.
  void set(std::string_view column, Value value);

  std::string getString(std::string_view column) const;  // "0" when nothing has the column
  // 0 for a text that is no number; throws for a list or a map.
  int getInt(std::string_view column) const {
    const Value* own = _data.find(column);
    auto whole = own && own->isNumber() ? own->toInt() : std::nullopt;
    return whole ? *whole : convertedInt(column);
  }
  int64_t getLong(std::string_view column) const;  // for times
  bool getBool(std::string_view column) const { return getInt(column) != 0; }
  float getFloat(std::string_view column) const;    // 0 for whatever is no number
  double getDouble(std::string_view column) const;  // as getInt
  // The subject is the preferred player when none is given.
  Held<OstrandML> getOML(std::string_view column, int level = 1,
                         Held<OstrandObject> who = nullptr) const;
  // Of any type that Convert.h knows, enumerations by name or number; include it for these three.
  // What is missing reads as "", 0 or none.
  template <class T>
  T get(std::string_view column) const;
  template <class T>
  T get() const {
    return get<T>(columnFor(Convert<T>::name()));
  }
  template <class T>
  T getEnum(std::string_view column) const {
    return get<T>(column);
  }

  Held<TypeRow> type() const;  // the design row, if any
  std::string rowKey() const;  // the values of the key columns, joined with "|"
  OstrandRowSet& rowSet() const;
  OstrandAuthority& authority() const;
  Held<OstrandRow> next() const;  // in the set's order, round and round
  Held<OstrandRow> prev() const;

  const Map& nativeData() const { return _data; }  // the row's own columns
  void setNativeData(Map data) { _data = std::move(data); }

  // Merges columns into a row of the device authority; others stay as they are.
  void update(const Map& data);

  // For the row set and the full refresh of a reply.
  void receiveUpdateFromRowSet(Map data);
  void willBeDeleted();
  bool purgeTarget = false;  // goes after the reply unless an update reaches it

 private:
  // In this row or its design row; none when both lack it.
  Value find(std::string_view column) const;
  int convertedInt(std::string_view column) const;
  void noticeChange();

  Map _data;
  Ref<OstrandRowSet> _rowSet;
  bool _frameAfter = false;
};

template <class T>
T OstrandRow::get(std::string_view column) const {
  return find(column).template to<T>().value_or(T());
}

}  // namespace Tarnwell::Ostrand
