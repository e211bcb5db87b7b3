#pragma once
#include <memory>

#include "engine/ui/Control.h"

struct Sprite;

class Toggle : public Control {
  DESCRIBED(Toggle, Control)
 public:
  Event<bool> changed;  // only when the value changes

  bool on() const { return _on; }
  void setOn(bool on);

  bool touch(const TouchEvent& event) override;
  void create() override { showState(); }

 private:
  void showState() override;

  bool _on = false;
  std::shared_ptr<Sprite> _spriteOn, _spriteOff;  // for the image beside it
  Ref<Node> _mark;                                // shown while on
};
