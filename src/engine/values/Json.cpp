/*
 * Turns JSON text into a Value and a Value into compact JSON. For reading, RapidJSON reports each
 * piece to Builder, which gathers them on a stack until one value is left; text that does not
 * parse gives none. For writing, overloads of write() for numbers, texts and values append to one
 * string, and the one for values calls itself for what lists and maps contain.
 */
#include "engine/values/Json.h"

#include <charconv>
#include <cmath>

#include "engine/values/Utf8.h"

#define RAPIDJSON_SSE2
#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>

namespace {
// Counts open lists and maps together. The 101st start returns false, which makes the reader stop
// with an error.
constexpr size_t deepest = 100;

// Builds values on one stack: an open list or map takes what lies above it when it ends.
class Builder : public rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Builder> {
 public:
  bool Null() { return add({}); }
  bool Bool(bool b) { return add(b); }
  bool Int(int i) { return add(int64_t(i)); }
  bool Uint(unsigned i) { return add(int64_t(i)); }
  bool Int64(int64_t i) { return add(i); }
  // 9223372036854775807 is still kept whole; one more no longer fits int64_t and becomes a double,
  // which at that size cannot tell neighbouring numbers apart.
  bool Uint64(uint64_t i) { return i > INT64_MAX ? add(double(i)) : add(int64_t(i)); }
  bool Double(double d) { return add(d); }
  bool String(const char* text, unsigned length, bool) { return add(std::string_view(text, length)); }
  bool Key(const char* text, unsigned length, bool) { return add(std::string_view(text, length)); }
  bool StartObject() { return ++_depth <= deepest; }
  bool StartArray() { return ++_depth <= deepest; }

  bool EndObject(unsigned count) {
    Map map;
    map.reserve(count);
    // count is in pairs, and each has put its key and then its value on the stack. With one outer
    // value below, {"a":1,"b":2} makes five entries, so first is 5 - 4 = 1.
    size_t first = _stack.size() - 2 * size_t(count);
    for (size_t i = first; i < _stack.size(); i += 2) map.set(_stack[i].text(), std::move(_stack[i + 1]));
    return close(first, std::move(map));
  }
  bool EndArray(unsigned count) {
    size_t first = _stack.size() - count;
    List list(std::make_move_iterator(_stack.begin() + long(first)), std::make_move_iterator(_stack.end()));
    return close(first, std::move(list));
  }
  // Only to be called after a successful parse, when the stack holds just the outermost value.
  Value result() { return std::move(_stack.back()); }

 private:
  bool add(Value value) {
    _stack.push_back(std::move(value));
    return true;
  }
  bool close(size_t first, Value value) {
    --_depth;
    // Drops the entries whose contents were moved out, so that the finished list or map takes
    // their place as a single entry.
    _stack.resize(first);
    return add(std::move(value));
  }

  std::vector<Value> _stack;
  size_t _depth = 0;
};

void write(std::string& out, double number, int digits, int moreDigits) {
  if (!std::isfinite(number)) {
    out += "null";
    return;
  }
  char text[40];
  int length = snprintf(text, sizeof text, "%.*g", digits, number);
  double back = strtod(text, nullptr);
  // Tries the short form first and takes the longer one only if reading back gives another number:
  // 0.1 stays "0.1", but 0.1 + 0.2 needs 17 digits, 0.30000000000000004. A moreDigits of 9 marks a
  // float, which must be compared as float, since 0.1f widened to double is not 0.1.
  if (moreDigits == 9 ? float(back) != float(number) : back != number)
    length = snprintf(text, sizeof text, "%.*g", moreDigits, number);
  out.append(text, size_t(length));
  // Keeps a whole number a double when read again: "5" becomes "5.0", while "1e+20" is left alone.
  if (std::string_view(text, size_t(length)).find_first_of(".e") == std::string_view::npos) out += ".0";
}

void write(std::string& out, std::string_view text) {
  out += '"';
  for (char c : text) {
    switch (c) {
      case '"':
        out += "\\\"";
        break;
      case '\\':
        out += "\\\\";
        break;
      case '\n':
        out += "\\n";
        break;
      case '\r':
        out += "\\r";
        break;
      case '\t':
        out += "\\t";
        break;
      default:
        // Without the cast, the bytes of UTF-8 letters would be negative where char is signed and
        // be taken for control characters.
        if (uint8_t(c) >= 0x20) {
          out += c;
        } else {
          char escaped[8];
          snprintf(escaped, sizeof escaped, "\\u%04x", c);
          out += escaped;
        }
    }
  }
  out += '"';
}

void write(std::string& out, const Value& value) {
  switch (value.kind()) {
    case Value::Kind::Bool:
      out += *value.toBool() ? "true" : "false";
      break;
    case Value::Kind::Int:
    case Value::Kind::Long:
      out += std::to_string(*value.toLong());
      break;
    case Value::Kind::Float:
      write(out, *value.toDouble(), 7, 9);
      break;
    case Value::Kind::Double:
      write(out, *value.toDouble(), 15, 17);
      break;
    case Value::Kind::Text:
      write(out, value.text());
      break;
    case Value::Kind::List: {
      out += '[';
      bool first = true;
      for (const Value& item : value.list()) {
        if (!std::exchange(first, false)) out += ',';
        write(out, item);
      }
      out += ']';
      break;
    }
    case Value::Kind::Map: {
      out += '{';
      bool first = true;
      for (auto [key, item] : value.map()) {
        if (!std::exchange(first, false)) out += ',';
        write(out, key);
        out += ':';
        write(out, item);
      }
      out += '}';
      break;
    }
    default:
      out += "null";
  }
}
}  // namespace

std::optional<Value> Json::Read(std::string_view text) {
  Builder builder;
  rapidjson::MemoryStream bytes(text.data(), text.size());
  // Skips a byte order mark at the start. The size is passed along, so the text needs no closing
  // zero.
  rapidjson::EncodedInputStream<rapidjson::UTF8<>, rapidjson::MemoryStream> stream(bytes);
  rapidjson::Reader reader;
  // Full precision lets written doubles come back exactly, validation rejects broken UTF-8, and
  // the iterative parser does not use up the call stack on deep nesting.
  constexpr unsigned flags =
      rapidjson::kParseFullPrecisionFlag | rapidjson::kParseValidateEncodingFlag | rapidjson::kParseIterativeFlag;
  if (!reader.Parse<flags>(stream, builder)) return {};
  return builder.result();
}

std::string Json::Write(const Value& value) {
  std::string out;
  write(out, value);
  return out;
}

std::string Json::Quoted(std::string_view text) {
  std::string out;
  write(out, text);
  return out;
}
