#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/Vector.h"

struct TextStyle {
  std::string font = "text";  // a name in the theme
  float size = 36;
  Colour colour;
  float outline = 0;  // its width; 0: none
  Colour outlineColour;
  Vector shadow;  // how far it is moved; (0, 0): none
  Colour shadowColour;
  float spacing = 0;  // between letters

  bool operator==(const TextStyle&) const = default;
};

// The names that views use instead of numbers, as resources/theme.json gives them. Asking for an
// unknown one logs it with the nearest known name and answers a default.
class Theme {
 public:
  template <class T>
  using Names = std::map<std::string, T, std::less<>>;
  struct Font {
    std::string file, family;
    int weight = 400;
    float line = 1.25f;    // from line to line, for a size of 1
    std::string fallback;  // the font for whole texts with a letter that this one lacks
    float fallbackScale = 1;
  };

  static const Theme& App();
  explicit Theme(std::string_view json);

  Colour colour(std::string_view name) const;
  const TextStyle& text(std::string_view name) const;
  float space(std::string_view name) const;
  float time(std::string_view name) const;
  int sortingLayer(std::string_view name) const;  // its place in the drawing order

  Names<Colour> colours;
  Names<TextStyle> texts;
  Names<Font> fonts;
  Names<float> spaces, times;
  std::vector<std::string> sortingLayers;
};
