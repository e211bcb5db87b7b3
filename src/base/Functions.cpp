/*
 * Evaluates design formulas: Formula splits the text at its slashes, the first part picks the rule
 * and the rest are its numbers.
 */
#include "base/Functions.h"

#include <cmath>
#include <stdexcept>

#include "base/Value.h"

// The parts between the slashes. A part that is missing or no number throws.
class Formula {
 public:
  explicit Formula(std::string_view text) {
    for (size_t end; (end = text.find('/')) != text.npos; text.remove_prefix(end + 1))
      _parts.push_back(text.substr(0, end));
    _parts.push_back(text);
  }
  std::string_view name() const { return _parts[0]; }
  double operator[](size_t part) const {
    auto number = part < _parts.size() ? Value(_parts[part]).toDouble() : std::nullopt;
    if (!number) throw std::runtime_error("A value function lacks a number");
    return *number;
  }

 private:
  std::vector<std::string_view> _parts;
};

double Functions::run(std::string_view method, double x) {
  Formula f(method);
  if (f.name() == "linear") return f[1] + f[2] * x;
  if (f.name() == "expo") return f[1] + f[2] * std::pow(x, f[3]);
  if (f.name() == "static") return f[1];
  // The rounded x picks the part, counted from 1 because part 0 is the name: "points/5/8" at 1.6
  // takes part 2, which is 8.
  if (f.name() == "points") return f[size_t(std::max(0.0, std::nearbyint(x)))];
  // "triangular/10/5" at 3 is 6 * 5 + 10 = 40.
  if (f.name() == "triangular") return x * (x + 1) / 2 * f[2] + f[1];
  return Value(method).toDouble().value_or(0);
}

double Functions::runInverse(std::string_view method, double y) {
  Formula f(method);
  if (f.name() == "linear" || f.name() == "static" || f.name() == "points") return -1;
  // "expo/0/2/3" at 16: 16 / 2 = 8, whose cube root is 2.
  return f.name() == "expo" ? std::pow(10, std::log10((y - f[1]) / f[2]) / f[3]) : y;
}
