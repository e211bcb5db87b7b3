// Builds the pages of common letters: build/release/glyphs [folder of fonts], from the top of the
// repository. Run it when a font has changed.
#include <string>

#include "engine/text/GlyphAtlas.h"

int main(int count, char** arguments) {
  std::string folder = count > 1 ? arguments[1] : "resources/fonts";
  // Latin with all its European letters, then the signs that texts and prices use.
  std::u32string letters;
  for (char32_t letter = 0x20; letter < 0x17F; letter++)
    if (letter < 0x7F || letter > 0xA0) letters += letter;
  letters += U"ŠšŽžȘșȚț–—‘’‚“”„†•…‰‹›€™−×÷";
  GlyphAtlas& atlas = GlyphAtlas::App();
  for (const char* font :
       {"pellorin_display.ttf", "noto_sans_semibold.ttf", "noto_sans_extrabold.ttf"})
    atlas.add(folder + "/" + font, letters);
  atlas.write(folder);
}
