#pragma once
#include <atomic>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Ref.h"
#include "base/Vector.h"

class Value;
class Map;
class Component;
class Node;
struct Sprite;
class Template;

using List = std::vector<Value>;
using Action = std::function<void()>;

// The one dynamic value that JSON, rows, data sources and the registry share: 16 bytes, cheap to
// copy. Lists and maps are values too: a copy shares them until one side writes, so nobody changes
// another's data by accident.
class Value {
 public:
  enum class Kind : uint8_t {
    None,
    Bool,
    Int,
    Long,
    Float,
    Double,
    Text,
    Vector,
    Colour,
    List,
    Map,
    Sprite,
    Node,
    Component,
    Template,
    Action,
    Object
  };

  Value() = default;
  Value(std::nullptr_t) {}
  Value(std::same_as<bool> auto b) { write(Kind::Bool, int64_t(b)); }
  Value(int i) { write(Kind::Int, int64_t(i)); }
  Value(unsigned i) : Value(int64_t(i)) {}
  Value(long l) { write(Kind::Long, int64_t(l)); }
  Value(long long l) { write(Kind::Long, int64_t(l)); }
  Value(unsigned long l) : Value(int64_t(l)) {}
  Value(float f) { write(Kind::Float, double(f)); }
  Value(double d) { write(Kind::Double, d); }
  Value(std::string_view text);
  Value(const std::string& text) : Value(std::string_view(text)) {}
  Value(const char* text) : Value(std::string_view(text)) {}
  Value(List list);
  Value(Map map);
  Value(::Vector vector);
  Value(::Colour colour);
  Value(::Node* node);
  Value(::Component* component);
  Value(::Action action);
  Value(std::shared_ptr<::Sprite> sprite);
  Value(std::shared_ptr<::Template> made);
  template <std::derived_from<::Object> T>
  Value(std::shared_ptr<T> object)
      : Value(std::static_pointer_cast<::Object>(std::move(object)), Kind::Object) {}
  template <class T>
  Value(const Ref<T>& ref) : Value(ref.get()) {}

  Value(const Value& other) {
    std::memcpy(static_cast<void*>(this), &other, sizeof *this);
    if (shares()) read<Shared*>()->count.fetch_add(1, std::memory_order_relaxed);
  }
  Value(Value&& other) noexcept {
    std::memcpy(static_cast<void*>(this), &other, sizeof *this);
    other._kind = Kind::None;
    other._length = 0;
  }
  Value& operator=(Value other) noexcept {
    std::swap(_bytes, other._bytes);
    std::swap(_length, other._length);
    std::swap(_kind, other._kind);
    return *this;
  }
  ~Value() {
    if (shares()) release();
  }

  Kind kind() const { return _kind; }
  bool isNone() const { return _kind == Kind::None; }
  bool isNumber() const { return _kind >= Kind::Int && _kind <= Kind::Double; }
  bool isText() const { return _kind == Kind::Text; }
  bool isList() const { return _kind == Kind::List; }
  bool isMap() const { return _kind == Kind::Map; }

  // What is there, without conversion; of another kind: "", an empty list or map, none.
  std::string_view text() const;
  const List& list() const;
  const Map& map() const;
  const Value& operator[](std::string_view key) const;
  const Value& operator[](const char* key) const { return (*this)[std::string_view(key)]; }
  const Value& at(size_t index) const;
  size_t size() const;
  ::Vector vector() const;
  std::optional<::Colour> colour() const;
  ::Node* node() const;  // also the node of a component
  ::Component* component() const;
  const ::Action* action() const;
  std::shared_ptr<::Sprite> sprite() const;
  std::shared_ptr<::Template> made() const;
  std::shared_ptr<::Object> object() const;

  // For writing: what is shared is split first; another kind becomes an empty list or map.
  List& editList();
  Map& editMap();

  // Conversions by the game's table (it depends on no region); a failure is nullopt.
  std::optional<bool> toBool() const;
  std::optional<int> toInt() const {  // the most frequent cases right here
    bool whole = _kind == Kind::Int || _kind == Kind::Long;
    return whole && read<int64_t>() == int(read<int64_t>()) ? int(read<int64_t>()) : otherToInt();
  }
  std::optional<int64_t> toLong() const;
  std::optional<float> toFloat() const;
  std::optional<double> toDouble() const {
    if (_kind == Kind::Int || _kind == Kind::Long) return double(read<int64_t>());
    return _kind == Kind::Double ? read<double>() : otherToDouble();
  }
  std::optional<std::string> toText() const;
  template <class T>
  std::optional<T> to() const;  // any type that Convert.h knows

  // Numbers are equal when they are equal as numbers; sameKind also tells int from long.
  bool operator==(const Value& other) const;
  void followCopy();  // a node or component of a copied tree becomes its twin there
  bool sameKind(const Value& other) const { return _kind == other._kind && *this == other; }

 private:
  struct Shared {
    std::atomic<uint32_t> count{1};
    virtual ~Shared() = default;
  };
  template <class T>
  struct Box;
  struct LongText;
  friend Map;
  static constexpr uint8_t inlineLimit = 14, elsewhere = 255;

  Value(std::shared_ptr<::Object> object, Kind kind);
  // Nodes and components are mere objects here; the scene, which knows them, converts.
  Value(::Object* target, Kind kind);
  ::Object* target(Kind kind) const;
  // Two texts that are held right here are equal when all their bytes are.
  struct Bytes {
    uint64_t first, second;
    bool operator==(const Bytes&) const = default;
  };
  static Bytes packed(std::string_view text) {
    const char* from = text.data();
    size_t size = text.size();
    Bytes bytes{0, uint64_t(size) << 48 | uint64_t(Kind::Text) << 56};
    if (size > 8) {
      uint64_t end;
      std::memcpy(&end, from + size - 8, 8);
      bytes.second |= end >> 8 * (16 - size);
    }
    if (size >= 8) {
      std::memcpy(&bytes.first, from, 8);
    } else if (size >= 4) {
      uint32_t begin, end;
      std::memcpy(&begin, from, 4);
      std::memcpy(&end, from + size - 4, 4);
      bytes.first = begin | uint64_t(end) << 8 * (size - 4);
    } else {
      for (size_t i = 0; i < size; ++i) bytes.first |= uint64_t(uint8_t(from[i])) << 8 * i;
    }
    return bytes;
  }
  Bytes bytes() const {
    Bytes bytes;
    std::memcpy(&bytes, static_cast<const void*>(this), sizeof bytes);
    return bytes;
  }
  template <class T>
  T read() const {
    T t;
    std::memcpy(&t, _bytes, sizeof t);
    return t;
  }
  template <class T>
  void write(Kind kind, T t) {
    static_assert(sizeof t <= inlineLimit);
    _kind = kind;
    std::memcpy(_bytes, &t, sizeof t);
  }
  template <class T>
  void box(Kind kind, T t);
  template <class T>
  T& boxed() const;
  template <class T>
  T& split();
  std::optional<int> otherToInt() const;
  std::optional<double> otherToDouble() const;
  bool shares() const { return _length == elsewhere; }
  void release();

  // A number, a vector, a short text, or the address of what is shared.
  alignas(8) char _bytes[inlineLimit]{};
  uint8_t _length = 0;  // of a text held right here; "elsewhere" for all that is shared
  Kind _kind = Kind::None;
};

// Texts by name in the order in which they were first written; writing an
// existing name keeps its place.
class Map {
 public:
  struct Entry {
    std::string_view key;
    const Value& value;
  };
  class Iterator {
   public:
    Entry operator*() const { return {_at->first.text(), _at->second}; }
    Iterator& operator++() {
      ++_at;
      return *this;
    }
    bool operator==(const Iterator&) const = default;

   private:
    friend Map;
    explicit Iterator(const std::pair<Value, Value>* at) : _at(at) {}
    const std::pair<Value, Value>* _at;
  };

  Map() = default;
  Map(std::initializer_list<std::pair<std::string_view, Value>> entries);

  const Value& operator[](std::string_view key) const;  // none when missing
  const Value* find(std::string_view key) const;
  Value* find(std::string_view key);
  Value& edit(std::string_view key);  // made when missing
  void set(std::string_view key, Value value) { edit(key) = std::move(value); }
  void add(Value key, Value value);  // as set(), with a key that is a text already
  bool remove(std::string_view key);
  bool has(std::string_view key) const { return find(key); }
  size_t size() const { return _entries.size(); }
  bool empty() const { return _entries.empty(); }
  void clear();
  void reserve(size_t count);
  Entry at(size_t index) const { return {_entries[index].first.text(), _entries[index].second}; }
  Value& valueAt(size_t index) { return _entries[index].second; }
  Iterator begin() const { return Iterator(_entries.data()); }
  Iterator end() const { return Iterator(_entries.data() + _entries.size()); }
  bool operator==(const Map& other) const;  // the order does not count

 private:
  static constexpr size_t scanned = 12;  // up to here looking through all is faster than an index
  struct Key {
    Key(std::string_view t) : text(t), isLong(t.size() > Value::inlineLimit) {
      if (!isLong) bytes = Value::packed(t);
    }
    Key(const Value& value) : text(value.text()), isLong(value.shares()), bytes(value.bytes()) {}
    bool is(const Value& other) const {
      return isLong ? other.shares() && other.text() == text : other.bytes() == bytes;
    }
    size_t hash() const;
    std::string_view text;
    bool isLong;
    Value::Bytes bytes;
  };
  size_t place(const Key& key) const;
  void indexLast();
  void reindex(size_t count);

  std::vector<std::pair<Value, Value>> _entries;
  std::vector<uint32_t> _index;  // open addressing, place + 1; empty while few entries are there
};
