#pragma once
#include "base/Value.h"

// A JSON list or map to read from, given as a text or decoded. What is missing is none.
class JSONContainer {
 public:
  explicit JSONContainer(const Value& json);

  bool isList() const { return _value.isList(); }
  int numberOfElements() const { return int(_value.size()); }
  const Value& getValue(std::string_view key) const { return _value[key]; }  // none for a list, too
  const Value& getValue(int index) const { return _value.at(size_t(index)); }
  const List& getList() const { return _value.list(); }
  JSONContainer operator[](std::string_view key) const { return JSONContainer(getValue(key)); }
  JSONContainer operator[](int index) const { return JSONContainer(getValue(index)); }

 private:
  Value _value;
};
