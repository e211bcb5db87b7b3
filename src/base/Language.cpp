#include <glib.h>
#include <locale.h>
#include <string.h>

#include <memory>

#include "base/Utf8.h"

// Text that GLib has allocated.
static std::string take(char* text) {
  std::unique_ptr<char, void (*)(void*)> owned(text, g_free);
  return text ? text : "";
}

std::string Utf8::Upper(std::string_view text) {
  return take(g_utf8_strup(text.data(), gssize(text.size())));
}

int Utf8::Compare(std::string_view a, std::string_view b) {
  static const locale_t user = newlocale(LC_COLLATE_MASK | LC_CTYPE_MASK, "", nullptr);
  // A system without language data would order by code, with "b" behind "Z".
  static const bool knowsLanguage = user && strcoll_l("b", "Z", user) < 0;
  std::string left(a), right(b);
  if (knowsLanguage) return strcoll_l(left.c_str(), right.c_str(), user);

  // Taken apart, a letter sorts before the same one with a mark.
  auto key = [](const std::string& s) {
    const std::string folded = take(g_utf8_casefold(s.c_str(), -1));
    return take(g_utf8_normalize(folded.c_str(), -1, G_NORMALIZE_NFKD));
  };
  int order = key(left).compare(key(right));
  return order ? order : left.compare(right);
}
