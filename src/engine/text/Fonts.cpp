#include "engine/text/Fonts.h"

#include <fontconfig/fontconfig.h>
// After fontconfig.h, which it needs.
#include <fontconfig/fcfreetype.h>
#include <pango/pangofc-fontmap.h>
#include <pango/pangoft2.h>

#include "base/Files.h"
#include "base/Log.h"
#include "engine/text/Theme.h"

namespace {

// Of the files in the system's folders only the Noto family, which covers every script in one look. Emoji come as
// pictures of one size; the last part tells how they are scaled to the size wanted.
std::string configuration(bool onlyNoto, const std::string& ownFonts) {
  std::string text = R"(<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd"><fontconfig>
<dir>/usr/share/fonts</dir><dir>/usr/local/share/fonts</dir><dir>/system/fonts</dir><dir prefix="xdg">fonts</dir>
<cachedir>/var/cache/fontconfig</cachedir><cachedir prefix="xdg">fontconfig</cachedir>)";
  if (onlyNoto)
    text +=
        "<selectfont><rejectfont><glob>*.*</glob></rejectfont><acceptfont><glob>*/NotoSans*</glob>"
        "<glob>*/NotoColorEmoji*</glob><glob>" +
        ownFonts + "/*</glob></acceptfont></selectfont>";
  return text + R"(<match target="font"><test name="outline"><bool>false</bool></test>
<edit name="pixelsizefixupfactor" mode="assign"><divide><name target="pattern">pixelsize</name>
<name target="font">pixelsize</name></divide></edit>
<edit name="matrix" mode="assign"><times><name>matrix</name><matrix><name>pixelsizefixupfactor</name><double>0</double>
<double>0</double><name>pixelsizefixupfactor</name></matrix></times></edit>
<edit name="size" mode="assign"><divide><name>size</name><name>pixelsizefixupfactor</name></divide></edit></match>
</fontconfig>)";
}

FcConfig* configured(const std::string& ownFonts) {
  for (bool onlyNoto : {true, false}) {
    FcConfig* config = FcConfigCreate();
    std::string text = configuration(onlyNoto, ownFonts);
    FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(text.c_str()), true);
    FcConfigBuildFonts(config);
    FcFontSet* found = FcConfigGetFonts(config, FcSetSystem);
    if ((found && found->nfont) || !onlyNoto) return config;
    Log::Warning("No Noto fonts on this system: letters of other scripts come from any font");
    FcConfigDestroy(config);
  }
  return nullptr;
}

}  // namespace

struct Fonts::Data {
  PangoContext* context = nullptr;
  std::map<std::string, Font> fonts;
};

Fonts& Fonts::App() {
  static Fonts& fonts = *new Fonts;
  return fonts;
}

Fonts::Fonts() : _data(std::make_unique<Data>()) {
  std::string folder = (Files::App() / "resources").string();
  FcConfig* config = configured(folder + "/fonts");
  PangoFontMap* map = pango_ft2_font_map_new();
  pango_ft2_font_map_set_resolution(PANGO_FT2_FONT_MAP(map), 72, 72);
  pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
  // Letters are drawn at any size, so their widths must not be rounded for one.
  auto unhinted = [](FcPattern* pattern, gpointer) {
    FcPatternDel(pattern, FC_HINTING);
    FcPatternAddBool(pattern, FC_HINTING, false);
  };
  pango_fc_font_map_set_default_substitute(PANGO_FC_FONT_MAP(map), unhinted, nullptr, nullptr);
  _data->context = pango_font_map_create_context(map);
  pango_context_set_round_glyph_positions(_data->context, false);

  for (auto& [name, font] : Theme::App().fonts) {
    std::string file = folder + "/" + font.file;
    Font& made = _data->fonts[name];
    made = {name, font.family, font.weight, 1, 0.3f, font.line, font.fallback, font.fallbackScale, nullptr};
    int count = 0;
    FcPattern* pattern = FcFreeTypeQuery(reinterpret_cast<const FcChar8*>(file.c_str()), 0, nullptr, &count);
    FcCharSet* letters = nullptr;
    if (!pattern || FcPatternGetCharSet(pattern, FC_CHARSET, 0, &letters) != FcResultMatch ||
        !FcConfigAppFontAddFile(config, reinterpret_cast<const FcChar8*>(file.c_str()))) {
      Log::Error("No font: " + file);
      continue;
    }
    made.letters = {FcCharSetCopy(letters), [](void* set) { FcCharSetDestroy(static_cast<FcCharSet*>(set)); }};
    FcPatternDestroy(pattern);
  }
  pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(map));
  for (auto& [name, font] : _data->fonts) {
    PangoFontDescription* description = pango_font_description_new();
    pango_font_description_set_family(description, font.family.c_str());
    pango_font_description_set_weight(description, PangoWeight(font.weight));
    pango_font_description_set_absolute_size(description, 1000 * PANGO_SCALE);
    PangoFontMetrics* metrics =
        pango_context_get_metrics(_data->context, description, pango_language_from_string("en"));
    font.ascent = float(pango_font_metrics_get_ascent(metrics)) / 1000 / PANGO_SCALE;
    font.descent = float(pango_font_metrics_get_descent(metrics)) / 1000 / PANGO_SCALE;
    pango_font_metrics_unref(metrics);
    pango_font_description_free(description);
  }
}

bool Fonts::Font::has(char32_t letter) const {
  return !letters || FcCharSetHasChar(static_cast<FcCharSet*>(letters.get()), letter);
}

const Fonts::Font& Fonts::find(const std::string& name) const {
  static const Font None{"", "Noto Sans", 400, 1.07f, 0.29f, 1.25f, "", 1, nullptr};
  auto found = _data->fonts.find(name);
  if (found != _data->fonts.end()) return found->second;
  return _data->fonts.empty() ? None : _data->fonts.begin()->second;
}

const Fonts::Font& Fonts::forText(const std::string& name, std::string_view text, float& scale) const {
  const Font& font = find(name);
  scale = 1;
  if (font.fallback.empty()) return font;
  const char* end = text.data() + text.size();
  for (const char* p = text.data(); p < end; p = g_utf8_next_char(p)) {
    if (uint8_t(*p) < 0x80) continue;
    gunichar letter = g_utf8_get_char(p);
    if (!g_unichar_isalpha(letter) || font.has(letter)) continue;
    scale = font.fallbackScale;
    return find(font.fallback);
  }
  return font;
}

_PangoContext* Fonts::context() const { return _data->context; }
