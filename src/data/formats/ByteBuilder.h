/*
 * Packs values one after another into a byte vector and takes them out again by an index that
 * moves along. The record holds neither types nor lengths, so the reader has to ask for the same
 * types in the same order as they were queued.
 */
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/Vector.h"

// Compact binary records, little-endian. What is read must be read in the order in which it was
// written.
class ByteBuilder {
 public:
  class ByteWriter {
   public:
    void queue(bool b) { add(uint8_t(b)); }
    void queue(uint8_t byte) { add(byte); }
    void queue(uint16_t number) { add(number); }
    void queue(int32_t number) { add(number); }
    void queue(float number) { add(number); }
    void queue(std::string_view text);  // in ASCII; other characters become "?"
    // Without this overload a literal would go to queue(bool), as a pointer turns into bool before
    // it turns into a string_view.
    void queue(const char* text) { queue(std::string_view(text)); }
    void queue(Vector v);
    void queue(Rotation r);
    void queue(const ByteWriter& writer) {
      _data.insert(_data.end(), writer._data.begin(), writer._data.end());
    }
    const std::vector<uint8_t>& toList() const { return _data; }

   private:
    template <class T>
    void add(T item) {
      // The type decides the width: 300 takes two bytes as uint16_t, 2C 01, and four as int32_t.
      auto bytes = reinterpret_cast<const uint8_t*>(&item);
      _data.insert(_data.end(), bytes, bytes + sizeof item);
    }
    std::vector<uint8_t> _data;
  };

  // Reading beyond the end throws.
  class ByteReader {
   public:
    explicit ByteReader(std::vector<uint8_t> bytes) : _v(std::move(bytes)) {}
    bool popBool() { return popByte() != 0; }
    uint8_t popByte() { return pop<uint8_t>(); }
    uint16_t popUInt16() { return pop<uint16_t>(); }
    int32_t popInt() { return pop<int32_t>(); }
    float popFloat() { return pop<float>(); }
    std::string popString();
    Vector popVector3();
    Rotation popQuaternion();
    // Leaves the index where it is, so the next pop starts at the same bytes.
    int32_t peakInt() const { return read<int32_t>(); }
    bool isComplete() const { return _index >= _v.size(); }

   private:
    template <class T>
    T read() const {
      // The index never passes the size, so this difference cannot wrap around.
      if (_v.size() - _index < sizeof(T)) pastTheEnd();
      T item;
      // Copied bytewise because a number may start at any offset, aligned or not.
      std::memcpy(&item, _v.data() + _index, sizeof item);
      return item;
    }
    template <class T>
    T pop() {
      // Reading comes first: if it throws, the index has not moved.
      T item = read<T>();
      _index += sizeof item;
      return item;
    }
    [[noreturn]] static void pastTheEnd();

    std::vector<uint8_t> _v;
    size_t _index = 0;
  };
};
