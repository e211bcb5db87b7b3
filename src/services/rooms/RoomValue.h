#pragma once
#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

class Value;

// What an event of a room can carry. It arrives in the very kind in which it was sent: a byte is no
// int, and an array of ints is no list.
class RoomValue {
 public:
  using Bytes = std::vector<uint8_t>;
  using Ints = std::vector<int>;
  using List = std::vector<RoomValue>;
  using Map = std::map<uint8_t, RoomValue>;

  RoomValue() = default;  // nothing
  RoomValue(std::same_as<bool> auto flag) : _value(flag) {}
  RoomValue(uint8_t byte) : _value(byte) {}
  RoomValue(int number) : _value(number) {}
  RoomValue(std::string text) : _value(std::move(text)) {}
  RoomValue(const char* text) : _value(std::string(text)) {}
  RoomValue(Bytes bytes) : _value(std::move(bytes)) {}
  RoomValue(Ints numbers) : _value(std::move(numbers)) {}
  RoomValue(List list) : _value(std::move(list)) {}
  RoomValue(Map map) : _value(std::move(map)) {}

  bool isNone() const { return _value.index() == 0; }
  // None when it is of another kind: value.as<int>(), value.as<RoomValue::Bytes>().
  template <class T>
  const T* as() const {
    return std::get_if<T>(&_value);
  }
  // An element of a list, or the entry of a map; nothing when there is no such.
  const RoomValue& operator[](size_t place) const;
  bool operator==(const RoomValue& other) const;

  // As it travels, ready to be written as JSON. Unpack gives none for whatever pack cannot have
  // made.
  Value pack() const;
  static std::optional<RoomValue> Unpack(const Value& packed);

 private:
  std::variant<std::monostate, bool, uint8_t, int, std::string, Bytes, Ints, List, Map> _value;
};
