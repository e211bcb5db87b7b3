#pragma once
#include "core/machines/MonoStateMachine.h"

class Image;
class Text;

// The submit button. It only looks as if it could not be pressed: the match decides what a tap
// does.
class PlayButton : public MonoStateMachine {
  DESCRIBED(PlayButton, MonoStateMachine)
 public:
  class ParentState;
  class StateNoTurn;
  class StateUncontrolledTurn;
  class StateControlledTurn;
  class StateControlledReady;

  void create() override;
  void start() override;
  void frame() override;
  bool touch(const TouchEvent& event) override;

 private:
  struct Look {
    bool usable = false, ready = false;
  };
  void show(Look look);
  void paint(float glowSeconds);

  Ref<Image> _glow, _downGlow, _up, _down, _disabled;
  Ref<Text> _text;
  Look _look;
  bool _pressed = false;
  bool _allowed = true;  // as SharedPlayerUI says
};
