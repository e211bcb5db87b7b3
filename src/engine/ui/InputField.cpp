/*
 * Edits a line or a block of UTF-8 text, with caret, selection and undecided input from an input
 * method. Typing, pasting and deleting end in replace(), which alters the text, moves the caret
 * and then raises the event; code sets the text through setText(). Each of these calls show(),
 * which hands the text to the display and scrolls it, and draw() lays the marks over that same
 * layout. Caret and anchor are byte offsets and have to lie between whole characters. One field at
 * a time holds the focus.
 */
#include "engine/ui/InputField.h"

#include <algorithm>
#include <cmath>

#include "base/Clock.h"
#include "base/Utf8.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Pace.h"
#include "engine/system/Device.h"
#include "engine/text/Theme.h"
#include "engine/ui/Image.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"

static constexpr float caretWidth = 3, blinkSeconds = 1;

static Global<Ref<InputField>> inFocus;

void InputField::describe(Class<InputField>& c) {
  c.property("text", &InputField::_text, &InputField::setText)
      .property("limit", &InputField::_limit, &InputField::setLimit);
  c.property("placeholder", &InputField::placeholder, &InputField::setPlaceholder);
  c.field("editable", &InputField::editable).field("multiline", &InputField::multiline);
  c.field("keyboard", &InputField::keyboard);
  c.field("display", &InputField::_display).field("hint", &InputField::_hint);
  c.field("spriteFocused", &InputField::_spriteFocused);
  c.event("changed", &InputField::changed).event("submitted", &InputField::submitted);
  c.event("ended", &InputField::ended).operation("focus", &InputField::focus);
}

InputField* InputField::Focused() { return inFocus.get().get(); }
void InputField::create() { show(); }
void InputField::start() { showState(); }

// --- The text ---

static void keepOneLine(std::string& text) {
  // Erased, not replaced, so that a line end of "\r\n" becomes one space and not two.
  std::erase(text, '\r');
  std::ranges::replace(text, '\n', ' ');
  std::ranges::replace(text, '\t', ' ');
}

void InputField::setText(std::string text) {
  // Comes before the comparison: even the same text, set by code, no longer counts as the
  // player's.
  _written = false;
  text = Utf8::Clean(text);
  if (!multiline) keepOneLine(text);
  if (_limit > 0) text = Utf8::Cut(text, size_t(_limit));
  // Also ends the round when a listener of changed sets the same text again.
  if (text == _text) return;
  _text = std::move(text);
  _composing.clear();
  // The old offset may now fall inside a character, so it moves on past continuation bytes: offset
  // 1 in a two-byte "é" becomes 2.
  _caret = _anchor = std::min(_caret, _text.size());
  while (_caret < _text.size() && (_text[_caret] & 0xC0) == 0x80) _anchor = ++_caret;
  show();
  changed(_text);
}

std::string InputField::placeholder() const { return _hint ? _hint->text() : ""; }
// The hint's text is the only store, so without a hint nothing is kept.
void InputField::setPlaceholder(std::string text) {
  if (_hint) _hint->setText(std::move(text));
}

// Needs from <= to, both within the text; substr() throws beyond its end.
void InputField::replace(size_t from, size_t to, std::string_view with) {
  std::string typed = Utf8::Clean(with);
  if (!multiline) keepOneLine(typed);
  std::string rest = _text.substr(0, from) + _text.substr(to);
  // What is replaced makes room first: with a limit of 10 and 8 units left over, a paste of 5
  // keeps 2. The rest can exceed a limit that was lowered later; then nothing fits, but nothing is
  // cut either.
  if (_limit > 0) typed = Utf8::Cut(typed, size_t(std::max(0, _limit - int(Utf8::Length(rest)))));
  std::string before = std::exchange(_text, rest.insert(from, typed));
  // Before the event, so that listeners find caret and display up to date. The caret moves even if
  // the text comes out the same.
  moveCaret(from + typed.size(), false);
  if (_text == before) return;
  // A field that the player has emptied counts as unwritten again.
  _written = !_text.empty();
  changed(_text);
}

void InputField::insert(std::string_view typed) {
  // Cleared first, because replace() shows the text and would put the undecided part beside the
  // final one.
  _composing.clear();
  if (editable && usable()) replace(std::min(_caret, _anchor), std::max(_caret, _anchor), typed);
}

void InputField::compose(std::string text) {
  if (!editable || !usable()) return;
  // The first undecided letter takes the place of the selection. The text itself gets the letters
  // only with insert(), and the limit applies there.
  if (!text.empty() && _caret != _anchor)
    replace(std::min(_caret, _anchor), std::max(_caret, _anchor), "");
  _composing = Utf8::Clean(text);
  show();
}

// --- Caret and selection ---

void InputField::select(size_t from, size_t to) {
  // The ends may come in either order: select(5, 2) marks the same bytes as select(2, 5), with the
  // caret at 2.
  _anchor = std::min(from, _text.size());
  moveCaret(std::min(to, _text.size()), true);
}

std::string InputField::selected() const {
  size_t from = std::min(_caret, _anchor);
  return _text.substr(from, std::max(_caret, _anchor) - from);
}

void InputField::moveCaret(size_t place, bool selecting) {
  _caret = place;
  if (!selecting) _anchor = place;
  // Restarts the blinking, so the caret is visible right after each move.
  _blinksFrom = Clock::App().now;
  show();
}

// The next place in that direction, past whole text elements.
size_t InputField::step(size_t from, int direction, bool byWord) const {
  // Offsets between elements: "aé" gives 0, 1 and 3.
  std::vector<size_t> places{0};
  for (const std::string& element : Utf8::Elements(_text))
    places.push_back(places.back() + element.size());
  auto at = std::lower_bound(places.begin(), places.end(), from) - places.begin();
  auto last = std::ssize(places) - 1;
  auto blank = [&](auto i) { return i < last && _text[places[size_t(i)]] == ' '; };
  // Goes one element at least. By word it stops where a space lies before and none after, or at an
  // end: in "one two" from 0 to 4, and from 7 back to 4. Only the space parts words, not a line
  // break.
  do at = std::clamp<long>(at + direction, 0, last);
  while (byWord && at > 0 && at < last && !(blank(at - 1) && !blank(at)));
  return places[size_t(at)];
}

size_t InputField::placeAt(Vector screenPoint) const {
  auto point = _display ? _display->node().localAt(screenPoint) : std::nullopt;
  if (!point) return _caret;
  // The display holds the composed bytes at the caret. With the caret at 4 and 3 bytes composed, 9
  // becomes 6, while 5 lies inside them and becomes 4. The inner minimum keeps the unsigned
  // subtraction from wrapping.
  size_t place = _display->layout().placeAt(*point);
  // What is being composed is seen, but not part of the text yet.
  return place <= _caret ? place : std::max(_caret, place - std::min(place, _composing.size()));
}

void InputField::press(Key key, bool selecting, bool byWord) {
  if (!_composing.empty()) return;  // they belong to what is being composed
  const size_t from = std::min(_caret, _anchor), to = std::max(_caret, _anchor);
  // A field that cannot be written still lets the caret move and text be copied.
  const bool writes = editable && usable();
  // Aims one caret height above or below the middle of the caret; y grows upwards, hence the
  // minus. Callers check _display first. Nothing is being composed here, so offsets in text and
  // display agree.
  auto byLine = [&](float lines) {
    Rect caret = _display->layout().caret(_caret);
    moveCaret(_display->layout().placeAt(caret.centre() + Vector{0, -lines * caret.height}),
              selecting);
  };
  switch (key) {
    case Key::Left:
      // Without shift a selection collapses to its near end, and the caret takes no further step.
      return moveCaret(from == to || selecting ? step(_caret, -1, byWord) : from, selecting);
    case Key::Right:
      return moveCaret(from == to || selecting ? step(_caret, 1, byWord) : to, selecting);
    case Key::Up:
      return multiline && _display ? byLine(-1) : moveCaret(0, selecting);
    case Key::Down:
      return multiline && _display ? byLine(1) : moveCaret(_text.size(), selecting);
    case Key::Home:
      return moveCaret(0, selecting);
    case Key::End:
      return moveCaret(_text.size(), selecting);
    case Key::Backspace:
      // At the start step() stays at 0, so nothing is replaced and no event is raised.
      if (writes) replace(from == to ? step(from, -1, byWord) : from, to, "");
      return;
    case Key::Delete:
      if (writes) replace(from, from == to ? step(to, 1, byWord) : to, "");
      return;
    case Key::Enter:
      return multiline ? insert("\n") : submitted(_text);
    case Key::Escape:
      return blur();
    case Key::All:
      return select(0, _text.size());
    case Key::Copy:
    case Key::Cut:
      if (from == to) return;
      Device::SetClipboard(selected());
      if (key == Key::Cut && writes) replace(from, to, "");
      return;
    case Key::Paste:
      return insert(Device::Clipboard());
  }
}

// --- Focus ---

void InputField::focus() {
  if (!editable || !usable() || !node().shown()) return;
  // The other has to go while it still holds the focus, as blur() does nothing for a field without
  // it.
  if (InputField* other = Focused(); other && other != this) other->blur();
  *inFocus = this;
  moveCaret(_text.size(), false);
  showState();
}

void InputField::blur() {
  if (!focused()) return;
  // The exchange hands over a string of its own; insert() clears _composing, and a view of that
  // would lose its letters.
  if (!_composing.empty()) insert(std::exchange(_composing, {}));  // who wrote it saw it as written
  *inFocus = nullptr;
  _anchor = _caret;
  show();
  showState();
  // Last, so that a listener finds the field already without focus and may focus another.
  ended(_text);
}

bool InputField::touch(const TouchEvent& event) {
  switch (event.kind) {
    case TouchEvent::Down: {
      // A phone's keyboard comes only with a touch. Its first letter replaces what is suggested.
      const bool isSuggested = Device::IsHandheld() && !_written && selected() == _text;
      if (focused() && !isSuggested) moveCaret(placeAt(event.at), false);
      return true;
    }
    case TouchEvent::Click:
      if (!focused()) focus();
      return true;
    case TouchEvent::DragBegin:
      // Unfocused, the drag goes on to the parents. If a list takes it, this field gets Up and no
      // click, so scrolling does not open it.
      return focused();
    case TouchEvent::Drag:
      // The anchor stays where Down has put it, and the selection grows from there.
      moveCaret(placeAt(event.at), true);
      return true;
    default:
      // A wheel is not taken and travels on to the parents.
      return event.kind == TouchEvent::Up || event.kind == TouchEvent::DragEnd;
  }
}

// --- What is seen ---

void InputField::showState() {
  if (auto* image = node().get<Image>())
    image->setStateSprite(focused() ? _spriteFocused : nullptr);
}

void InputField::show() {
  if (focused()) Pace::Stir(Pace::AfterTouch);
  if (!_display) return;
  _display->setText(_text.substr(0, _caret) + _composing + _text.substr(_caret));
  if (_hint) _hint->node().show(_text.empty() && _composing.empty());

  // The line moves so that the caret stays inside.
  Node& line = _display->node();
  Rect area = line.parent()->rect(), caret = _display->layout().caret(_caret + _composing.size());
  Vector at = line.position();
  float x = at.x + caret.x, y = at.y + caret.y;
  auto missing = [](float below, float above) {
    return std::max(0.0f, below) - std::max(0.0f, above);
  };
  // In an area from 0 to 100, a caret at 120 moves the line by -23, its own width included; one at
  // -10 moves it by 10.
  Vector by{missing(area.x - x, x + caretWidth - area.right()),
            missing(area.y - y, y + caret.height - area.top())};
  // A line that fits goes back to its resting place, or it would stay scrolled after its end is
  // deleted.
  if (_display->layout().size().x <= area.width) by.x = -line.anchored().x;
  if (_display->layout().size().y <= area.height) by.y = -line.anchored().y;
  if (by != Vector()) line.setAnchored(line.anchored() + by);
}

Rect InputField::caretOnScreen() const {
  if (!_display) return {};
  // Where the composed part begins, not where it ends.
  Rect caret = _display->layout().caret(_caret);
  const Node& line = _display->node();
  const Vector low = line.toScreen(line.toWorld({caret.x, caret.y}));
  const Vector high = line.toScreen(line.toWorld({caret.x, caret.top()}));
  return {low.x, low.y, 1, high.y - low.y};
}

void InputField::draw(Painter& painter) {
  if (!focused() || !_display) return;
  TextLayout& layout = _display->layout();
  const Node& line = _display->node();
  Rect area = line.parent()->rect();
  // Marks are drawn in the line's space, so the area moves there too: with the line at -23, the
  // visible part begins at 23.
  area.x -= line.position().x;
  area.y -= line.position().y;
  auto mark = [&](const Rect& place, const char* colour, float alpha = 1) {
    // Cuts off what has scrolled out of the area.
    Rect seen = place.intersection(area);
    if (seen.width > 0) _marks.rectangle(seen, Theme::App().colour(colour).withAlpha(alpha));
  };

  _marks.clear();
  for (const Rect& box : layout.marked(std::min(_caret, _anchor), std::max(_caret, _anchor)))
    mark(box, "lagoon", 0.3f);
  for (const Rect& box : layout.marked(_caret, _caret + _composing.size()))
    mark({box.x, box.y, box.width, 3}, "lagoon");
  // Visible for the first half of each second since the last move.
  if (std::fmod(Clock::App().now - _blinksFrom, blinkSeconds) < blinkSeconds / 2) {
    Rect caret = layout.caret(_caret + _composing.size());
    const float high = _display->fontSize() * 1.2f;  // where no letter gives it one
    // An empty layout gives no height: at a font size of 30 the caret is 36 high, 18 to each side
    // of the line's middle.
    if (caret.height == 0) caret = {line.rect().x, line.rect().centre().y - high / 2, 0, high};
    mark({caret.x, caret.y, caretWidth, caret.height}, "lagoon");
  }
  painter.draw(_marks, line.matrix());
}
