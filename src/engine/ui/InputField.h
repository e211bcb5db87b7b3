#pragma once
#include <string>

#include "engine/ui/Control.h"
#include "engine/ui/Text.h"

// A text that the player writes. The node holds two texts: what is written, and the hint that shows while it is empty.
class InputField : public Control {
  DESCRIBED(InputField, Control)
 public:
  Event<std::string> changed;    // by the player or by code
  Event<std::string> submitted;  // return on one line
  Event<std::string> ended;      // the focus went

  const std::string& text() const { return _text; }
  void setText(std::string text);  // cleaned and cut to the limit
  std::string placeholder() const;
  void setPlaceholder(std::string text);
  int limit() const { return _limit; }
  void setLimit(int units);  // of UTF-16; 0: none
  bool editable = true;
  bool multiline = false;

  void focus();  // the caret goes to the end, without a selection
  void blur();
  bool focused() const;
  static InputField* Focused();

  // Places are bytes of the text.
  size_t caret() const { return _caret; }
  void select(size_t from, size_t to);
  std::string selected() const;
  void insert(std::string_view typed);  // in place of the selection

  // From the keyboard.
  enum class Key { Left, Right, Up, Down, Home, End, Backspace, Delete, Enter, Escape, All, Copy, Cut, Paste };
  void press(Key key, bool selecting = false, bool byWord = false);
  void compose(std::string text);  // not yet decided upon; shown underlined at the caret

  bool touch(const TouchEvent& event) override;
  void create() override;
  void start() override;
  void frame() override;
  void hidden() override;
  void draw(Painter& painter) override;

 private:
  void show();
  void moveCaret(size_t place, bool selecting);
  size_t step(size_t from, int direction, bool byWord) const;
  size_t placeAt(Vector screenPoint) const;
  Rect inField(Rect ofLayout) const;
  void keepCaretInSight();

  std::string _text, _composing;
  int _limit = 0;
  size_t _caret = 0, _anchor = 0;  // the selection lies between them
  Ref<Text> _display, _hint;
  double _blinksFrom = 0;
};
