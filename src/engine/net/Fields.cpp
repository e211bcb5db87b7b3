#include <cctype>
#include <cstdint>
#include <string_view>

#include "engine/net/Web.h"

static std::string encoded(const std::string& text) {
  std::string result;
  for (char c : text) {
    constexpr std::string_view others = "-._~";
    const auto byte = uint8_t(c);
    const bool isPlain = byte < 0x80 && (std::isalnum(byte) || others.find(c) != others.npos);
    if (isPlain) {
      result += c;
    } else {
      constexpr const char* digits = "0123456789ABCDEF";
      result += {'%', digits[byte >> 4], digits[byte & 15]};
    }
  }
  return result;
}

std::string Web::Encoded(const Fields& fields) {
  std::string all;
  for (const auto& [name, value] : fields)
    all += (all.empty() ? "" : "&") + encoded(name) + "=" + encoded(value);
  return all;
}
