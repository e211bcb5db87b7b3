/*
 * Turns room values into JSON values and back without losing their kind. pack() lets Packer choose
 * the form by the kind held, and Unpack() looks at the form to find the kind again. Both call
 * themselves for nested lists and maps. One bad element anywhere makes the whole of Unpack() give
 * none, so a caller never gets half a value.
 */
#include "services/rooms/RoomValue.h"

#include "base/Value.h"

// Nothing, flags, ints, texts and lists are what JSON has for them. Each other kind is a map with
// one entry, whose key names the kind: {"byte": 2}, {"bytes": [1, 255]}, {"ints": []}, {"map":
// [key, value, key, value]}.
namespace {
template <class Number>
std::optional<Number> unpackNumber(const Value& packed) {
  // Fractions are refused, not rounded. The range check comes before the cast, which would
  // otherwise turn 300 into the byte 44.
  bool isWhole = packed.kind() == Value::Kind::Int || packed.kind() == Value::Kind::Long;
  if (!isWhole || !std::in_range<Number>(*packed.toLong())) return {};
  return Number(*packed.toLong());
}

// The element type decides the kind of the result: uint8_t gives Bytes, int gives Ints and
// RoomValue gives List. An empty list is valid and keeps that kind.
template <class Element>
std::optional<RoomValue> unpackEach(const Value& packed,
                                    std::optional<Element> (*unpack)(const Value&)) {
  if (!packed.isList()) return {};
  std::vector<Element> elements;
  for (const Value& one : packed.list()) {
    auto element = unpack(one);
    if (!element) return {};
    elements.push_back(std::move(*element));
  }
  return elements;
}

std::optional<RoomValue> unpackMap(const Value& packed) {
  // Keys and values alternate, so an odd count cannot be a map. [1, "a", 2, true] becomes 1: "a"
  // and 2: true; if a key comes twice, the later value stays.
  if (!packed.isList() || packed.size() % 2) return {};
  RoomValue::Map map;
  for (size_t i = 0; i < packed.size(); i += 2) {
    auto key = unpackNumber<uint8_t>(packed.at(i));
    auto value = RoomValue::Unpack(packed.at(i + 1));
    if (!key || !value) return {};
    map[*key] = std::move(*value);
  }
  return map;
}

struct Packer {
  Value operator()(std::monostate) { return {}; }
  Value operator()(const auto& plain) { return plain; }
  // This overload wins over the general one above for a byte. Without it a byte would travel as a
  // bare number and come back as an int.
  Value operator()(uint8_t byte) { return Map{{"byte", int(byte)}}; }
  Value operator()(const RoomValue::Bytes& bytes) {
    return Map{{"bytes", List(bytes.begin(), bytes.end())}};
  }
  Value operator()(const RoomValue::Ints& numbers) {
    return Map{{"ints", List(numbers.begin(), numbers.end())}};
  }
  Value operator()(const RoomValue::List& list) {
    List packed;
    for (const RoomValue& element : list) packed.push_back(element.pack());
    return packed;
  }
  Value operator()(const RoomValue::Map& map) {
    List packed;
    for (const auto& [key, value] : map) packed.insert(packed.end(), {int(key), value.pack()});
    return Map{{"map", std::move(packed)}};
  }
};
}  // namespace

const RoomValue& RoomValue::operator[](size_t place) const {
  // It outlives the call, so a reference to it stays valid and lookups can be chained, as in
  // value[0][3], even where the first finds nothing.
  static const RoomValue nothing;
  if (auto* list = as<List>()) return place < list->size() ? (*list)[place] : nothing;
  auto* map = as<Map>();
  // The place is checked before it is narrowed to a byte, or 256 would read the entry of key 0.
  return map && place <= UINT8_MAX && map->contains(uint8_t(place)) ? map->at(uint8_t(place))
                                                                    : nothing;
}

// The kinds must agree too: the byte 2 does not equal the int 2.
bool RoomValue::operator==(const RoomValue& other) const { return _value == other._value; }

Value RoomValue::pack() const { return std::visit(Packer(), _value); }

std::optional<RoomValue> RoomValue::Unpack(const Value& packed) {
  if (packed.isNone()) return RoomValue();
  if (packed.kind() == Value::Kind::Bool) return RoomValue(*packed.toBool());
  if (packed.isNumber()) return unpackNumber<int>(packed);
  if (packed.isText()) return std::string(packed.text());
  if (packed.isList()) return unpackEach(packed, Unpack);
  // Only the tagged kinds are left here, and their map has exactly one entry. An unknown tag gives
  // none.
  if (packed.map().size() != 1) return {};
  auto [kind, content] = packed.map().at(0);
  if (kind == "byte") return unpackNumber<uint8_t>(content);
  if (kind == "bytes") return unpackEach(content, unpackNumber<uint8_t>);
  if (kind == "ints") return unpackEach(content, unpackNumber<int>);
  return kind == "map" ? unpackMap(content) : std::nullopt;
}
