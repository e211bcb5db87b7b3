#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Vector.h"

// A text whose tags have been read: <color=#RRGGBB>, <#RRGGBBAA>, <size=N>, <b>, <i>, <u>,
// <br>, <link=id>, <sprite=name>. Names in any letter case, values with or without quotes. A
// tag left open ends with the text, one that the text's end cuts off is not drawn, an
// unknown one stands as written.
struct RichText {
  // The same look from one place to the next; places are bytes of `text`.
  struct Span {
    size_t from = 0, to = 0;
    std::optional<Colour> colour;
    float size = 0;  // 0: that of the style
    bool bold = false, italic = false, underlined = false;
    std::string link;
    std::string sprite;  // the span is one placeholder, SpriteLetter
  };
  static constexpr std::string_view SpriteLetter = "\uFFFC";

  std::string text;         // without tags
  std::vector<Span> spans;  // without gaps

  static RichText Parse(std::string_view text);
  static RichText Plain(std::string_view text);
  // Makes what another player has written harmless inside a rich text: it shows exactly as written.
  static std::string Escape(std::string_view text);
  const Span& at(size_t place) const;
  // The names for <sprite=name>, in the order in which they are offered.
  static const std::vector<std::string>& SpriteNames();
};
