#pragma once
#include <memory>
#include <string>
#include <string_view>

struct _PangoContext;
struct _PangoFont;

// The fonts of the theme, and those of the system for the letters that they lack. For the sources of text layout.
class Fonts {
 public:
  struct Font {
    std::string name, family;
    int weight;
    float ascent = 1, descent = 0.3f, line = 1.25f;  // for a size of 1
    std::string fallback;
    float fallbackScale = 1;
    std::shared_ptr<void> letters;  // those it has

    bool has(char32_t letter) const;
  };

  static Fonts& App();
  // Of the theme's name; an unknown one has been logged there and gives the first font.
  const Font& find(const std::string& name) const;
  // The font that shows the whole text: where one letter is missing all of them change, so that no word has two faces.
  const Font& forText(const std::string& name, std::string_view text, float& scale) const;
  _PangoContext* context() const;

 private:
  Fonts();
  struct Data;
  std::unique_ptr<Data> _data;
};
