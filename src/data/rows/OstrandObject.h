#pragma once
#include "data/rows/OstrandRowSet.h"

namespace Tarnwell::Ostrand {

// What the server keeps under a type ("user", "alliance") and an id: one row set for each name that
// the definition of the type lists. Objects stay for the whole run.
class OstrandObject : public Object, public std::enable_shared_from_this<OstrandObject> {
 public:
  // Throws when the type has no definition.
  OstrandObject(std::string id, std::string type, OstrandAuthority& authority);

  // None, with a log line, when there is no such row set.
  Held<OstrandRowSet> operator[](std::string_view name) const;
  OstrandRowSet& getRowSet(std::string_view name) const;  // throws when there is none

  bool has(std::string_view name) const { return find(name) != nullptr; }

  // Of row set "users" for a "user"; none until the server has sent it.
  Held<OstrandRow> defaultRow() const;
  // For who changes it, or waits for its changes, before that.
  Held<OstrandRow> getOrCreateDefaultRow();
  Held<OstrandRow> personal();               // made at the first use
  Value val(std::string_view column) const;  // of the default row; 0 without one
  int getInt(std::string_view column) const;
  int valInt(std::string_view column) const { return getInt(column); }

  const std::string& id() const { return _id; }
  const std::string& type() const { return _type; }
  OstrandAuthority& authority() const { return _authority; }

  Map nativeData() const;               // row-set name: row key: columns
  void setNativeData(const Map& sets);  // new row sets: listeners of the old ones hear nothing more
  void reset();                         // empties every row set, without events
  void clearAllData() { reset(); }

  // One instruction of the server; for an unknown row set it logs and does nothing.
  void update(const Map& meta, Map data);
  void delete_(const Map& meta);

  virtual void create() {}  // at every look-up on the device authority

 private:
  Held<OstrandRowSet> find(std::string_view name) const;

  std::vector<Held<OstrandRowSet>> _rowSets;
  std::string _id, _type;
  OstrandAuthority& _authority;
};

using ObjectMaker = Held<OstrandObject> (*)(std::string id, std::string type,
                                            OstrandAuthority& authority);
void registerObjectClass(std::string type, ObjectMaker make);

// Says which class the objects of a type are made as. In the class:
//   static constexpr const char* ObjectType = "user";
//   static inline const ObjectClass<User> _class;
// Its constructor takes (id, type, authority).
template <class T>
struct ObjectClass {
  ObjectClass() {
    registerObjectClass(T::ObjectType, [](std::string id, std::string type,
                                          OstrandAuthority& authority) {
      return Held<OstrandObject>(std::make_shared<T>(std::move(id), std::move(type), authority));
    });
  }
};

}  // namespace Tarnwell::Ostrand

using Tarnwell::Ostrand::ObjectClass;
