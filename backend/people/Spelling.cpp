#include "backend/people/Spelling.h"

#include <glib.h>

#include <algorithm>

#include "base/Utf8.h"

namespace backend {
namespace {
constexpr std::u32string_view BlankLetters = U"\u034F\u115F\u1160\u2800\u3164\uFFA0";
constexpr std::u32string_view Turning = U"\u202A\u202B\u202C\u202D\u202E\u2066\u2067\u2068\u2069";

// Cyrillic and Greek capitals, and below them the Latin ones that look the same.
constexpr std::u32string_view Foreign = U"АВЕІЈКМНОРСЅТУХΑΒΕΖΗΙΚΜΝΟΡΤΥΧ";
constexpr std::u32string_view Latin = U"ABEIJKMHOPCSTYXABEZHIKMNOPTYX";
static_assert(Foreign.size() == Latin.size());

bool isAccent(char32_t c) { return c >= 0x300 && c < 0x370; }
bool isInvisible(char32_t c) {
  const GUnicodeType type = g_unichar_type(c);
  // Those that choose how the letter before them is drawn.
  const bool chooses = (c >= 0xFE00 && c <= 0xFE0F) || c >= 0xE0000;
  return type == G_UNICODE_CONTROL || type == G_UNICODE_FORMAT || chooses ||
         BlankLetters.find(c) != BlankLetters.npos;
}

// An emoji is none, and @ or $ stands for a letter as often as not.
bool isMark(char32_t c) {
  const GUnicodeType type = g_unichar_type(c);
  return g_unichar_ispunct(c) && type != G_UNICODE_OTHER_SYMBOL && c != '@' && c != '$';
}

std::string without(std::string text, std::string_view dropped) {
  std::erase_if(text, [&](char c) { return dropped.find(c) != dropped.npos; });
  return text;
}
}  // namespace

std::string Spelling::Visible(std::string_view text) {
  std::u32string letters = Utf8::Letters(text);
  std::erase_if(letters, isInvisible);
  return Utf8::Trim(Utf8::Of(letters));
}

std::string Spelling::Letters(std::string_view text) {
  char* parts = g_utf8_normalize(Utf8::Upper(text).c_str(), -1, G_NORMALIZE_NFKD);
  std::u32string letters = Utf8::Letters(parts);
  g_free(parts);
  std::erase_if(letters, [](char32_t c) { return isInvisible(c) || isAccent(c); });
  for (char32_t& c : letters) {
    if (size_t at = Foreign.find(c); at != Foreign.npos) c = Latin[at];
    c = g_unichar_isspace(c) ? U' ' : isMark(c) ? U'.' : c;
  }
  return Utf8::Of(letters);
}

std::string Spelling::Likeness(std::string_view name) {
  const std::string letters = without(Letters(name), " .");
  return letters.empty() ? Visible(name) : letters;
}

std::vector<std::string> Spelling::Endings(std::string_view name) {
  const std::string upper = Utf8::Upper(name);
  std::vector<std::string> endings;
  for (size_t at = 0; at < upper.size(); ++at)
    if (at == 0 || upper[at - 1] == ' ') endings.push_back(upper.substr(at));
  return endings;
}

bool Spelling::Misleads(std::string_view name) {
  constexpr std::string_view alike = "013L", letters = "OIEI";
  std::string read = Likeness(name);
  for (char& c : read)
    if (size_t at = alike.find(c); at != alike.npos) c = letters[at];
  return read.find("PEIIORIN") != read.npos ||
         Utf8::Letters(name).find_first_of(Turning) != std::u32string::npos;
}
}  // namespace backend
