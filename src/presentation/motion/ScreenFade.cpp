/*
 * Covers the change of screens with two images, driven by the reload event and then by a check in
 * every frame. lower() shows both at full strength, fades out the picture of the old screen and
 * notes when that will be over; frame() lifts the curtain after that.
 */
#include "presentation/motion/ScreenFade.h"

#include "base/Clock.h"
#include "core/assets/FactoryHelpers.h"
#include "core/root/Game.h"
#include "engine/draw/Texture.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/text/Theme.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "engine/ui/Painter.h"

void ScreenFade::describe(Class<ScreenFade>& c) {
  c.field("_curtain", &ScreenFade::_curtain).field("_lastScreen", &ScreenFade::_lastScreen);
}

void ScreenFade::Make() { Scene::Keep(*FactoryHelpers::create("shared/screenFade")); }

void ScreenFade::create() {
  _liftsFrom = Clock::App().now;
  Game::OnBeforeSceneReload->listen(this, [this] { lower(); });
}

void ScreenFade::lower() {
  const float seconds = Theme::App().time("screen_out");
  _lastScreen->setTexture(Painter::Still());
  for (const Ref<Image>& image : {_curtain, _lastScreen}) {
    // A lift that is still under way would go on fading the curtain and hide it at the end.
    Tween::Stop(image);
    image->setAlpha(1);
    image->node().show();
  }
  Tween::Fade(_lastScreen, 0, seconds).ease(Ease::Linear);
  _liftsFrom = Clock::App().now + seconds;
  _framesDown = 0;
  _isDown = true;
}

void ScreenFade::frame() {
  constexpr int framesToDraw = 3;  // pictures begin to load when their screen is first drawn
  constexpr double patience = 3;
  const double overdue = Clock::App().now - _liftsFrom;
  // All must hold: a fourth frame has come, the old picture has faded, and no texture is awaited
  // or three seconds more have passed. If the fade takes 0.5 s, the curtain waits for textures
  // until 3.5 s at most.
  if (!_isDown || ++_framesDown <= framesToDraw || overdue < 0 ||
      (Texture::Awaited() && overdue < patience))
    return;
  _isDown = false;
  _lastScreen->node().hide();
  _lastScreen->setSprite(nullptr);
  Tween::Fade(_curtain, 0, Theme::App().time("screen_in"))
      .ease(Ease::Linear)
      .then([curtain = _curtain] { curtain->node().hide(); });
}
