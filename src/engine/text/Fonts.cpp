#include "engine/text/Fonts.h"

#include <hb.h>

#include <algorithm>

#include "base/Files.h"
#include "base/Utf8.h"
#include "engine/text/SystemFonts.h"
#include "engine/text/Theme.h"

Fonts& Fonts::App() {
  static Fonts& fonts = *new Fonts;
  return fonts;
}

Fonts::Fonts() {
  const Theme::Names<Theme::Font>& listed = Theme::App().fonts;
  std::map<std::string, std::shared_ptr<const FontFile>> files;
  auto read = [&](const std::string& file) {
    auto& face = files[file];
    if (!face) face = std::make_shared<FontFile>(Files::App() / "resources" / file);
    return face;
  };
  for (auto& [name, font] : listed) {
    const Theme::Font* boldest = &font;
    for (auto& [other, candidate] : listed)
      if (candidate.family == font.family && candidate.weight > boldest->weight)
        boldest = &candidate;
    const auto face = read(font.file);
    _fonts[name] = {.face = face,
                    .bold = read(boldest->file),
                    .ascent = face->ascent(),
                    .descent = face->descent(),
                    .line = font.line,
                    .fallback = font.fallback,
                    .fallbackScale = font.fallbackScale};
  }
}

const Fonts::Font& Fonts::find(const std::string& name) const {
  auto found = _fonts.find(name);
  return found != _fonts.end() ? found->second : _fonts.begin()->second;
}

static bool isLetter(char32_t letter) {
  const auto kind = hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
  return kind >= HB_UNICODE_GENERAL_CATEGORY_LOWERCASE_LETTER &&
         kind <= HB_UNICODE_GENERAL_CATEGORY_UPPERCASE_LETTER;
}

const Fonts::Font& Fonts::forText(const std::string& name, std::string_view text,
                                  float& scale) const {
  const Font& font = find(name);
  scale = 1;
  if (font.fallback.empty() || Utf8::IsAscii(text)) return font;
  auto isShown = [&](char32_t letter) { return !isLetter(letter) || font.face->has(letter); };
  if (std::ranges::all_of(Utf8::Letters(text), isShown)) return font;
  scale = font.fallbackScale;
  return find(font.fallback);
}

// Some have a plain form, too. Players mean the coloured one.
static bool isEmoji(std::u32string_view element) {
  const char32_t first = element.front();
  return (first >= 0x2300 && first < 0x2C00) || first >= 0x1F000 ||
         element.find(U'\uFE0F') != element.npos;
}

// First the face itself, then the one of the theme with the most letters, then those of the system.
const Face& Fonts::forElement(const FontFile& face, std::string_view element) const {
  if (Utf8::IsAscii(element)) return face;
  const std::u32string letters = Utf8::Letters(element);
  const bool isPicture = isEmoji(letters);
  if (!isPicture)
    for (auto& candidate : {&face, find("strong").face.get()})
      if (std::ranges::all_of(letters, [&](char32_t letter) { return candidate->has(letter); }))
        return *candidate;
  const Face* system = SystemFonts::Find(letters, isPicture);
  return system ? *system : face;
}
