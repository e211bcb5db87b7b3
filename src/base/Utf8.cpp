#include "base/Utf8.h"

#include <glib.h>
#include <locale.h>

#include <algorithm>
#include <charconv>
#include <cstring>
#include <memory>

// Text that GLib has allocated.
static std::string take(char* text) {
  std::unique_ptr<char, void (*)(void*)> owned(text, g_free);
  return text ? text : "";
}

static bool isAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return (c & 0x80) == 0; });
}

// The bytes of a character that begins like this.
static size_t bytesOf(char first) {
  auto c = static_cast<unsigned char>(first);
  return c < 0x80 ? 1 : c < 0xE0 ? 2 : c < 0xF0 ? 3 : 4;
}

// Calls visit(element) until it answers false.
template <class Visit>
static void eachElement(std::string_view text, Visit visit) {
  if (isAscii(text) && text.find('\r') == text.npos) {
    for (size_t i = 0; i < text.size(); ++i) {
      if (!visit(text.substr(i, 1))) return;
    }
    return;
  }
  // A line end, a flag, or a character with what is joined to it. The library's own \X takes a row of emoji for one.
  static GRegex* element =
      g_regex_new(R"(\r\n|[\x{1F1E6}-\x{1F1FF}]{2}|.(?:\x{200D}\p{So}|)"
                  R"([\p{M}\x{200C}\x{200D}\x{1F3FB}-\x{1F3FF}\x{E0020}-\x{E007F}\x{1160}-\x{11FF}])*+)",
                  G_REGEX_DOTALL, G_REGEX_MATCH_DEFAULT, nullptr);
  GMatchInfo* found = nullptr;
  g_regex_match_full(element, text.data(), gssize(text.size()), 0, G_REGEX_MATCH_DEFAULT, &found, nullptr);
  std::unique_ptr<GMatchInfo, void (*)(GMatchInfo*)> owned(found, g_match_info_free);
  for (int from = 0, to = 0; g_match_info_matches(found); g_match_info_next(found, nullptr)) {
    g_match_info_fetch_pos(found, 0, &from, &to);
    if (!visit(text.substr(size_t(from), size_t(to - from)))) return;
  }
}

std::string Utf8::Clean(std::string_view text) {
  std::string clean;
  clean.reserve(text.size());
  while (!text.empty()) {
    const char* end = text.data();
    g_utf8_validate_len(text.data(), text.size(), &end);
    size_t good = size_t(end - text.data());
    clean.append(text.substr(0, good));
    text.remove_prefix(std::min(good + 1, text.size()));
  }
  return clean;
}

size_t Utf8::Length(std::string_view text) {
  size_t length = 0;
  for (char c : text) length += (c & 0xC0) != 0x80 ? (bytesOf(c) == 4 ? 2 : 1) : 0;
  return length;
}

std::string Utf8::Cut(std::string_view text, size_t length) {
  if (text.size() <= length || Length(text) <= length) return std::string(text);
  size_t bytes = 0;
  eachElement(text, [&](std::string_view element) {
    size_t units = Length(element);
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

std::string Utf8::Upper(std::string_view text) { return take(g_utf8_strup(text.data(), gssize(text.size()))); }

std::string Utf8::Trim(std::string_view text) {
  auto isBlank = [](const char* at) { return g_unichar_isspace(g_utf8_get_char(at)) || *at == '\0'; };
  while (!text.empty() && isBlank(text.data())) text.remove_prefix(bytesOf(text[0]));
  while (!text.empty()) {
    const char* last = g_utf8_find_prev_char(text.data(), text.data() + text.size());
    if (!last || !isBlank(last)) break;
    text = text.substr(0, size_t(last - text.data()));
  }
  return std::string(text);
}

int Utf8::Compare(std::string_view a, std::string_view b) {
  static const locale_t user = newlocale(LC_COLLATE_MASK | LC_CTYPE_MASK, "", nullptr);
  // A system without language data would order by code, with "b" behind "Z".
  static const bool knowsLanguage = user && strcoll_l("b", "Z", user) < 0;
  std::string left(a), right(b);
  if (knowsLanguage) return strcoll_l(left.c_str(), right.c_str(), user);

  // Taken apart, a letter sorts before the same one with a mark.
  auto key = [](const std::string& s) {
    return take(g_utf8_normalize(take(g_utf8_casefold(s.c_str(), -1)).c_str(), -1, G_NORMALIZE_NFKD));
  };
  int order = key(left).compare(key(right));
  return order ? order : left.compare(right);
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
      i = size_t(end - text.data());
    }
  }
  return result;
}
