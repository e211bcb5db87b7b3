#include "base/Json.h"

#include <charconv>
#include <cmath>

#include "base/Utf8.h"

#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>

namespace {
constexpr size_t deepest = 100;

// Builds values on one stack: an open list or map takes what lies above it when it ends.
class Builder : public rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Builder> {
 public:
  bool Null() { return add({}); }
  bool Bool(bool b) { return add(b); }
  // Numbers come as texts: the library's own conversion crashes on some and
  // turns others into their opposite.
  bool RawNumber(const char* text, unsigned length, bool) {
    const char* end = text + length;
    int64_t whole = 0;
    if (auto read = std::from_chars(text, end, whole); read.ec == std::errc() && read.ptr == end)
      return add(whole);
    double number = 0;
    if (std::from_chars(text, end, number).ec != std::errc())
      number = strtod(std::string(text, end).c_str(), nullptr);
    // What is too small is 0, what is too large is no number.
    return std::isfinite(number) && add(number);
  }
  bool String(const char* text, unsigned length, bool) {
    return add(std::string_view(text, length));
  }
  bool Key(const char* text, unsigned length, bool) { return add(std::string_view(text, length)); }
  bool StartObject() { return ++_depth <= deepest; }
  bool StartArray() { return ++_depth <= deepest; }

  bool EndObject(unsigned count) {
    Map map;
    map.reserve(count);
    size_t first = _stack.size() - 2 * size_t(count);
    for (size_t i = first; i < _stack.size(); i += 2) {
      if (refusesTwins && map.has(_stack[i].text())) {
        twin = _stack[i].text();
        return false;
      }
      map.add(std::move(_stack[i]), std::move(_stack[i + 1]));
    }
    return close(first, std::move(map));
  }
  bool EndArray(unsigned count) {
    size_t first = _stack.size() - count;
    List list(std::make_move_iterator(_stack.begin() + long(first)),
              std::make_move_iterator(_stack.end()));
    return close(first, std::move(list));
  }
  Value result() { return std::move(_stack.back()); }

  bool refusesTwins = false;
  std::string twin;  // a name that one map says twice

 private:
  bool add(Value value) {
    _stack.push_back(std::move(value));
    return true;
  }
  bool close(size_t first, Value value) {
    --_depth;
    _stack.resize(first);
    return add(std::move(value));
  }

  std::vector<Value> _stack;
  size_t _depth = 0;
};

rapidjson::ParseResult parse(std::string& text, Builder& builder) {
  rapidjson::InsituStringStream stream(text.data());  // undoes the escapes in the text itself
  rapidjson::Reader reader;
  constexpr unsigned flags = rapidjson::kParseInsituFlag | rapidjson::kParseNumbersAsStringsFlag;
  rapidjson::ParseResult result = reader.Parse<flags>(stream, builder);
  if (result && stream.Tell() != text.size())
    result.Set(rapidjson::kParseErrorDocumentRootNotSingular, stream.Tell());
  return result;
}

// The 16 bits of "\\uXXXX" at that place; 0 when nothing of the kind stands there.
unsigned escapedUnit(std::string_view text, size_t at) {
  unsigned unit = 0;
  if (at + 6 > text.size() || text[at] != '\\' || text[at + 1] != 'u') return 0;
  auto [end, error] = std::from_chars(text.data() + at + 2, text.data() + at + 6, unit, 16);
  return end == text.data() + at + 6 ? unit : 0;
}

// Whoever cuts texts by length sends half an emoji now and then: it goes, the rest of the text
// counts. Halves come as broken bytes, and as escapes of which the other half is missing.
std::string withoutHalves(std::string_view text) {
  std::string clean, whole;
  if (!Utf8::IsSound(text)) text = clean = Utf8::Clean(text);
  whole.reserve(text.size());
  size_t done = 0;
  for (size_t at = text.find('\\'); at != text.npos; at = text.find('\\', at)) {
    unsigned unit = escapedUnit(text, at) & 0xFC00;
    if (unit == 0xD800 && (escapedUnit(text, at + 6) & 0xFC00) == 0xDC00) {
      at += 12;
    } else if (unit == 0xD800 || unit == 0xDC00) {
      whole.append(text, done, at - done);
      done = at += 6;
    } else if (text.substr(at, 2) == "\\u" && !escapedUnit(text, at) &&
               text.substr(at, 6) != "\\u0000") {
      return "";  // no JSON; and with a half gone from its middle, it could read as another half
    } else {
      at += 2;
    }
  }
  return whole.append(text, done);
}

// With as few digits as read back the same: a float has 7 or 9, a double 15 or 17.
void write(std::string& out, double number, int digits, int moreDigits) {
  if (!std::isfinite(number)) {
    out += "null";
    return;
  }
  char text[40];
  int length = snprintf(text, sizeof text, "%.*g", digits, number);
  double back = strtod(text, nullptr);
  if (moreDigits == 9 ? float(back) != float(number) : back != number)
    length = snprintf(text, sizeof text, "%.*g", moreDigits, number);
  out.append(text, size_t(length));
  if (std::string_view(text, size_t(length)).find_first_of(".e") == std::string_view::npos)
    out += ".0";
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
  std::string copy = withoutHalves(text);
  Builder builder;
  if (!parse(copy, builder)) return {};
  return builder.result();
}

Value Json::ReadOrNone(std::string_view text) { return Read(text).value_or(Value()); }

std::string Json::Problem(std::string_view text) {
  std::string copy(text);
  Builder builder;
  builder.refusesTwins = true;
  const rapidjson::ParseResult result = parse(copy, builder);
  if (result) return "";
  std::string_view read = text.substr(0, result.Offset());
  std::string what = result.Code() == rapidjson::kParseErrorTermination
                         ? "A number is too large, or a value lies too deep."
                         : rapidjson::GetParseError_En(result.Code());
  if (!builder.twin.empty()) {
    const std::string name = Quoted(builder.twin);
    read = read.substr(0, read.rfind(name));
    what = name + " stands there twice, and only the last one counts.";
  }
  return "line " + std::to_string(1 + std::ranges::count(read, '\n')) + ": " + what;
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
