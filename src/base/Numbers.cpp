/*
 * Writes numbers as text in two layers. Fixed, General and Shortest use std::to_chars, which no
 * locale changes; Grouped, Brief and Pointed add the marks in Reading to such plain texts.
 */
#include "base/Numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/Utf8.h"

// "1234.5" as "1,234.5", with the reader's marks.
static std::string group(std::string text) {
  size_t first = text[0] == '-';
  size_t point = std::min(text.find('.'), text.size());
  text = Numbers::Pointed(std::move(text));
  // Marks go in from right to left, so the places still to come don't shift. "-1234567.5" has
  // first 1 and point 8: marks at 5 and then 2 give "-1,234,567.5".
  for (size_t at = point; at > first + 3; at -= 3) text.insert(at - 3, Numbers::Reading->thousands);
  return text;
}

// Writes x as std::to_chars does; zero never has a sign.
template <class Number, class... Form>
static std::string charsOf(Number x, Form... form) {
  char text[400];  // the largest double has 309 digits
  char* end = std::to_chars(text, std::end(text), x == 0 ? 0 : x, form...).ptr;
  return {text, end};
}

std::string Numbers::Fixed(double x, int decimals) {
  if (!std::isfinite(x)) return General(x);
  std::string text = charsOf(x, std::chars_format::fixed, std::clamp(decimals, 0, 20));
  // -0.4 without decimals comes out as "-0"; with no other digit left, the sign goes.
  bool wasRoundedToZero = text[0] == '-' && text.find_first_not_of("-0.") == text.npos;
  return wasRoundedToZero ? text.substr(1) : text;
}

std::string Numbers::Grouped(double x, int decimals) {
  return std::isfinite(x) ? group(Fixed(x, decimals)) : General(x);
}

std::string Numbers::Brief(double x) {
  if (std::abs(x) < 1e4) return Grouped(x);
  const size_t unit = std::abs(x) >= 1e9 ? 2 : std::abs(x) >= 1e6 ? 1 : 0;
  // Cut, not rounded: 12345 has the share 12.345, and 123.45 is cut to 123, so it reads "12.3K".
  // From 100 on no decimal is kept.
  const double share = x / std::pow(1000, unit + 1), digits = std::abs(share) < 100 ? 10 : 1;
  return Pointed(Shortest(float(std::trunc(share * digits) / digits))) + Reading->units[unit];
}

std::string Numbers::Pointed(std::string text) {
  if (size_t point = text.find('.'); point != text.npos) text.replace(point, 1, Reading->point);
  return text;
}

std::string Numbers::Ungrouped(std::string text) {
  const std::string& mark = Reading->thousands;
  // An empty mark must not reach Replace, which would find it for ever at the same place.
  return mark.empty() ? text : Utf8::Replace(text, mark, "");
}

std::string Numbers::GroupedWhole(int64_t x) { return group(std::to_string(x)); }

std::string Numbers::General(double x) {
  std::string text = charsOf(x, std::chars_format::general, 15);
  std::ranges::replace(text, 'e', 'E');
  return text;
}

std::string Numbers::Shortest(float x) {
  float size = std::abs(x);
  bool isPlain = size == 0 || (size >= 1e-4f && size < 1e15f);
  return isPlain ? charsOf(x, std::chars_format::fixed) : General(x);
}
