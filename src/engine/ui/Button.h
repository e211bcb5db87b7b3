#pragma once
#include "engine/ui/Control.h"

// Its sprite names the art for pressed and disabled, and how far what lies on it sinks.
class Button : public Control {
  DESCRIBED(Button, Control)
 public:
  Event<> clicked;

  void click();  // as by a finger: nothing while it is not usable

  bool touch(const TouchEvent& event) override;
  void hidden() override;
  void draw(Painter& painter) override;

 private:
  bool _pressed = false;
  float _sunk = 0;  // 0 to 1
};
