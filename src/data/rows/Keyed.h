#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "data/rows/Held.h"

// Shared objects by key, in the order in which they came; who comes after a removal takes the place
// that became free last. Both may change while somebody walks through: what is then added behind is
// still seen.
template <class T>
class Keyed {
 public:
  class Iterator {
   public:
    T& operator*() const { return *_item; }
    const Held<T>& item() const { return _item; }
    // Only while the item is still there.
    const std::string& key() const { return *_all->_places[_at].key; }
    Iterator& operator++() {
      ++_at;
      settle();
      return *this;
    }
    bool operator==(std::nullptr_t) const { return !_item; }

   private:
    friend Keyed;
    explicit Iterator(const Keyed* all) : _all(all) { settle(); }
    void settle() {
      while (_at < _all->_places.size() && !_all->_places[_at].item) ++_at;
      _item = _at < _all->_places.size() ? _all->_places[_at].item : nullptr;
    }
    const Keyed* _all;
    size_t _at = 0;
    Held<T> _item;  // kept while it is looked at
  };

  Keyed() = default;
  Keyed(Keyed&&) = default;
  Keyed& operator=(Keyed&&) = default;

  Held<T> find(std::string_view key) const {
    auto found = _index.find(key);
    return found == _index.end() ? nullptr : _places[found->second].item;
  }
  void set(std::string_view key, Held<T> item) {  // a known key keeps its place
    auto found = _index.find(key);
    if (found != _index.end()) {
      _places[found->second].item = std::move(item);
      return;
    }
    size_t place = _free.empty() ? _places.size() : _free.back();
    if (_free.empty())
      _places.emplace_back();
    else
      _free.pop_back();
    auto added = _index.emplace(key, uint32_t(place)).first;
    _places[place] = {&added->first, std::move(item)};
  }
  bool remove(std::string_view key) {
    auto found = _index.find(key);
    if (found == _index.end()) return false;
    _places[found->second] = {};
    _free.push_back(found->second);
    _index.erase(found);
    return true;
  }
  void clear() { *this = Keyed(); }
  void reserve(size_t count) {
    _places.reserve(count);
    _index.reserve(count);
  }
  size_t size() const { return _index.size(); }
  Iterator begin() const { return Iterator(this); }
  std::nullptr_t end() const { return nullptr; }
  std::vector<Held<T>> list() const {
    std::vector<Held<T>> items;
    items.reserve(size());
    for (const Place& place : _places)
      if (place.item) items.push_back(place.item);
    return items;
  }

 private:
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  struct Place {
    const std::string* key = nullptr;  // lives in the index
    Held<T> item;
  };
  std::unordered_map<std::string, uint32_t, Hash, std::equal_to<>> _index;
  std::vector<Place> _places;
  std::vector<uint32_t> _free;
};
