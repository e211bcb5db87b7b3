#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/Vector.h"

class Texture;

// The shapes of letters on pages of pixels that tell the distance to the outline, so that one
// serves every size, outline and shadow. Common ones come from pages built beforehand
// (tools/glyphs.cpp); others are made when first asked for, a few per frame. Emoji are pictures.
class GlyphAtlas {
 public:
  static constexpr int PageSize = 1024;
  static constexpr int Reach = 8;  // pixels around the outline whose distance is known

  struct Glyph {
    std::shared_ptr<Texture> page;  // none for a blank
    Rect pixels;                    // on the page, from its upper left corner
    Rect place;                     // around the start of the letter on its line, for a size of 1
    float density = 1;              // pixels of the page for a size of 1
    bool colours = false;
  };

  // Pixels from the upper left corner, and how far that lies left of and above
  // the start of the letter.
  struct Drawing {
    int width, height, left, top;
    std::vector<uint8_t> pixels;  // distances, or RGBA multiplied by alpha
  };

  static GlyphAtlas& App();

  // A font file and its face, known by a number from then on.
  int font(const std::string& file, int face);
  // None until it is ready; asking is enough to get it made.
  const Glyph* find(int font, unsigned index);
  // For letters that somebody else has drawn, with so many pixels for a size of 1.
  void keep(int font, unsigned index, const Drawing& drawing, bool colours, float density);
  void frame();         // makes what was asked for, for at most 2 ms but one glyph at least
  void finish();        // makes all of it, for pictures that must be complete
  int changes() const;  // another number whenever glyphs have become ready

  // For the tool: makes these letters of a font and writes all pages and glyphs.json to a folder.
  void add(const std::string& file, const std::u32string& letters);
  void write(const std::string& folder);

 private:
  GlyphAtlas();
  struct Data;
  std::unique_ptr<Data> _data;
};
