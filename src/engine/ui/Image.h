#pragma once
#include <memory>

#include "engine/draw/Geometry.h"
#include "engine/ui/Graphic.h"

// A picture in the rectangle of an element; without a sprite a plain one.
class Image : public Graphic {
  DESCRIBED(Image, Graphic)
 public:
  using Kind = ImageForm::Kind;

  const std::shared_ptr<Sprite>& sprite() const { return _sprite; }
  void setSprite(std::shared_ptr<Sprite> sprite);
  void setTexture(std::shared_ptr<Texture> texture);  // the whole of it
  // What a control shows in place of the sprite, which stays as it is; none: the sprite again.
  void setStateSprite(std::shared_ptr<Sprite> sprite);

  Kind kind() const { return _kind; }  // Simple also stretches sprites that can be sliced
  void setKind(Kind kind);
  float fill() const { return _fill; }
  // The share that the last three kinds show. What is no number counts as 0.
  void setFill(float fill);
  bool keepsAspect() const { return _keepsAspect; }
  void setKeepsAspect(bool keeps);
  const std::shared_ptr<Sprite>& mask() const { return _mask; }
  void setMask(std::shared_ptr<Sprite> mask);  // over the same rectangle; its alpha multiplies
  void toNativeSize();

  Vector preferredSize(float width = 0) const override;
  void resized() override { _built = false; }
  void draw(Painter& painter) override;

 private:
  template <class T>
  void change(T& field, T value);
  void build();

  std::shared_ptr<Sprite> _sprite, _stateSprite, _mask;
  Kind _kind = Kind::Simple;
  float _fill = 1;
  bool _keepsAspect = false;
  bool _built = false;
  Geometry _geometry;
};
