/*
 * Steps through a list of sprites on the image of its own node, in a circle. frame() counts down
 * the wait and next() shows a picture and sets the wait anew.
 */
#include "presentation/motion/SimpleSpriteAnimatorUI.h"

#include "base/Clock.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"

void SimpleSpriteAnimatorUI::describe(Class<SimpleSpriteAnimatorUI>& c) {
  c.field("_time", &SimpleSpriteAnimatorUI::_time)
      .field("_sprites", &SimpleSpriteAnimatorUI::_sprites);
  c.operation("startAnimation", &SimpleSpriteAnimatorUI::startAnimation);
  c.operation("stopAnimation", &SimpleSpriteAnimatorUI::stopAnimation);
}

void SimpleSpriteAnimatorUI::create() { _image = node().get<Image>(); }

void SimpleSpriteAnimatorUI::startAnimation() {
  // A start while it runs changes nothing, else it would skip to the next picture too early.
  if (std::exchange(_running, true)) return;
  next();
}

void SimpleSpriteAnimatorUI::frame() {
  constexpr float roundingError = 1e-5f;
  if (!_running) return;
  _wait -= Clock::App().frame;
  // Subtracted frame times add up small errors, which could hold a picture one frame longer.
  if (_wait <= roundingError) next();
}

void SimpleSpriteAnimatorUI::next() {
  _wait = _time;
  if (_sprites.empty() || !_image) return;
  _image->setSprite(_sprites[_spriteIndex]);
  _spriteIndex = (_spriteIndex + 1) % _sprites.size();
}
