#include "base/Numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>

// Puts a comma between the thousands of the digits before the point.
static std::string group(std::string text) {
  size_t first = text[0] == '-';
  size_t point = std::min(text.find('.'), text.size());
  for (size_t at = point; at > first + 3;) text.insert(at -= 3, 1, ',');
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
  bool wasRoundedToZero = text[0] == '-' && text.find_first_not_of("-0.") == text.npos;
  return wasRoundedToZero ? text.substr(1) : text;
}

std::string Numbers::Grouped(double x, int decimals) {
  return std::isfinite(x) ? group(Fixed(x, decimals)) : General(x);
}

std::string Numbers::Brief(double x) {
  constexpr std::pair<double, char> units[] = {{1e9, 'B'}, {1e6, 'M'}, {1e3, 'K'}};
  if (std::abs(x) < 1e4) return Grouped(x);
  auto [unit, letter] = *std::ranges::find_if(units, [x](auto& each) { return std::abs(x) >= each.first; });
  const double share = x / unit, digits = std::abs(share) < 100 ? 10 : 1;
  return Shortest(float(std::trunc(share * digits) / digits)) + letter;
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
