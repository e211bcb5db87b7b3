#include "engine/text/SystemFonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <map>
#include <memory>

#include "base/Log.h"

namespace {
constexpr const char* Folders =
    R"(<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd"><fontconfig>
<dir>/usr/share/fonts</dir><dir>/usr/local/share/fonts</dir><dir>/system/fonts</dir><dir prefix="xdg">fonts</dir>
<cachedir>/var/cache/fontconfig</cachedir><cachedir prefix="xdg">fontconfig</cachedir>)";

// Only the Noto family, which covers every script in one look.
constexpr const char* OnlyNoto = R"(<selectfont><rejectfont><glob>*.*</glob></rejectfont>
<acceptfont><glob>*/NotoSans*</glob><glob>*/NotoColorEmoji*</glob></acceptfont></selectfont>)";

FcConfig* configured() {
  for (const std::string selection : {OnlyNoto, ""}) {
    FcConfig* config = FcConfigCreate();
    const std::string text = Folders + selection + "</fontconfig>";
    FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(text.c_str()), true);
    FcConfigBuildFonts(config);
    const FcFontSet* found = FcConfigGetFonts(config, FcSetSystem);
    if ((found && found->nfont) || selection.empty()) return config;
    Log::Warning("No Noto fonts on this system: letters of other scripts come from any font");
    FcConfigDestroy(config);
  }
  return nullptr;
}

// The system's fonts, the best first.
class Choice {
 public:
  explicit Choice(const char* family) {
    static FcConfig* const config = configured();
    FcPattern* wanted = FcPatternCreate();
    FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
    FcPatternAddInteger(wanted, FC_WEIGHT, FC_WEIGHT_DEMIBOLD);
    FcConfigSubstitute(config, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    _fonts = FcFontSort(config, wanted, true, nullptr, &result);
    FcPatternDestroy(wanted);
  }

  const Face* find(std::u32string_view element) {
    for (int i = 0; _fonts && i < _fonts->nfont; ++i) {
      FcCharSet* letters = nullptr;
      FcPatternGetCharSet(_fonts->fonts[i], FC_CHARSET, 0, &letters);
      if (letters && FcCharSetHasChar(letters, element.front())) return &face(_fonts->fonts[i]);
    }
    return nullptr;
  }

 private:
  const Face& face(FcPattern* font) {
    std::unique_ptr<FontFile>& known = _faces[font];
    if (known) return *known;
    FcChar8* file = nullptr;
    int index = 0;
    FcPatternGetString(font, FC_FILE, 0, &file);
    FcPatternGetInteger(font, FC_INDEX, 0, &index);
    known = std::make_unique<FontFile>(reinterpret_cast<const char*>(file), index & 0xFFFF);
    known->line = 0.92f * (known->ascent() + known->descent());  // its marks may be stacked
    return *known;
  }

  FcFontSet* _fonts;
  std::map<FcPattern*, std::unique_ptr<FontFile>> _faces;
};

Choice& choice(bool ofEmoji) {
  static Choice &letters = *new Choice("Noto Sans"), &emoji = *new Choice("Noto Color Emoji");
  return ofEmoji ? emoji : letters;
}
}  // namespace

const Face* SystemFonts::Find(std::u32string_view element, bool isEmoji) {
  return choice(isEmoji).find(element);
}

void SystemFonts::ReadAhead() { choice(true); }
