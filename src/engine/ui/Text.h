#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/text/TextLayout.h"
#include "engine/ui/Graphic.h"

// A text in the rectangle of an element, or in the world on a plain node, where 10 reference units
// make one unit.
class Text : public Graphic {
  DESCRIBED(Text, Graphic)
 public:
  Text();

  const std::string& text() const { return _text; }
  void setText(std::string text);
  bool rich() const { return _rich; }
  void setRich(bool rich);  // reads tags; off unless set
  const TextStyle& style() const { return *_style; }
  float fontSize() const { return _fontSize > 0 ? _fontSize : _style->size; }
  void setFontSize(float size);  // in place of the style's; 0: that one again
  // In place of the style's. Changing the alpha alone costs nothing.
  void setColour(Colour colour) override;
  void setStateColour(std::optional<Colour> colour) override;
  Alignment alignment() const { return _alignment; }
  void setAlignment(Alignment alignment);
  bool wrap() const { return _wrap; }
  void setWrap(bool wrap);
  bool cut() const { return _cut; }
  void setCut(bool cut);  // what does not fit ends with "…"
  Vector autoSize() const { return _autoSize; }
  // Takes the largest size between both that fits; up to 1 they are shares of the style's size. (0,
  // 0): always that.
  void setAutoSize(Vector smallestLargest);
  Vector area() const { return _area; }
  // Of a text in the world: its room around the node, in units; 0: no limit.
  void setArea(Vector size);

  std::string linkAt(Vector screenPoint) const;  // "" when there is none
  Vector preferredSize(float width = 0) const override;
  // Each with its place, visibility and colour; empty until the text is laid out, which has
  // happened before start().
  const std::vector<TextLayout::Character>& characters() const;
  void setCharacterColour(size_t index, Colour colour);
  // Laid out now if needed, in the node's space; of a world text in reference units.
  TextLayout& layout() const;

  // Makes what other players wrote harmless inside rich text: for every
  // name, message and club text.
  static std::string Escape(std::string_view text) { return RichText::Escape(text); }

  Box worldBox() const override;
  void resized() override { _layout.reset(); }
  void start() override;
  void draw(Painter& painter) override;

 private:
  template <class T>
  void change(T& field, T value);
  TextForm form() const;
  std::string shownText() const;
  Colour ownColour() const override { return _style->colour; }
  void setLook(const TextStyle* style) { change(_style, style); }

  std::string _text;
  const TextStyle* _style;
  float _fontSize = 0;
  Alignment _alignment = Alignment::Centre;
  bool _rich = false, _wrap = true, _cut = false;
  bool _oneLine = false;  // line breaks show as blanks
  Vector _autoSize, _area;
  mutable std::optional<TextLayout> _layout;
  // For that width. A group asks for both by turns: without a limit, and for the width it gives.
  mutable std::array<std::optional<std::pair<float, Vector>>, 2> _preferred;
};
