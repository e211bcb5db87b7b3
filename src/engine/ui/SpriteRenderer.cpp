#include "engine/ui/SpriteRenderer.h"

#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"

void SpriteRenderer::describe(Class<SpriteRenderer>& c) {
  c.property("sprite", &SpriteRenderer::_sprite, &SpriteRenderer::setSprite);
}

void SpriteRenderer::setSprite(std::shared_ptr<Sprite> sprite) {
  _sprite = std::move(sprite);
  _built = false;
}

Box SpriteRenderer::worldBox() const {
  Rect bounds = _sprite ? _sprite->bounds() : Rect();
  return Box::Around(node().matrix(), {bounds.x, bounds.y}, {bounds.right(), bounds.top()});
}

void SpriteRenderer::draw(Painter& painter) {
  Colour colour = shownColour();
  if (!_sprite || colour.a <= 0) return;
  if (!_built) {
    _geometry.clear();
    _geometry.sprite(*_sprite);
    _built = true;
  }
  painter.draw(_geometry, node().matrix(), colour);
}
