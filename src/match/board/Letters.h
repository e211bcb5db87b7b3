#pragma once
#include <string>
#include <string_view>

// The letter of a tile is one 16-bit character; texts are UTF-8.
class Letters {
 public:
  static std::string Text(char16_t letter);
  static std::u16string Of(std::string_view text);  // without what needs more than 16 bits
  static char16_t First(std::string_view text);     // 0 of an empty text
  static bool Fits(int code);                       // whether a tile can bear that character
};
