/*
 * Types a text into a label by way of three states: idle, waiting and typing. play() empties the
 * label and enters the waiting state, whose timer enters the typing state and hands it the text
 * and the callback through with(). From there frame() turns the time passed into a number of
 * elements and redraws, until the text is complete and the machine goes idle.
 */
#include "presentation/counters/Teletype.h"

#include "base/Clock.h"
#include "base/Utf8.h"
#include "engine/names/Class.h"
#include "engine/scene/Pace.h"
#include "engine/ui/Text.h"

struct Teletype::StateIdle : MonoState {};
struct Teletype::StateWaiting : MonoState {};

struct Teletype::StateTyping : MonoState {
  void with(const std::string& text, std::function<void()> callback) {
    _text = text;
    _callback = std::move(callback);
    _stringInfo = Utf8::Elements(_text);
    bool afterAscii = true;
    for (char c : _text) {
      const bool ascii = !(c & 0x80);
      // Only the first byte of a run that is not ASCII adds a blank: "a", "é", "b" give "a b",
      // though the "é" takes two bytes.
      if (ascii || afterAscii) _noMBText += ascii ? c : ' ';
      afterAscii = ascii;
    }
    // Nothing is revealed yet, but the invisible rest claims its room from the start.
    draw();
  }

  void frame() override {
    constexpr double roundingError = 1e-4;
    Pace::Stir();
    _delta += Clock::App().frame;
    // Counting from the total time keeps the speed independent of the frame rate: 0.1 seconds at
    // 50 per second show 5 elements. The small addition keeps a product such as 4.99999 from being
    // cut to 4.
    _index = size_t(_delta * machine<Teletype>()->charactersPerSecond + roundingError);
    draw();
    if (_index < _stringInfo.size()) return;
    if (auto callback = std::exchange(_callback, {})) callback();  // once, even when it fails
    // The callback may have played another text; going idle then would cancel it.
    if (!exited()) toState<StateIdle>();
  }

  void draw() {
    if (!label()) return;
    std::string shown;
    // With "abcd" and an index of 2, "ab" is visible and "cd" transparent. Both limits are needed:
    // the index can run past the end in a long frame, and substr throws if it starts beyond its
    // string.
    for (size_t i = 0; i < std::min(_index, _stringInfo.size()); ++i) shown += _stringInfo[i];
    // What is still to come takes up its room already.
    shown +=
        "<color=#00000000>" + _noMBText.substr(std::min(_index, _noMBText.size())) + "</color>";
    // Without rich text the colour tag would be seen as letters.
    label()->setRich(true);
    label()->setText(std::move(shown));
  }

  void showAll() {
    if (label()) label()->setText(_text);
  }

  Text* label() const { return machine<Teletype>()->_text.get(); }

  std::string _text;
  // Holds the place of what is still to come: one blank for each run that is not ASCII.
  std::string _noMBText;
  // Its elements: what looks like one letter may be several characters.
  std::vector<std::string> _stringInfo;
  size_t _index = 0;  // elements shown
  double _delta = 0;  // seconds typed
  std::function<void()> _callback;
};

void Teletype::describe(Class<Teletype>& c) {
  c.field("charactersPerSecond", &Teletype::charactersPerSecond)
      .field("autoPlay", &Teletype::autoPlay);
  c.field("autoPlayDelay", &Teletype::autoPlayDelay)
      .field("regularPlayDelay", &Teletype::regularPlayDelay);
  c.operation("play", &Teletype::play).operation("endNow", &Teletype::endNow);
  c.states<StateIdle, StateWaiting, StateTyping>();
}

void Teletype::create() {
  MonoStateMachine::create();
  _text = node().get<Text>();
  // A state entered before is kept, so that a text already waiting is not cut off.
  if (!state()) toState<StateIdle>();
  if (!autoPlay || !_text) return;
  // Copied before the label is emptied, which would lose it.
  std::string text = _text->text();
  _text->setText("");
  // play() adds its own delay: 1 second here and 0.5 there start the typing after 1.5.
  after(autoPlayDelay, [this, text] { play(text); });
}

void Teletype::play(std::string text, std::function<void()> callback) {
  if (!_text) _text = node().get<Text>();
  if (_text) _text->setText("");
  auto type = [this, text = std::move(text), callback = std::move(callback)] {
    toState<StateTyping>()->with(text, callback);
  };
  // Not if another text is played by then.
  toState<StateWaiting>()->after(regularPlayDelay, std::move(type));
}

void Teletype::endNow() {
  auto* typing = state<StateTyping>();
  // A text that still waits for its delay is left to wait.
  if (!typing) return;
  typing->showAll();
  toState<StateIdle>();
}

void Teletype::stop() { toState<StateIdle>(); }

bool Teletype::isTyping() const { return state<StateTyping>(); }
