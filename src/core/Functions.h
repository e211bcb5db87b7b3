#pragma once
#include <string>

// Value functions, as design tables write them: "linear/2/0.5" is 2 + 0.5 x. "expo/a/b/c" is a + b x^c, "static/v" is
// v, "points/v1/v2" the x-th value, "triangular/a/b" x (x + 1) / 2 b + a; anything else is a number or 0.
class Functions {
 public:
  static double run(const std::string& method, double x);         // throws when a part is missing
  static double runInverse(const std::string& method, double y);  // of "expo"; -1 for what has no inverse
};
