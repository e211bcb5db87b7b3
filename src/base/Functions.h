#pragma once
#include <string_view>

// Formulas that design tables hold as texts: "linear/2/0.5" is 2 + 0.5 x, "40" is always 40.
class Functions {
 public:
  static double run(std::string_view method, double x);
  static double runInverse(std::string_view method, double y);  // the x at which "expo" reaches y
};
