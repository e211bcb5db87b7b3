#pragma once
#include "engine/scene/Component.h"

// A glint that sweeps over a thing, and a sparkle after it.
class GlintSparkleAnimation : public Component {
  DESCRIBED(GlintSparkleAnimation, Component)
 public:
  void animate();  // once; the last callback that was given runs again
  void animate(std::function<void()> callback);  // and from now on after every play
  float delay() const;                           // seconds until the next play
  float randomDelay() const;

  void start() override;

 private:
  void playLater();
  void loop();

  bool _randomizeDelay = false;
  float _delayRandomOffset = 0;
  bool _playAtStart = false;
  bool _looping = false;
  float _delay = 1;
  Ref<Node> _glint, _sparkle;
  // Where the glint begins. It ends on the other side of the middle.
  float _glintPosX = 0, _glintPosY = 0;
  std::function<void()> _callback;
};
