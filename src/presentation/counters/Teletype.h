#pragma once
#include <functional>
#include <string>

#include "core/machines/MonoStateMachine.h"

class Text;

// Reveals a text one character at a time. The rest is already laid out, so that no line moves.
class Teletype : public MonoStateMachine {
  DESCRIBED(Teletype, MonoStateMachine)
 public:
  struct StateIdle;
  struct StateWaiting;
  struct StateTyping;

  float charactersPerSecond = 50;
  bool autoPlay = false;  // types the text that the label holds at first
  float autoPlayDelay = 0;
  float regularPlayDelay = 0;

  // The callback runs when all is shown.
  void play(std::string text, std::function<void()> callback = {});
  void endNow();  // while typing: shows the whole text; the callback does not run
  void stop();    // also before the first character; the label stays as it is
  bool isTyping() const;

  void create() override;

 private:
  Ref<Text> _text;
};
