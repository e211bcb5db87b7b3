/*
 * Converts loose values, texts and lists into numbers, colours, vectors and times, and some of
 * them back. What does not fit ends in fail(), which throws with the value in the message. The
 * list readers build on each other: four numbers ask for three, and three ask for two, so a list
 * may be longer than needed but not shorter.
 */
#include "core/helpers/ConversionHelpers.h"

#include <cmath>

#include "base/Dates.h"
#include "base/Json.h"
#include "base/Utf8.h"
#include "core/helpers/TextHelpers.h"

void ConversionHelpers::fail(const Value& value) {
  // Cut to 100 bytes, so a large list does not flood the message.
  throw std::runtime_error("Cannot convert " + Json::Write(value).substr(0, 100));
}

int ConversionHelpers::ToInt32(const Value& value) {
  if (auto number = value.toInt()) return *number;
  fail(value);
}

int64_t ConversionHelpers::ToInt64(const Value& value) {
  if (auto number = value.toLong()) return *number;
  fail(value);
}

// The index counts from 0: in "5,7" index 1 gives 7. A negative index, one past the end or an
// empty part throws.
int ConversionHelpers::intFromCommaList(std::string_view text, int index, char delimiter) {
  auto parts = TextHelpers::Split(text, delimiter);
  if (index < 0 || size_t(index) >= parts.size() || parts[size_t(index)].empty()) fail(text);
  return ToInt32(parts[size_t(index)]);
}

// Works on the first whole character, not the first byte: in "über" it takes two bytes, so the
// rest is copied from byte 2 on.
std::string ConversionHelpers::ToUpperFirstLetter(std::string_view text) {
  auto elements = Utf8::Elements(text);
  return elements.empty()
             ? ""
             : Utf8::Upper(elements.front()) + std::string(text.substr(elements.front().size()));
}

std::string ConversionHelpers::colorToString(Colour colour) { return colour.hex(); }

Colour ConversionHelpers::stringToColor(std::string_view text) {
  std::string_view digits = text.starts_with('#') ? text.substr(1) : text;
  if (digits.size() == 6 || digits.size() == 8) {
    if (auto colour = Colour::Hex(digits)) return *colour;
    fail(text);
  }
  auto parts = TextHelpers::Split(digits, ',');
  if (parts.size() < 3) fail(text);
  // Brings 0 to 255 down to 0 to 1, so 255 gives 1 and 51 gives 0.2. An empty part throws.
  auto channel = [&](size_t i) {
    auto number = parts[i].empty() ? std::nullopt : Value(parts[i]).toFloat();
    if (!number) fail(text);
    return *number / 255;
  };
  // Alpha is 1 here; parts after the third are ignored.
  return {channel(0), channel(1), channel(2), 1};
}

List ConversionHelpers::vector2toList(Vector v) { return {v.x, v.y}; }
List ConversionHelpers::vector3toList(Vector v) { return {v.x, v.y, v.z}; }
List ConversionHelpers::vector4toList(std::array<float, 4> v) { return List(v.begin(), v.end()); }
List ConversionHelpers::quaternionToList(Rotation r) { return {r.x, r.y, r.z, r.w}; }

// Empty both past the end and for an entry that is no number, so callers need one check.
static std::optional<float> numberAt(const Value& list, size_t index) {
  return index < list.size() ? list.at(index).toFloat() : std::nullopt;
}

Vector ConversionHelpers::listToVector2(const Value& list) {
  auto x = numberAt(list, 0), y = numberAt(list, 1);
  if (!x || !y) fail(list);
  return {*x, *y};
}

Vector ConversionHelpers::listToVector3(const Value& list) {
  // The last number is checked first, so a list that is too short fails here.
  auto z = numberAt(list, 2);
  if (!z) fail(list);
  Vector flat = listToVector2(list);
  return {flat.x, flat.y, *z};
}

std::array<float, 4> ConversionHelpers::listToVector4(const Value& list) {
  auto w = numberAt(list, 3);
  if (!w) fail(list);
  Vector v = listToVector3(list);
  return {v.x, v.y, v.z, *w};
}

Rotation ConversionHelpers::listToQuaternion(const Value& list) {
  auto [x, y, z, w] = listToVector4(list);
  return {x, y, z, w};
}

std::chrono::local_seconds ConversionHelpers::unixTimeStampToDateTime(double unixTimeStamp) {
  // The zone is in hours: with +2, 1000.7 becomes 8200.7 and then 8200. Floor also rounds down
  // before 1970, where a plain cast would go up towards zero.
  double local = std::floor(unixTimeStamp + Dates::Zone(unixTimeStamp) * 3600);
  return std::chrono::local_seconds(std::chrono::seconds(int64_t(local)));
}

int64_t ConversionHelpers::convertDateToUnixTimestamp(std::chrono::local_seconds time) {
  // The zone is not taken off again: the 8200 from the example above comes back as 8200, not 1000.
  return time.time_since_epoch().count();
}
