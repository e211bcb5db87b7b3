/*
 * Checks, measures, splits and converts UTF-8 texts, with HarfBuzz's Unicode tables telling marks
 * and blanks. Clean and IsSound rest on soundUpTo, which tests each character beyond ASCII byte by
 * byte. Cut and Elements share one walk, eachElement, which steps through ASCII directly and
 * decodes other texts with Letters to see which neighbours belong together.
 */
#include "base/Utf8.h"

#include <hb.h>

#include <algorithm>
#include <charconv>
#include <cstring>

// How many bytes from there on are ASCII, as nearly all are: eight are looked at a time.
static size_t asciiBytes(std::string_view text, size_t from = 0) {
  size_t at = from;
  for (uint64_t eight; at + 8 <= text.size(); at += 8) {
    std::memcpy(&eight, &text[at], 8);
    // The top bit of a byte is set only beyond ASCII, so one test covers all eight; the loop below
    // then finds the exact byte.
    if (eight & 0x8080808080808080) break;
  }
  while (at < text.size() && !(text[at] & 0x80)) ++at;
  return at - from;
}

bool Utf8::IsAscii(std::string_view text) { return asciiBytes(text) == text.size(); }

// The bytes of a character that begins like this.
static size_t bytesOf(char first) {
  auto c = static_cast<unsigned char>(first);
  // Continuation bytes also come out as 2 here; soundBytes turns them down by its own test of the
  // first byte.
  return c < 0x80 ? 1 : c < 0xE0 ? 2 : c < 0xF0 ? 3 : 4;
}

static auto kindOf(char32_t letter) {
  return hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
}

// What belongs to the letter before it: marks, joiners, skin colours, the tags of a flag, the parts
// of a syllable.
static bool isPart(char32_t letter) {
  const auto kind = kindOf(letter);
  // HarfBuzz lists spacing, enclosing and non-spacing marks in a row, so this range takes in all
  // three.
  return (kind >= HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK &&
          kind <= HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK) ||
         letter == 0x200C || letter == 0x200D || (letter >= 0x1F3FB && letter <= 0x1F3FF) ||
         (letter >= 0xE0020 && letter <= 0xE007F) || (letter >= 0x1160 && letter <= 0x11FF);
}

// Whether two neighbours are one text element: a line end, a flag, or a letter with
// what is joined to it.
static bool areJoined(std::u32string_view before, char32_t next) {
  const char32_t last = before.back();
  auto isFlag = [](char32_t letter) { return letter >= 0x1F1E6 && letter <= 0x1F1FF; };
  if (next == '\n') return last == '\r' && before.size() == 1;
  // Two flag letters make one flag. A third finds two before it and begins the next flag, so four
  // in a row are two elements.
  if (isFlag(next)) return isFlag(last) && before.size() == 1;
  // A joiner binds the symbol after it, as in a family emoji; an ordinary letter after a joiner
  // begins a new element.
  if (last == 0x200D && kindOf(next) == HB_UNICODE_GENERAL_CATEGORY_OTHER_SYMBOL) return true;
  return isPart(next) && !(before.size() == 1 && last == '\r');
}

// Calls visit(element) until it answers false.
template <class Visit>
static void eachElement(std::string_view text, Visit visit) {
  if (Utf8::IsAscii(text)) {  // every text on the screen comes through here
    for (size_t at = 0, size; at < text.size(); at += size) {
      size = text.substr(at, 2) == "\r\n" ? 2 : 1;
      if (!visit(text.substr(at, size))) return;
    }
    return;
  }
  const std::u32string letters = Utf8::Letters(text);
  // from and to count letters while at and size count bytes. They move in step, so that visit gets
  // a piece of the original text and nothing is encoded again.
  for (size_t from = 0, to, at = 0; from < letters.size(); from = to) {
    size_t size = bytesOf(text[at]);
    for (to = from + 1; to < letters.size(); ++to) {
      if (!areJoined(std::u32string_view(letters).substr(from, to - from), letters[to])) break;
      size += bytesOf(text[at + size]);
    }
    if (!visit(text.substr(at, size))) return;
    at += size;
  }
}

// The bytes of the character that stands there; 0 for a broken one.
static size_t soundBytes(std::string_view text, size_t at) {
  // Beyond the end this gives 0, which is no continuation byte, so a character cut off by the end
  // counts as broken.
  auto byte = [&](size_t i) { return at + i < text.size() ? uint8_t(text[at + i]) : 0; };
  const size_t size = bytesOf(text[at]);
  const int first = byte(0), second = byte(1);
  if (size == 1) return 1;
  if (first < 0xC2 || first > 0xF4) return 0;
  for (size_t i = 1; i < size; ++i)
    if ((byte(i) & 0xC0) != 0x80) return 0;
  // No longer than needed, no half of a pair, and nothing beyond the last character.
  const int least = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
  // Only the second byte can show these cases: E0 80 begins too long a form, ED A0 half of a pair,
  // and F4 90 lies beyond U+10FFFF.
  const int most = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
  return second >= least && second <= most ? size : 0;
}

// Where the first broken character stands, or the end.
static size_t soundUpTo(std::string_view text) {
  size_t at = asciiBytes(text);
  while (at < text.size()) {
    const size_t size = soundBytes(text, at);
    if (!size) return at;
    at += size;
    // Back to the fast path after each character, as a single accent is often followed by plain
    // letters.
    at += asciiBytes(text, at);
  }
  return at;
}

bool Utf8::IsSound(std::string_view text) { return soundUpTo(text) == text.size(); }

std::string Utf8::Clean(std::string_view text) {
  std::string clean;
  clean.reserve(text.size());
  while (!text.empty()) {
    const size_t sound = soundUpTo(text);
    clean.append(text.substr(0, sound));
    // Only one byte is dropped before looking again, because the next may begin a sound character:
    // C3 41 loses C3 and keeps the "A". At the end there is nothing to drop, hence the min.
    text.remove_prefix(std::min(sound + 1, text.size()));
  }
  // A zero byte is valid UTF-8 and gets through soundUpTo, so it has to go separately.
  std::erase(clean, '\0');
  return clean;
}

size_t Utf8::Length(std::string_view text) {
  size_t length = 0;
  // Counts at first bytes and skips continuation bytes. Characters of four bytes lie beyond U+FFFF
  // and take two UTF-16 units.
  for (char c : text) length += (c & 0xC0) != 0x80 ? (bytesOf(c) == 4 ? 2 : 1) : 0;
  return length;
}

std::string Utf8::Cut(std::string_view text, size_t length) {
  // No character has more UTF-16 units than bytes, so a text with few enough bytes fits without
  // being counted.
  if (text.size() <= length || Length(text) <= length) return std::string(text);
  size_t bytes = 0;
  eachElement(text, [&](std::string_view element) {
    size_t units = Length(element);
    // Stops at the first element that doesn't fit, even if a smaller one follows; length holds
    // what is still free.
    if (units > length) return false;
    length -= units;
    bytes += element.size();
    return true;
  });
  return std::string(text.substr(0, bytes));
}

std::vector<std::string> Utf8::Elements(std::string_view text) {
  std::vector<std::string> elements;
  eachElement(text, [&](std::string_view element) {
    elements.emplace_back(element);
    return true;
  });
  return elements;
}

std::u32string Utf8::Letters(std::string_view text) {
  std::u32string letters;
  letters.reserve(text.size());
  for (size_t at = 0, size; at < text.size(); at += size) {
    size = std::min(bytesOf(text[at]), text.size() - at);
    // The mask takes the length bits off the first byte, then each further byte adds six bits: C3
    // A9 gives 3, then 3 << 6 | 0x29, which is U+00E9.
    char32_t letter =
        static_cast<unsigned char>(text[at]) & (size == 1 ? 0x7F : 0xFF >> (size + 1));
    for (size_t i = 1; i < size; ++i) letter = letter << 6 | (text[at + i] & 0x3F);
    letters += letter;
  }
  return letters;
}

std::string Utf8::Of(std::u32string_view letters) {
  std::string text;
  for (char32_t letter : letters) {
    const int more = letter < 0x80 ? 0 : letter < 0x800 ? 1 : letter < 0x10000 ? 2 : 3;
    // The shifted 0xF00 supplies the length bits of the first byte: C0, E0 or F0 for one, two or
    // three bytes more.
    text += char(more ? (0xF00 >> (more + 1) & 0xFF) | letter >> 6 * more : letter);
    for (int i = more - 1; i >= 0; --i) text += char(0x80 | (letter >> 6 * i & 0x3F));
  }
  return text;
}

std::string Utf8::Trim(std::string_view text) {
  auto isBlank = [](char32_t letter) {
    const auto kind = kindOf(letter);
    return !letter || (letter >= '\t' && letter <= '\r') ||
           kind == HB_UNICODE_GENERAL_CATEGORY_SPACE_SEPARATOR ||
           kind == HB_UNICODE_GENERAL_CATEGORY_LINE_SEPARATOR ||
           kind == HB_UNICODE_GENERAL_CATEGORY_PARAGRAPH_SEPARATOR;
  };
  const std::u32string letters = Letters(text);
  const auto first = std::ranges::find_if_not(letters, isBlank);
  // The search from the back ends at first, so a text of blanks alone gives an empty range instead
  // of a reversed one.
  const auto last =
      std::find_if_not(letters.rbegin(), std::make_reverse_iterator(first), isBlank).base();
  return Of({first, last});
}

std::string Utf8::Replace(std::string text, std::string_view part, std::string_view other) {
  // Goes on behind the inserted text, so a replacement that contains the part isn't replaced
  // again. The part must not be empty, or the loop would never end.
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += other.size())
    text.replace(at, part.size(), other);
  return text;
}

std::string Utf8::Format(std::string_view text, const std::vector<std::string>& arguments) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    char c = text[i];
    if (c != '{' && c != '}') {
      result += c;
    } else if (i + 1 < text.size() && text[i + 1] == c) {
      result += c;
      ++i;
    } else {
      size_t number = 0;
      auto [end, error] = std::from_chars(text.data() + i + 1, text.data() + text.size(), number);
      bool closed = error == std::errc() && end != text.data() + text.size() && *end == '}';
      if (c == '}' || !closed || number >= arguments.size()) return std::string(text);
      result += arguments[number];
      // end stands on the closing brace, and the loop's own step passes it. "{0} won" with "Ann"
      // thus gives "Ann won".
      i = size_t(end - text.data());
    }
  }
  return result;
}
