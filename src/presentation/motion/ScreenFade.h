#pragma once
#include "engine/scene/Component.h"

class Image;

// Between two screens: a picture of the old one fades to a curtain, which lifts once the new one
// has its pictures. The game does not wait for it, and it takes no touches.
class ScreenFade : public Component {
  DESCRIBED(ScreenFade, Component)
 public:
  static void Make();  // for the whole run, with the curtain down

  void create() override;
  void frame() override;

 private:
  void lower();

  Ref<Image> _curtain, _lastScreen;
  double _liftsFrom = 0;  // game time
  int _framesDown = 0;
  bool _isDown = true;
};
