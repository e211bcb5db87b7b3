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

  Box worldBox() const override;
  void draw(Painter& painter) override;

 private:
  std::shared_ptr<Sprite> _sprite;
  Geometry _geometry;
  bool _built = false;
};
