/*
 * Plays one clip at a time: step() advances the time and lets the clip set the node, then drops
 * the clip at its end, which makes done() true. It receives steps between shown() and hidden().
 */
#include "engine/effects/Animator.h"

#include <cmath>

#include "base/Log.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Pace.h"

void Animator::describe(Class<Animator>& c) {
  c.field("clips", &Animator::clips)
      .operation("trigger", &Animator::trigger)
      .operation("stop", &Animator::stop);
}

void Animator::shown() {
  begin();
  if (!clips.empty()) play(clips.front());
}

// Shows the first moment at once, without waiting for a step. Null ends what was playing.
void Animator::play(std::shared_ptr<AnimationClip> clip) {
  _clip = std::move(clip);
  _at = 0;
  if (_clip) _clip->show(node(), 0);
}

void Animator::trigger(const std::string& name) {
  for (const auto& clip : clips)
    if (clip && clip->name == name) return play(clip);
  Log::Error("No animation " + name + " on " + node().path());
}

void Animator::step(float seconds) {
  if (!_clip) return;
  if (!_clip->loops) Pace::Stir();
  _at += seconds;
  // With a length of 2, a time of 2.5 becomes 0.5. The remainder stays below the length, so a loop
  // does not reach the end below.
  if (_clip->loops && _clip->length > 0) _at = std::fmod(_at, _clip->length);
  _clip->show(node(), std::min(_at, _clip->length));  // its end is always seen
  if (_at >= _clip->length) _clip = nullptr;
}
