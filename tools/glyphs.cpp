// Builds the pages of common letters: build/release/glyphs [folder of fonts], from the top of the
// repository. Run it when a font has changed.
#include <string>

#include "engine/text/GlyphAtlas.h"

int main(int count, char** arguments) {
  std::string folder = count > 1 ? arguments[1] : "resources/fonts";
  // What the game's own texts are written in, so that a phone can begin with the first pages; then
  // Latin with all its European letters, and the signs that texts and prices use.
  std::u32string own = U"’…àâçèéêëîïôœùûÀÇÉÊ«»·×", letters;
  for (char32_t letter = 0x20; letter < 0x17F; letter++)
    if (letter < 0x7F || letter > 0xA0) letters += letter;
  letters += U"ŠšŽžȘșȚț–—‘’‚“”„†•…‰‹›€™−×÷";
  for (char32_t letter = 0x20; letter < 0x7F; letter++) own += letter;
  GlyphAtlas& atlas = GlyphAtlas::App();
  for (const std::u32string& some : {own, letters})
    for (const char* font :
         {"pellorin_display.ttf", "noto_sans_semibold.ttf", "noto_sans_extrabold.ttf"})
      atlas.add(folder + "/" + font, some);
  atlas.write(folder);
}
