/*
 * Turns a sprite, or the lack of one, into geometry that is kept from frame to frame. The setters
 * drop it through change() when a value really differs, a resize marks it as out of date, and
 * draw() builds it again once there is something to see. The colour is handed over at drawing, so
 * a fade rebuilds nothing.
 */
#include "engine/ui/Image.h"

#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Painter.h"

static Enumeration<ImageForm::Kind> imageKinds{{"Simple", ImageForm::Simple},
                                               {"Sliced", ImageForm::Sliced},
                                               {"FromLeft", ImageForm::FromLeft},
                                               {"FromBottom", ImageForm::FromBottom},
                                               {"Clockwise", ImageForm::Clockwise}};

void Image::describe(Class<Image>& c) {
  c.property("sprite", &Image::_sprite, &Image::setSprite)
      .property("kind", &Image::_kind, &Image::setKind);
  c.property("fill", &Image::_fill, &Image::setFill)
      .property("mask", &Image::_mask, &Image::setMask);
  c.property("keepsAspect", &Image::_keepsAspect, &Image::setKeepsAspect);
  c.operation("toNativeSize", &Image::toNativeSize);
}

template <class T>
void Image::change(T& field, T value) {
  // Sprites compare by pointer, so a change inside the same sprite goes unnoticed.
  if (field == value) return;
  field = std::move(value);
  _geometry.clear();  // or a hidden image would keep its old picture
  _built = false;
}

void Image::setSprite(std::shared_ptr<Sprite> sprite) {
  // change() would stop here as well, but the layout would still be told.
  if (_sprite == sprite) return;  // some ask in every frame
  change(_sprite, std::move(sprite));
  Layout::Changed(node());
}

void Image::setTexture(std::shared_ptr<Texture> texture) {
  setSprite(texture ? Sprite::Make(std::move(texture)) : nullptr);
}

// The layout is not told, since preferredSize() goes by the lasting sprite alone.
void Image::setStateSprite(std::shared_ptr<Sprite> sprite) {
  change(_stateSprite, std::move(sprite));
}
void Image::setKind(Kind kind) { change(_kind, kind); }
// NaN fails the comparison and becomes 0. Kept, it would never equal itself, and each call would
// drop the geometry.
void Image::setFill(float fill) { change(_fill, fill > 0 ? std::min(fill, 1.0f) : 0.0f); }
void Image::setKeepsAspect(bool keeps) { change(_keepsAspect, keeps); }
void Image::setMask(std::shared_ptr<Sprite> mask) { change(_mask, std::move(mask)); }

void Image::toNativeSize() {
  if (_sprite) node().setSize(_sprite->nativeSize());
}

Vector Image::preferredSize(float) const { return _sprite ? _sprite->nativeSize() : Vector(); }

void Image::build() {
  // Set before the early returns: a bar at 0 is finished too, with empty geometry, and is not
  // built again in each frame.
  _built = true;
  _geometry.clear();
  const Sprite* shown = (_stateSprite ? _stateSprite : _sprite).get();
  Rect place = node().rect();
  if (!shown) return _geometry.rectangle(place, {});
  ImageForm form{_kind, _fill, _keepsAspect, _mask};
  if (shown->border.any() && !_keepsAspect) {
    if (_kind == ImageForm::Simple) form.kind = ImageForm::Sliced;
    // A bar keeps both its round ends, and is at least as long as it is high.
    if (_kind == ImageForm::FromLeft) {
      if (_fill == 0) return;
      // At 200 by 20, a fill of 0.5 gives a width of 100, and 0.05 gives 20 instead of 10. The
      // inner minimum keeps a narrow, high rectangle from growing past its own width.
      place.width = std::max(place.width * _fill, std::min(place.height, place.width));
      form.kind = ImageForm::Sliced;
    }
  }
  _geometry.image(*shown, place, form);
}

void Image::draw(Painter& painter) {
  if (painter.inWorld()) return;
  Colour colour = shownColour();
  if (colour.a <= 0) return;
  if (!_built) build();
  painter.draw(_geometry, node().matrix(), colour);
}
