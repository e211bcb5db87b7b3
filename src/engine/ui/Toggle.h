#pragma once
#include <memory>

#include "engine/ui/Control.h"

class Toggle : public Control {
  DESCRIBED(Toggle, Control)
 public:
  Event<bool> changed;  // only when the value changes

  bool on() const { return _on; }
  void setOn(bool on);
  bool touch(const TouchEvent& event) override;
  void create() override;

 private:
  void showState();

  bool _on = false;
  std::shared_ptr<Sprite> _spriteOn, _spriteOff;  // for the image on the same node
  Ref<Node> _mark;                                // shown while on
};
