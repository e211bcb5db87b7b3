#include "engine/text/Face.h"

#include <hb.h>

#include "base/Files.h"
#include "base/Log.h"
#include "engine/text/GlyphAtlas.h"

constexpr int Unit = 1 << 14;  // HarfBuzz counts in whole numbers

// Fonts are never dropped, since texts may outlast everything. Those with all letters of Chinese
// have 20 MB, of which a name needs a few pages.
FontFile::FontFile(const std::string& file, int face) : _atlas(GlyphAtlas::App().font(file, face)) {
  const std::string_view bytes = Files::Mapped(file);
  if (bytes.empty()) Log::Error("No font: " + file);
  hb_blob_t* blob = hb_blob_create(bytes.data(), unsigned(bytes.size()), HB_MEMORY_MODE_READONLY,
                                   nullptr, nullptr);
  _shapes = hb_font_create(hb_face_create(blob, unsigned(face)));
  hb_font_set_scale(_shapes, Unit, Unit);
  hb_font_extents_t extents;
  if (!hb_font_get_h_extents(_shapes, &extents)) return;
  _ascent = float(extents.ascender) / Unit;
  _descent = -float(extents.descender) / Unit;
}

// Joiners, marks of direction, choices of form, and the blanks of all widths, for which HarfBuzz
// takes the common one.
static bool isUnseen(char32_t letter) {
  return (letter >= 0x200B && letter <= 0x200F) || (letter >= 0xFE00 && letter <= 0xFE0F) ||
         letter >= 0xE0000 ||
         hb_unicode_general_category(hb_unicode_funcs_get_default(), letter) ==
             HB_UNICODE_GENERAL_CATEGORY_SPACE_SEPARATOR;
}

bool FontFile::has(char32_t letter) const {
  hb_codepoint_t glyph;
  return isUnseen(letter) || hb_font_get_nominal_glyph(_shapes, letter, &glyph);
}

std::vector<Face::Glyph> FontFile::shape(std::string_view text, size_t from, size_t to,
                                         bool leftward) const {
  static hb_buffer_t* buffer = hb_buffer_create();
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf8(buffer, text.data(), int(text.size()), unsigned(from), int(to - from));
  hb_buffer_guess_segment_properties(buffer);
  hb_buffer_set_direction(buffer, leftward ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_shape(_shapes, buffer, nullptr, 0);
  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
  std::vector<Glyph> glyphs;
  for (unsigned i = 0; i < count; ++i) {
    glyphs.push_back({_atlas, infos[i].codepoint, infos[i].cluster,
                      float(places[i].x_advance) / Unit,
                      Vector{float(places[i].x_offset), float(places[i].y_offset)} / Unit});
  }
  return glyphs;
}
