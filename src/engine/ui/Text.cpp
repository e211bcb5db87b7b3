/*
 * Lays out a text when somebody first needs it and hands the geometry to the painter. change()
 * drops the layout and the known preferred sizes and reports the node to Layout; the next call of
 * layout() builds it again from shownText() and form(). The colour is part of the layout, but its
 * alpha is applied as a tint while drawing. On a plain node the layout is in reference units, and
 * worldScale leads from there into the world and back.
 */
#include "engine/ui/Text.h"

#include <algorithm>

#include "base/Utf8.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Painter.h"

static Enumeration<Alignment> alignments{
    {"UpperLeft", Alignment::UpperLeft},   {"Upper", Alignment::Upper},
    {"UpperRight", Alignment::UpperRight}, {"Left", Alignment::Left},
    {"Centre", Alignment::Centre},         {"Right", Alignment::Right},
    {"LowerLeft", Alignment::LowerLeft},   {"Lower", Alignment::Lower},
    {"LowerRight", Alignment::LowerRight}};

template <>
struct Convert<const TextStyle*> {
  static std::string name() { return "TextStyle"; }
  static std::optional<const TextStyle*> from(const Value& value) {
    const TextStyle& style = Theme::App().text(value.text());  // an unknown one is logged there
    // text() returns a reference for an unknown name too, so only this look-up tells whether the
    // name exists.
    const bool known = Theme::App().texts.contains(value.text());
    return known ? std::optional(&style) : std::nullopt;
  }
  static Value to(const TextStyle* style) {
    // Compared by address: a copy of a style has no name here and gives an empty value.
    for (const auto& [name, one] : Theme::App().texts)
      if (&one == style) return name;
    return {};
  }
};

static constexpr float worldScale = 0.1f;  // units of the world for one of the text

void Text::describe(Class<Text>& c) {
  c.property("text", &Text::_text, &Text::setText).property("rich", &Text::_rich, &Text::setRich);
  c.property("style", &Text::_style, &Text::setLook)
      .property("fontSize", &Text::_fontSize, &Text::setFontSize);
  c.property("alignment", &Text::_alignment, &Text::setAlignment)
      .property("wrap", &Text::_wrap, &Text::setWrap);
  c.property("cut", &Text::_cut, &Text::setCut)
      .property("autoSize", &Text::_autoSize, &Text::setAutoSize);
  c.property("area", &Text::_area, &Text::setArea).field("oneLine", &Text::_oneLine);
}

Text::Text() : _style(&Theme::App().text("body")) {}

template <class T>
void Text::change(T& field, T value) {
  // Setting the same value again, even in every frame, costs no new layout.
  if (field == value) return;
  field = std::move(value);
  _layout.reset();
  for (auto& known : _preferred) known.reset();
  Layout::Changed(node());
}

// Only "\n" breaks a line, so that nothing else needs watching in what players write. The others
// become blanks of as many bytes, since a caret counts those.
std::string Text::shownText() const {
  // In UTF-8 U+2028, U+2029 and U+2002 take three bytes each, "\r" and the space one.
  constexpr std::pair<std::string_view, std::string_view> otherBreaks[] = {
      {"\r", " "}, {"\u2028", "\u2002"}, {"\u2029", "\u2002"}};
  std::string shown = _text;
  for (auto [other, blank] : otherBreaks) shown = Utf8::Replace(std::move(shown), other, blank);
  if (_oneLine) std::replace(shown.begin(), shown.end(), '\n', ' ');
  return shown;
}

void Text::setText(std::string text) { change(_text, std::move(text)); }
void Text::setRich(bool rich) { change(_rich, rich); }
void Text::setFontSize(float size) { change(_fontSize, size); }
void Text::setAlignment(Alignment alignment) { change(_alignment, alignment); }
void Text::setWrap(bool wrap) { change(_wrap, wrap); }
void Text::setCut(bool cut) { change(_cut, cut); }
void Text::setAutoSize(Vector smallestLargest) { change(_autoSize, smallestLargest); }
void Text::setArea(Vector size) { change(_area, size); }

void Text::setColour(Colour colour) {
  // The preferred sizes stay, since a colour does not change them.
  if (this->colour().withAlpha(1) != colour.withAlpha(1)) _layout.reset();
  Graphic::setColour(colour);
}

void Text::setStateColour(std::optional<Colour> colour) {
  // What is shown is known only once the base class has taken the new colour, hence the look
  // before and after. Here a change of alpha alone drops the layout too.
  Colour before = shownColour();
  Graphic::setStateColour(colour);
  if (shownColour() != before) _layout.reset();
}

TextForm Text::form() const {
  TextForm form;
  form.style = *_style;
  form.style.colour = shownColour().withAlpha(1);
  if (_fontSize > 0) form.style.size = _fontSize;
  form.alignment = _alignment;
  form.rich = _rich;
  form.wrap = _wrap;
  form.cut = _cut;
  // With a style of size 40, (0.5, 1) means from 20 to 40, while (12, 30) is taken as it stands. A
  // font size of its own replaces the style's before that.
  const bool areShares = _autoSize.y > 0 && _autoSize.y <= 1;
  const float unit = areShares ? form.style.size : 1;
  form.smallest = _autoSize.x * unit;
  form.largest = _autoSize.y * unit;
  return form;
}

TextLayout& Text::layout() const {
  if (!_layout) {
    // An area of 3 by 1 units becomes 30 by 10 in the layout, reaching from -15 to 15 across, with
    // the node in its middle.
    Vector room = _area / worldScale;
    Rect place =
        node().isElement() ? node().rect() : Rect{-room.x / 2, -room.y / 2, room.x, room.y};
    _layout.emplace(shownText(), form(), place);
  }
  return *_layout;
}

Vector Text::preferredSize(float width) const {
  // Slot 0 is for no limit, slot 1 for the last width asked for.
  auto& known = _preferred[width > 0];
  if (!known || known->first != width) {
    TextForm form = this->form();
    // Measured at the largest size, without shrinking or cutting: the answer is the room that the
    // text would like, not what it can make do with.
    if (form.largest > 0) form.style.size = form.largest;
    form.smallest = form.largest = 0;
    form.cut = false;
    known.emplace(width, TextLayout(shownText(), form, {0, 0, width, 0}).size());
  }
  return known->second;
}

const std::vector<TextLayout::Character>& Text::characters() const {
  static const std::vector<TextLayout::Character> none;
  // This does not lay out anything. The reference points into the layout and must not be kept
  // beyond a change that drops it.
  return _layout ? _layout->characters() : none;
}

void Text::setCharacterColour(size_t index, Colour colour) { layout().setColour(index, colour); }

std::string Text::linkAt(Vector screenPoint) const {
  auto point = node().localAt(screenPoint);
  return point && _rich ? layout().linkAt(node().isElement() ? *point : *point / worldScale) : "";
}

void Text::start() { layout(); }

Box Text::worldBox() const {
  if (node().isElement()) return Graphic::worldBox();
  const auto& lines = layout().lines();
  if (lines.empty()) return {node().worldPosition(), {}};
  // Lines run downwards, so the first and the last give the height; each may be the widest, so the
  // width needs them all.
  const float low = lines.back().place.y, high = lines[0].place.top();
  float left = lines[0].place.x, right = left;
  for (const auto& line : lines) {
    left = std::min(left, line.place.x);
    right = std::max(right, line.place.right());
  }
  return Box::Around(node().matrix(), Vector{left, low} * worldScale,
                     Vector{right, high} * worldScale);
}

void Text::draw(Painter& painter) {
  bool element = node().isElement();
  float alpha = shownColour().a;
  // An element shows only below a canvas; a text on a plain node does not ask for one.
  if (_text.empty() || alpha <= 0 || (element && painter.inWorld())) return;
  const Geometry& geometry = layout().geometry();
  Colour tint{1, 1, 1, alpha};
  if (element)
    painter.draw(geometry, node().matrix(), tint);
  else
    painter.draw(geometry, node().matrix() * Matrix::Scale({worldScale, worldScale, worldScale}),
                 tint);
}
