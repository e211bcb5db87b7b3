#pragma once
#include <optional>
#include <string>
#include <string_view>

// Digests and packings of bytes. What cannot be unpacked gives none.
class Digest {
 public:
  static std::string Hex(std::string_view bytes);  // in lower case
  static std::string Md5(std::string_view bytes);  // in Hex
  static std::string Base64(std::string_view bytes);
  static std::optional<std::string> FromBase64(std::string_view text);
  static std::string Gzip(std::string_view bytes, int level = 6);  // one member
  // Refuses what would grow beyond the limit.
  static std::optional<std::string> FromGzip(std::string_view bytes, size_t limit = 64 << 20);
  // The form in which saves travel: a character above 255 is kept as its JSON escape, \u1234.
  static std::string PackText(std::string_view text);
  static std::optional<std::string> UnpackText(std::string_view packed, size_t limit = 64 << 20);
};
