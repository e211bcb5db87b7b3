#pragma once
#include <concepts>
#include <cstdint>
#include <string>

#include "base/Global.h"

// Numbers as texts, rounded to the nearest, halves to even.
class Numbers {
 public:
  // As players read them. The marks are those of their language, which the game sets.
  struct Style {
    std::string thousands = ",", point = ".";
    std::string units[3] = {"K", "M", "B"};  // behind a number of thousands, millions, billions
    bool noneIsOne = false;                  // "0 lettre", where English says "0 letters"
  };
  static inline Global<Style> Reading;

  static std::string Grouped(double x, int decimals = 0);  // "1,234"
  static std::string Grouped(std::integral auto x) { return GroupedWhole(int64_t(x)); }
  // "9,999", then "12.3K", "123K", "1.2M": never more than is there.
  static std::string Brief(double x);
  static std::string Pointed(std::string text);  // one of the kinds below with the reader's point
  // What a player typed or read, without the marks between thousands.
  static std::string Ungrouped(std::string text);

  // The same in all languages: for what is sent, stored or compared.
  static std::string Fixed(double x, int decimals = 0);  // "1234.50"
  static std::string General(double x);  // up to 15 significant digits: "1.5", "0.25", "1E+16"
  static std::string Shortest(float x);  // the fewest digits that read back as x: "0.1"

 private:
  static std::string GroupedWhole(int64_t x);
};
