#pragma once
#include <memory>

#include "engine/draw/Geometry.h"
#include "engine/ui/Graphic.h"

// A sprite in the world, in its natural size around its pivot: 100 reference units are one unit.
class SpriteRenderer : public Graphic {
  DESCRIBED(SpriteRenderer, Graphic)
 public:
  const std::shared_ptr<Sprite>& sprite() const { return _sprite; }
  void setSprite(std::shared_ptr<Sprite> sprite);
  Vector size() const { return _size; }
  void setSize(Vector size);  // in units, in place of the natural one; a border keeps its width

  Box worldBox() const override;
  void draw(Painter& painter) override;

 private:
  Rect bounds() const;

  Vector _size;
  std::shared_ptr<Sprite> _sprite;
  Geometry _geometry;
  bool _built = false;
};
