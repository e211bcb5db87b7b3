#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Vector.h"

struct hb_font_t;

// Where letters come from. All measures are for a size of 1.
class Face {
 public:
  struct Glyph {
    int font;  // of the GlyphAtlas
    unsigned index;
    size_t from;  // the byte of the text that it begins with
    float width;
    Vector offset;
  };

  virtual ~Face() = default;
  // This part of a text, which runs in one direction, from left to right.
  virtual std::vector<Glyph> shape(std::string_view text, size_t from, size_t to,
                                   bool leftward) const = 0;

  float line = 0;  // the least that it needs from line to line; 0: as the theme says
};

class FontFile : public Face {
 public:
  explicit FontFile(const std::string& file, int face = 0);
  bool has(char32_t letter) const;  // or need not show it, as blanks
  float ascent() const { return _ascent; }
  float descent() const { return _descent; }
  std::vector<Glyph> shape(std::string_view text, size_t from, size_t to,
                           bool leftward) const override;

 private:
  hb_font_t* _shapes;
  int _atlas;
  float _ascent = 1, _descent = 0.3f;
};
