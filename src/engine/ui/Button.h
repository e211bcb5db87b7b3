#pragma once
#include "engine/ui/Control.h"

// The sprite of the image beside it names the art for pressed and disabled, and how far sinks what
// lies on it.
class Button : public Control {
  DESCRIBED(Button, Control)
 public:
  Event<> clicked;

  void click();  // as by a finger: nothing while it is not usable
  bool pressed() const { return _pressed; }

  bool touch(const TouchEvent& event) override;
  void start() override { showState(); }
  void frame() override;
  void hidden() override;
  void draw(Painter& painter) override;

 private:
  void press(bool pressed);
  void showState() override;

  bool _pressed = false;
  float _sunk = 0, _depth = 0;  // 0 to 1 of that depth
};
