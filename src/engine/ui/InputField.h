#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "engine/draw/Geometry.h"
#include "engine/ui/Control.h"

class Text;
struct Sprite;

// A text that the player writes. Its node holds two texts: what is written, and the hint that shows
// while that is empty.
class InputField : public Control {
  DESCRIBED(InputField, Control)
 public:
  Event<std::string> changed;    // by the player or by code
  Event<std::string> submitted;  // return, on one line
  Event<std::string> ended;      // the focus has gone

  bool editable = true;
  bool multiline = false;
  // What a phone shows: letters, or the keys for a "Name", "Code", "Email" or "Number".
  std::string keyboard;

  const std::string& text() const { return _text; }
  void setText(std::string text);  // without half characters, cut to the limit
  // What is there is the player's own, not what code has set.
  bool written() const { return _written; }
  std::string placeholder() const;
  void setPlaceholder(std::string text);
  int limit() const { return _limit; }
  void setLimit(int units) { _limit = units; }  // of UTF-16; 0: none

  void focus();  // the caret goes to the end, without a selection
  void blur();
  bool focused() const { return Focused() == this; }
  static InputField* Focused();  // the one that gets what is typed

  // Places are bytes of the text. The selection lies between the caret and
  // the anchor, where it began.
  size_t caret() const { return _caret; }
  size_t anchor() const { return _anchor; }
  std::string selected() const;
  void select(size_t from, size_t to);
  void insert(std::string_view typed);  // in place of the selection

  enum class Key {
    Left,
    Right,
    Up,
    Down,
    Home,
    End,
    Backspace,
    Delete,
    Enter,
    Escape,
    All,
    Copy,
    Cut,
    Paste
  };
  void press(Key key, bool selecting = false, bool byWord = false);
  void compose(std::string text);  // not decided upon yet: shown at the caret, underlined
  Rect caretOnScreen() const;      // in pixels, for the system's list of suggestions

  bool touch(const TouchEvent& event) override;
  void create() override;
  void start() override;
  void hidden() override { blur(); }
  void draw(Painter& painter) override;

 private:
  void replace(size_t from, size_t to, std::string_view with);
  void moveCaret(size_t place, bool selecting);
  size_t step(size_t from, int direction, bool byWord) const;
  size_t placeAt(Vector screenPoint) const;
  void show();  // text, hint and the part that is in sight
  void showState() override;

  std::string _text, _composing;
  bool _written = false;
  int _limit = 0;
  size_t _caret = 0, _anchor = 0;
  Ref<Text> _display, _hint;
  std::shared_ptr<Sprite> _spriteFocused;  // for the image beside it
  double _blinksFrom = 0;
  Geometry _marks;
};
