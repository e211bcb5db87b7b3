#pragma once
#include <memory>
#include <vector>

#include "engine/scene/Component.h"

class Image;
struct Sprite;

// Shows one picture after the other while its node is shown.
class SimpleSpriteAnimatorUI : public Component {
  DESCRIBED(SimpleSpriteAnimatorUI, Component)
 public:
  void startAnimation();
  void stopAnimation() { _running = false; }  // the next start goes on with the next picture

  void create() override;
  void shown() override { startAnimation(); }
  void hidden() override { stopAnimation(); }
  void frame() override;

 private:
  void next();

  float _time = 1;  // seconds for each picture
  std::vector<std::shared_ptr<Sprite>> _sprites;
  Ref<Image> _image;
  size_t _spriteIndex = 0;  // the next one
  bool _running = false;
  float _wait = 0;
};
