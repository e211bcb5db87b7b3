/*
 * Evaluates functions written as text: a kind, then its numbers, divided by slashes. Both methods
 * split the text anew on each call and let the kind choose the formula.
 */
#include "core/Functions.h"

#include <cmath>
#include <stdexcept>

#include "engine/values/Value.h"

namespace {
struct Parts {
  explicit Parts(const std::string& method) : text(method) {
    // With <= even an empty text gives one empty part, so kind() can rely on a first element.
    for (size_t from = 0; from <= method.size();) {
      size_t to = std::min(method.find('/', from), method.size());
      list.push_back(method.substr(from, to - from));
      from = to + 1;
    }
  }
  double operator[](int64_t i) const {
    // Part 0 is the kind, so values count from 1. A part that is missing or no number throws.
    auto number = i > 0 && size_t(i) < list.size() ? Value(list[size_t(i)]).toDouble() : std::nullopt;
    if (!number) throw std::runtime_error("No value " + std::to_string(i) + " in " + text);
    return *number;
  }
  const std::string& kind() const { return list.front(); }
  std::string text;
  std::vector<std::string> list;
};
}  // namespace

double Functions::run(const std::string& method, double x) {
  Parts parts(method);
  if (parts.kind() == "linear") return parts[1] + parts[2] * x;
  if (parts.kind() == "expo") return parts[1] + parts[2] * std::pow(x, parts[3]);
  if (parts.kind() == "static") return parts[1];
  // x is rounded to a whole number: "points/5/8" gives 8 for x = 2 and throws for x = 0.
  if (parts.kind() == "points") return parts[std::llrint(x)];
  // "triangular/1/2" at x = 3 is 3 * 4 / 2 * 2 + 1 = 13.
  if (parts.kind() == "triangular") return x * (x + 1) / 2 * parts[2] + parts[1];
  return Value(method).toDouble().value_or(0);
}

double Functions::runInverse(const std::string& method, double y) {
  Parts parts(method);
  if (parts.kind() == "linear" || parts.kind() == "static" || parts.kind() == "points") return -1;
  // Takes the root by logarithms: for "expo/1/2/2" and y = 19, (19 - 1) / 2 = 9, and half of
  // log10(9) leads back to 3.
  if (parts.kind() == "expo") return std::pow(10, std::log10((y - parts[1]) / parts[2]) / parts[3]);
  return y;
}
