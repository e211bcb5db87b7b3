/*
 * Implements a value of changing kind and the map built from such values. Numbers, vectors and
 * short texts lie in the value itself; larger contents lie in a counted box, which split() copies
 * before a write if others share it. Readers check the kind first and give an empty answer when it
 * doesn't fit, because boxed() casts unchecked. Map keeps its entries in the order of their adding
 * and finds them by scanning while they are few, later through a hash index that has to follow
 * every change of the entries.
 */
#include "base/Value.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "base/Numbers.h"
#include "base/SecretHash.h"

// Nothing in the box tells its type; only the kind beside the pointer does. So a kind must be
// boxed with the same T with which it is read: Node and Component, for example, with Hold.
template <class T>
struct Value::Box : Shared {
  explicit Box(T v) : value(std::move(v)) {}
  T value;
};

// The text follows right behind, so that it takes one allocation.
struct Value::LongText : Shared {
  explicit LongText(std::string_view text) : size(text.size()) {
    text.copy(reinterpret_cast<char*>(this + 1), size);
  }
  // Used as new (size) LongText(text): own is the size of the object, text the bytes to add behind
  // it. A plain new would leave no room for the copy.
  static void* operator new(size_t own, size_t text) { return ::operator new(own + text); }
  static void operator delete(void* at) { ::operator delete(at); }
  static void operator delete(void* at, size_t) { ::operator delete(at); }
  // No zero byte follows the text, so its end is known from size alone.
  std::string_view text() const { return {reinterpret_cast<const char*>(this + 1), size}; }
  size_t size;
};

template <class T>
void Value::box(Kind kind, T t) {
  write<Shared*>(kind, new Box<T>(std::move(t)));
  // In place of a length, this tells that the contents lie behind the pointer.
  _length = elsewhere;
}

template <class T>
T& Value::boxed() const {
  return static_cast<Box<T>*>(read<Shared*>())->value;
}

// For writing: what others share is copied first.
template <class T>
T& Value::split() {
  // With a count of 1 nobody else can see the box, and it may be changed in place. Otherwise this
  // value gets a new box with a copy, and the others keep the old one.
  if (read<Shared*>()->count.load(std::memory_order_acquire) > 1) *this = Value(boxed<T>());
  return boxed<T>();
}

void Value::release() {
  Shared* shared = read<Shared*>();
  // fetch_sub returns the count before, so 1 means that this was the last holder. The acquire part
  // makes what other threads did with the box visible before it is deleted.
  if (shared->count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete shared;
}

Value::Value(std::string_view text) {
  if (text.size() > inlineLimit) {
    write<Shared*>(Kind::Text, new (text.size()) LongText(text));
    _length = elsewhere;
    return;
  }
  // The same packed form that Map::find compares as a whole with bytes().
  Bytes bytes = packed(text);
  std::memcpy(static_cast<void*>(this), &bytes, sizeof bytes);
}
Value::Value(List list) { box(Kind::List, std::move(list)); }
Value::Value(Map map) { box(Kind::Map, std::move(map)); }
Value::Value(::Vector vector) { write(Kind::Vector, vector); }
Value::Value(::Colour colour) { box(Kind::Colour, colour); }
Value::Value(::Object* target, Kind kind) {
  // Hold refers to the object's life, not to the object, so this value doesn't keep the target
  // alive, and target() gives null once it is gone.
  if (target) box(kind, Hold(target));
}
Value::Value(::Action action) {
  if (action) box(Kind::Action, std::move(action));
}
Value::Value(std::shared_ptr<::Sprite> sprite) {
  if (sprite) box(Kind::Sprite, std::move(sprite));
}
Value::Value(std::shared_ptr<::Template> made) {
  if (made) box(Kind::Template, std::move(made));
}
Value::Value(std::shared_ptr<::Object> object, Kind kind) {
  // Unlike a Hold, the shared pointer keeps its object alive as long as the box lasts.
  if (object) box(kind, std::move(object));
}

std::string_view Value::text() const {
  if (_kind != Kind::Text) return {};
  // A short text is read out of the value itself, so the view is good only while this value stays
  // in place and unchanged.
  if (!shares()) return {_bytes, _length};
  return static_cast<LongText*>(read<Shared*>())->text();
}

const List& Value::list() const {
  // Made once and never deleted, so the reference holds even while the program is shutting down.
  static const List& empty = *new List;
  return isList() ? boxed<List>() : empty;
}

const Map& Value::map() const {
  static const Map& empty = *new Map;
  return isMap() ? boxed<Map>() : empty;
}

static const Value& none() {
  static const Value& value = *new Value;
  return value;
}

const Value& Value::operator[](std::string_view key) const { return map()[key]; }
const Value& Value::at(size_t index) const {
  // For a value that is no list, list() is empty, so any index ends at the shared empty value.
  return index < list().size() ? list()[index] : none();
}
size_t Value::size() const { return isMap() ? map().size() : list().size(); }

Vector Value::vector() const { return _kind == Kind::Vector ? read<::Vector>() : ::Vector(); }
std::optional<Colour> Value::colour() const {
  return _kind == Kind::Colour ? std::optional(boxed<::Colour>()) : std::nullopt;
}

void Value::followCopy() {
  if (_kind != Kind::Node && _kind != Kind::Component) return;
  // Only an object that was copied along has a twin; a reference to anything outside the copied
  // tree stays as it is.
  if (::Object* twin = boxed<Hold>().twin()) *this = Value(twin, _kind);
}

Object* Value::target(Kind kind) const { return _kind == kind ? boxed<Hold>().object() : nullptr; }

const Action* Value::action() const { return _kind == Kind::Action ? &boxed<::Action>() : nullptr; }
std::shared_ptr<Sprite> Value::sprite() const {
  return _kind == Kind::Sprite ? boxed<std::shared_ptr<::Sprite>>() : nullptr;
}
std::shared_ptr<Template> Value::made() const {
  return _kind == Kind::Template ? boxed<std::shared_ptr<::Template>>() : nullptr;
}
std::shared_ptr<Object> Value::object() const {
  return _kind == Kind::Object ? boxed<std::shared_ptr<::Object>>() : nullptr;
}

List& Value::editList() {
  // Any other contents are replaced by an empty list. Don't hold the returned reference while this
  // value is copied: the box is shared from then on, and a write through the old reference would
  // show in both.
  if (!isList()) *this = List();
  return split<List>();
}

Map& Value::editMap() {
  if (!isMap()) *this = Map();
  return split<Map>();
}

static std::string_view trimmed(std::string_view text) {
  constexpr std::string_view blanks = " \t\r\n\f\v";
  size_t first = text.find_first_not_of(blanks);
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

template <class T>
static std::optional<T> parsed(std::string_view text) {
  text = trimmed(text);
  // from_chars accepts no plus, so one is taken off. "+-5" keeps its plus and fails, where it
  // would otherwise read as -5.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  T result{};
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), result);
  // The number has to fill the whole text: "12" passes, while "12a", an empty text and a number
  // too large for T give nothing.
  if (text.empty() || error != std::errc() || end != text.data() + text.size()) return {};
  return result;
}

static bool sameLetters(std::string_view text, std::string_view lower) {
  auto same = [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a + 32 : a) == b; };
  return std::ranges::equal(text, lower, same);
}

std::optional<bool> Value::toBool() const {
  if (_kind == Kind::Bool || _kind == Kind::Int || _kind == Kind::Long) return read<int64_t>() != 0;
  if (_kind == Kind::Float || _kind == Kind::Double) return read<double>() != 0;
  // text() is empty for the kinds that are no text, so they end with no answer, and so does None,
  // which toLong reads as 0.
  if (sameLetters(trimmed(text()), "true")) return true;
  if (sameLetters(trimmed(text()), "false")) return false;
  return {};
}

std::optional<int64_t> Value::toLong() const {
  switch (_kind) {
    case Kind::None:
      return 0;
    case Kind::Bool:
    case Kind::Int:
    case Kind::Long:
      return read<int64_t>();
    case Kind::Float:
    case Kind::Double: {
      double whole = std::nearbyint(read<double>());  // halves to even
      // Casting a double that doesn't fit is undefined. -2^63 still fits but 2^63 doesn't, hence
      // the two different comparisons; NaN fails both.
      return whole >= -0x1p63 && whole < 0x1p63 ? std::optional(int64_t(whole)) : std::nullopt;
    }
    case Kind::Text:
      return parsed<int64_t>(text());
    default:
      return {};
  }
}

std::optional<int> Value::otherToInt() const {
  const std::optional<int64_t> whole = toLong();
  // A whole number beyond int, such as 3000000000, gives nothing instead of wrapping round.
  return whole && std::in_range<int>(*whole) ? std::optional(int(*whole)) : std::nullopt;
}

std::optional<double> Value::otherToDouble() const {
  switch (_kind) {
    case Kind::None:
      return 0;
    case Kind::Bool:
    case Kind::Int:
    case Kind::Long:
      return double(read<int64_t>());
    case Kind::Float:
    case Kind::Double:
      return read<double>();
    case Kind::Text:
      return parsed<double>(text());
    default:
      return {};
  }
}

std::optional<float> Value::toFloat() const {
  constexpr double largest = std::numeric_limits<float>::max();
  const std::optional<double> number = toDouble();
  // Infinity and NaN go through as they are; only a finite number too large for a float, such as
  // 1e39, is turned down.
  if (!number || (std::isfinite(*number) && std::abs(*number) > largest)) return {};
  return float(*number);
}

std::optional<std::string> Value::toText() const {
  switch (_kind) {
    case Kind::None:
      return "";
    case Kind::Bool:
      return read<int64_t>() ? "True" : "False";
    case Kind::Int:
    case Kind::Long:
      return std::to_string(read<int64_t>());
    case Kind::Float:
      return Numbers::General(float(read<double>()));
    case Kind::Double:
      return Numbers::General(read<double>());
    case Kind::Text:
      return std::string(text());
    default:
      return {};
  }
}

bool Value::operator==(const Value& other) const {
  if (isNumber() && other.isNumber()) {
    // Two whole numbers are compared as integers, because doubles can't tell 2^53 from 2^53 + 1.
    // If either has a fraction type, both are compared as doubles, so 1 equals 1.0. This needs the
    // whole kinds to stand no later than Long in Kind.
    bool whole = _kind <= Kind::Long && other._kind <= Kind::Long;
    return whole ? read<int64_t>() == other.read<int64_t>() : *toDouble() == *other.toDouble();
  }
  if (_kind != other._kind) return false;
  switch (_kind) {
    case Kind::None:
      return true;
    case Kind::Bool:
      return read<int64_t>() == other.read<int64_t>();
    case Kind::Text:
      return text() == other.text();
    case Kind::Vector:
      return read<::Vector>() == other.read<::Vector>();
    case Kind::Colour:
      return boxed<::Colour>() == other.boxed<::Colour>();
    case Kind::List:
      return list() == other.list();
    case Kind::Map:
      return map() == other.map();
    case Kind::Node:
    case Kind::Component:
      // Two references whose targets are gone both give null here and count as equal.
      return boxed<Hold>().object() == other.boxed<Hold>().object();
    case Kind::Sprite:
      return sprite() == other.sprite();
    case Kind::Template:
      return made() == other.made();
    case Kind::Object:
      return object() == other.object();
    default:
      // What is left, such as an Action, can't be compared by contents: it is equal only when both
      // values share one box.
      return read<Shared*>() == other.read<Shared*>();
  }
}

Map::Map(std::initializer_list<std::pair<std::string_view, Value>> entries) {
  reserve(entries.size());
  for (const auto& [key, value] : entries) set(key, value);
}

size_t Map::Key::hash() const {
  // A long key is hashed by its text, a short one by its packed bytes, which takes just one pair
  // of numbers.
  return isLong ? secretHash(text) : secretHash(bytes.first, bytes.second);
}

// The place of the key, or the number of entries.
size_t Map::place(const Key& key) const {
  if (_index.empty()) {
    size_t i = 0;
    while (i < _entries.size() && !key.is(_entries[i].first)) ++i;
    return i;
  }
  size_t mask = _index.size() - 1;
  // A slot holds an entry's place plus one, and 0 means free. A taken slot sends the search on to
  // the next, round the end if need be. It always ends, because at most half of the slots are in
  // use.
  for (size_t slot = key.hash() & mask; _index[slot]; slot = (slot + 1) & mask)
    if (key.is(_entries[_index[slot] - 1].first)) return _index[slot] - 1;
  return _entries.size();
}

void Map::indexLast() {
  // The new entry must already stand at the back. An index that reserve() made early is kept up
  // even while the entries are few, since place() relies on it as soon as it exists.
  if (_index.empty() && _entries.size() <= scanned) return;
  // 32 slots serve 16 entries; the 17th brings a new table of 64.
  if (_entries.size() * 2 > _index.size()) return reindex(_entries.size());
  size_t mask = _index.size() - 1, slot = Key(_entries.back().first).hash() & mask;
  while (_index[slot]) slot = (slot + 1) & mask;
  _index[slot] = uint32_t(_entries.size());
}

void Map::reindex(size_t count) {
  _index.clear();
  if (count <= scanned) return;
  size_t slots = 32;
  while (slots < count * 2) slots *= 2;
  // The size stays a power of two, so that slots - 1 works as a mask. After the clear, resize sets
  // every slot to 0, which means free.
  _index.resize(slots);
  for (size_t i = 0; i < _entries.size(); ++i) {
    size_t slot = Key(_entries[i].first).hash() & (slots - 1);
    while (_index[slot]) slot = (slot + 1) & (slots - 1);
    _index[slot] = uint32_t(i + 1);
  }
}

void Map::reserve(size_t count) {
  _entries.reserve(count);
  // Building the index for the final count at once saves the repeated rebuilding while entries are
  // added.
  if (count > scanned && count * 2 > _index.size()) reindex(count);
}

const Value* Map::find(std::string_view key) const {
  // Columns of rows are looked up thousands of times a frame.
  if (_index.empty() && key.size() <= Value::inlineLimit) {
    // Comparing packed bytes spares both the hash and the comparison of texts. Longer keys can't
    // be packed and go through place().
    Value::Bytes wanted = Value::packed(key);
    for (const auto& [name, value] : _entries)
      if (name.bytes() == wanted) return &value;
    return nullptr;
  }
  size_t at = place(key);
  return at < _entries.size() ? &_entries[at].second : nullptr;
}
Value* Map::find(std::string_view key) {
  return const_cast<Value*>(std::as_const(*this).find(key));
}

const Value& Map::operator[](std::string_view key) const {
  const Value* value = find(key);
  return value ? *value : none();
}

Value& Map::edit(std::string_view key) {
  size_t at = place(key);
  if (at == _entries.size()) {
    // A missing key is added with an empty value. The returned reference may not outlast the next
    // change of the entries, which can move them.
    _entries.emplace_back(key, Value());
    indexLast();
  }
  return _entries[at].second;
}

void Map::add(Value key, Value value) {
  size_t at = place(key);
  if (at < _entries.size()) {
    // A known key keeps its place in the order; only its value changes.
    _entries[at].second = std::move(value);
    return;
  }
  _entries.emplace_back(std::move(key), std::move(value));
  indexLast();
}

bool Map::remove(std::string_view key) {
  size_t at = place(key);
  if (at == _entries.size()) return false;
  _entries.erase(_entries.begin() + long(at));
  // Erasing moves all later entries down by one, which makes their places in the index wrong, so
  // it is built anew. With few enough entries left it is dropped for scanning.
  reindex(_entries.size());
  return true;
}

void Map::clear() {
  _entries.clear();
  _index.clear();
}

bool Map::operator==(const Map& other) const {
  if (size() != other.size()) return false;
  for (auto [key, value] : *this) {
    // The order of the entries doesn't matter. Keys are unique within a map, so with equal sizes
    // it is enough to find each of ours in the other.
    const Value* theirs = other.find(key);
    if (!theirs || *theirs != value) return false;
  }
  return true;
}
