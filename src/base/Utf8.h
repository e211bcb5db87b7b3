#pragma once
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8. What comes from outside goes through Clean once; everything else here may then
// rely on it.
class Utf8 {
 public:
  // Drops broken bytes, half characters and zero bytes.
  static std::string Clean(std::string_view text);
  static bool IsSound(std::string_view text);  // without broken bytes and half characters

  // In UTF-16 units, which is how every character limit of the game counts: an emoji has 2.
  static size_t Length(std::string_view text);
  // The longest beginning of at most this many UTF-16 units that splits no text element.
  static std::string Cut(std::string_view text, size_t length);
  // The text elements: characters with their marks, emoji with their parts.
  static std::vector<std::string> Elements(std::string_view text);

  static std::u32string Letters(std::string_view text);
  static std::string Of(std::u32string_view letters);
  static bool IsAscii(std::string_view text);

  static std::string Upper(std::string_view text);
  // Without the blanks of any script at both ends.
  static std::string Trim(std::string_view text);
  // Below 0, 0 or above 0, in the order that readers of the user's language expect.
  static int Compare(std::string_view a, std::string_view b);

  // With another text wherever that part stood.
  static std::string Replace(std::string text, std::string_view part, std::string_view other);
  // "{0} won" with its arguments. Doubled braces are plain ones; a text with a stray brace or a
  // missing argument comes back unchanged.
  static std::string Format(std::string_view text, const std::vector<std::string>& arguments);
};
