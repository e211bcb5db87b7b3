#pragma once
#include <array>
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "base/Value.h"

// Loose values as the type that the caller wants. Unless said otherwise what does not convert
// throws.
class ConversionHelpers {
 public:
  static int ToInt32(const Value& value);  // none gives 0, fractions are rounded, halves to even
  static int64_t ToInt64(const Value& value);
  // By exact name or by number. Whoever calls it includes Convert.h.
  template <class T>
  static T ParseEnum(const Value& source) {
    if (auto member = source.to<T>()) return *member;
    fail(source);
  }
  template <class T>
  static std::optional<std::vector<T>> ToList(const Value& value) {
    return value.isList() ? value.to<std::vector<T>>() : std::nullopt;
  }
  static int intFromCommaList(std::string_view text, int index, char delimiter = ',');
  static std::string ToUpperFirstLetter(std::string_view text);

  static std::string colorToString(Colour colour);  // "#FF8000FF"
  // That, with or without "#" and alpha, or "255,128,0".
  static Colour stringToColor(std::string_view text);
  static List vector2toList(Vector v);
  static List vector3toList(Vector v);
  static List vector4toList(std::array<float, 4> v);
  static List quaternionToList(Rotation r);
  static Vector listToVector2(const Value& list);
  static Vector listToVector3(const Value& list);
  static std::array<float, 4> listToVector4(const Value& list);
  static Rotation listToQuaternion(const Value& list);

  // As the device's clock reads then.
  static std::chrono::local_seconds unixTimeStampToDateTime(double unixTimeStamp);
  // As if that clock showed UTC.
  static int64_t convertDateToUnixTimestamp(std::chrono::local_seconds time);

 protected:
  [[noreturn]] static void fail(const Value& value);
};
