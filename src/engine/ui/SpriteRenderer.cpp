/*
 * Draws a sprite at its node, in the world. The setters only mark the geometry as out of date, and
 * draw() builds it again from the same rectangle that worldBox() reports.
 */
#include "engine/ui/SpriteRenderer.h"

#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"

static constexpr float perUnit = 100;

void SpriteRenderer::describe(Class<SpriteRenderer>& c) {
  c.property("sprite", &SpriteRenderer::_sprite, &SpriteRenderer::setSprite);
  c.property("size", &SpriteRenderer::_size, &SpriteRenderer::setSize);
}

void SpriteRenderer::setSprite(std::shared_ptr<Sprite> sprite) {
  _sprite = std::move(sprite);
  _built = false;
}

void SpriteRenderer::setSize(Vector size) {
  _size = size;
  _built = false;
}

Rect SpriteRenderer::bounds() const {
  if (!_sprite) return {};
  if (_size == Vector()) return _sprite->bounds();
  // The pivot is a share of the size: 2 by 1 with a pivot of (0.5, 0) reaches from -1 to 1 across
  // and from 0 to 1 upwards.
  return {-_size.x * _sprite->pivot.x, -_size.y * _sprite->pivot.y, _size.x, _size.y};
}

Box SpriteRenderer::worldBox() const {
  Rect bounds = this->bounds();
  return Box::Around(node().matrix(), {bounds.x, bounds.y}, {bounds.right(), bounds.top()});
}

void SpriteRenderer::draw(Painter& painter) {
  Colour colour = shownColour();
  if (!_sprite || colour.a <= 0) return;
  if (!_built) {
    _geometry.clear();
    Rect in = bounds();  // borders are measured in reference units
    _geometry.image(*_sprite,
                    {in.x * perUnit, in.y * perUnit, in.width * perUnit, in.height * perUnit},
                    {.kind = ImageForm::Sliced});
    _built = true;
  }
  // Takes back the factor that went into the geometry. The colour goes along as a tint, so fading
  // builds nothing anew.
  painter.draw(_geometry, node().matrix() * Matrix::Scale({1 / perUnit, 1 / perUnit, 1}), colour);
}
