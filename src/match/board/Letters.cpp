/*
 * Converts between UTF-8 and the 16-bit letters of tiles by moving six bits per continuation byte,
 * and drops characters that Fits refuses.
 */
#include "match/board/Letters.h"

std::string Letters::Text(char16_t letter) {
  auto tail = [letter](int shift) { return char(0x80 | (letter >> shift & 0x3F)); };
  if (letter < 0x80) return {char(letter)};
  // 0xE9 becomes C3 A9: its upper bits, 3, go into the first byte and its lower six into the
  // second.
  if (letter < 0x800) return {char(0xC0 | letter >> 6), tail(0)};
  return {char(0xE0 | letter >> 12), tail(6), tail(0)};
}

std::u16string Letters::Of(std::string_view text) {
  std::u16string letters;
  for (size_t at = 0; at < text.size();) {
    int code = static_cast<unsigned char>(text[at++]);
    if (code >= 0xC0) code &= code < 0xE0 ? 0x1F : code < 0xF0 ? 0x0F : 0x07;
    for (int more = 3; more > 0 && at < text.size() && (text[at] & 0xC0) == 0x80; --more)
      code = code << 6 | (text[at++] & 0x3F);
    if (Fits(code)) letters += char16_t(code);
  }
  return letters;
}

// c_str() ends in a zero, which is what an empty text yields.
char16_t Letters::First(std::string_view text) { return Of(text).c_str()[0]; }

bool Letters::Fits(int code) {
  return code >= ' ' && code <= 0xFFFF && (code < 0xD800 || code > 0xDFFF);
}
