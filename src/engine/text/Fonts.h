#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "engine/text/Face.h"

// The fonts of the theme, and those of the system for the letters that they lack. For the sources
// of text layout.
class Fonts {
 public:
  struct Font {
    std::shared_ptr<const FontFile> face, bold;
    float ascent, descent, line;  // for a size of 1
    std::string fallback;
    float fallbackScale;
  };

  static Fonts& App();
  // Of the theme's name; an unknown one has been logged there and gives the first font.
  const Font& find(const std::string& name) const;
  // The font that shows the whole text: where one letter is missing all of them change, so that no
  // word has two faces.
  const Font& forText(const std::string& name, std::string_view text, float& scale) const;
  // What draws one element of a text: this face where it can.
  const Face& forElement(const FontFile& face, std::string_view element) const;

 private:
  Fonts();
  std::map<std::string, Font> _fonts;
};
