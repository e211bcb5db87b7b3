/*
 * A click turns the value over through setOn(), which shows the new state before it calls the
 * listeners, so they find the toggle up to date.
 */
#include "engine/ui/Toggle.h"

#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Image.h"
#include "engine/ui/TouchEvent.h"

void Toggle::describe(Class<Toggle>& c) {
  c.property("on", &Toggle::_on, &Toggle::setOn).event("changed", &Toggle::changed);
  c.field("spriteOn", &Toggle::_spriteOn)
      .field("spriteOff", &Toggle::_spriteOff)
      .field("mark", &Toggle::_mark);
}

void Toggle::setOn(bool on) {
  if (_on == on) return;
  _on = on;
  showState();
  changed(on);
}

bool Toggle::touch(const TouchEvent& event) {
  if (event.kind == TouchEvent::Click && usable()) setOn(!_on);
  // Answered even while it is not usable, so the press stays with it. Drags and the wheel get
  // false.
  return event.kind == TouchEvent::Down || event.kind == TouchEvent::Up ||
         event.kind == TouchEvent::Click;
}

// By two sprites, by a mark, or by both.
void Toggle::showState() {
  auto* image = node().get<Image>();
  if (image && _spriteOn && _spriteOff) image->setSprite(_on ? _spriteOn : _spriteOff);
  if (image) image->setAlpha(interactable() ? 1 : 0.5f);
  if (_mark) _mark->show(_on);
}
