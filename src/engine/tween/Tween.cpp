/*
 * Carries out the calls on tween and sequence handles, and the parts that single tweens share. The
 * setters go through `set`, which changes the playback behind the handle and returns the handle
 * for chaining. `by`, `from`, `speed`, `whole` and `on` need a OneTween and leave other playbacks
 * as they are. When it plays, `show` turns pass and time into a share for `showShare`.
 */
#include "engine/tween/Tween.h"

#include "engine/tween/Change.h"

// Nothing, for a handle of nothing.
template <class Self>
static Self& set(Playable<Self>& handle, Playback* playback, auto change) {
  if (playback) change(*playback);
  return static_cast<Self&>(handle);
}

template <class Self>
Self& Playable<Self>::ease(Ease ease) {
  return set(*this, _playback.get(), [&](Playback& p) { p.ease = ease; });
}

template <class Self>
Self& Playable<Self>::delay(float seconds) {
  return set(*this, _playback.get(), [&](Playback& p) {
    p.delay = std::max(0.0f, seconds);
    // Own time starts below 0 by the delay; once begun, a new delay must not throw the time back.
    if (!p.begun) p.at = -p.delay;
  });
}

template <class Self>
Self& Playable<Self>::loops(int passes, Loop loop) {
  return set(*this, _playback.get(), [&](Playback& p) {
    // No passes at all counts as one; below 0 stays endless.
    p.passes = passes == 0 ? 1 : passes;
    p.loop = loop;
  });
}

template <class Self>
Self& Playable<Self>::rate(float factor) {
  return set(*this, _playback.get(), [&](Playback& p) { p.rate = factor; });
}

// One action after the other.
static void add(std::function<void()>& all, std::function<void()> next) {
  if (!next) return;
  if (!all)
    all = std::move(next);
  else
    all = [first = std::move(all), next = std::move(next)] {
      first();
      next();
    };
}

template <class Self>
Self& Playable<Self>::eachPass(std::function<void()> run) {
  return set(*this, _playback.get(), [&](Playback& p) { add(p.eachPass, std::move(run)); });
}

template <class Self>
Self& Playable<Self>::then(std::function<void()> run) {
  return set(*this, _playback.get(), [&](Playback& p) { add(p.then, std::move(run)); });
}

template <class Self>
Self& Playable<Self>::pause() {
  return set(*this, _playback.get(), [](Playback& p) { p.paused = true; });
}

template <class Self>
Self& Playable<Self>::play() {
  return set(*this, _playback.get(), [&](Playback& p) { p.play(false); });
}

template <class Self>
Self& Playable<Self>::playBack() {
  return set(*this, _playback.get(), [&](Playback& p) { p.play(true); });
}

template <class Self>
Self& Playable<Self>::restart() {
  // In this order, because `rewind` leaves the playback paused and `play` wakes and lists it
  // again.
  return rewind().play();
}

template <class Self>
Self& Playable<Self>::rewind() {
  return set(*this, _playback.get(), [](Playback& p) { p.rewind(); });
}

template <class Self>
void Playable<Self>::stop() {
  if (_playback) _playback->stop();
}

template <class Self>
void Playable<Self>::finish(bool actions) {
  if (_playback) _playback->finish(actions);
}

template <class Self>
bool Playable<Self>::running() const {
  return _playback && !_playback->over && !_playback->stopped && !_playback->paused;
}

template <class Self>
bool Playable<Self>::done() const {
  return _playback && _playback->over;
}

template <class Self>
float Playable<Self>::duration() const {
  if (!_playback) return 0;
  // Fixes a length that follows from a speed, by the distance at this moment. The result covers
  // the passes but neither delay nor rate, and is infinite for an endless one.
  _playback->measure();
  return float(_playback->total());
}

// The bodies of the templates stand only in this file, so another kind of handle needs its own
// line here.
template class Playable<Tween>;
template class Playable<Sequence>;

static OneTween* one(const std::shared_ptr<Playback>& playback) {
  return dynamic_cast<OneTween*>(playback.get());
}

Tween& Tween::by() {
  if (OneTween* tween = one(_playback)) {
    tween->relative = true;
    tween->turnRound();
  }
  return *this;
}

Tween& Tween::from() {
  if (OneTween* tween = one(_playback)) {
    tween->reversed = true;
    tween->turnRound();
  }
  return *this;
}

Tween& Tween::speed() {
  // Takes the seconds given so far as units per second: a length of 5 over a distance of 20
  // becomes 4 seconds in `measure`.
  if (OneTween* tween = one(_playback)) tween->speed = float(tween->length);
  return *this;
}

Tween& Tween::whole() {
  if (OneTween* tween = one(_playback)) tween->whole = true;
  return *this;
}

Tween& Tween::on(Ref<Object> target) {
  if (OneTween* tween = one(_playback)) tween->tie(target.get());
  return *this;
}

void Tween::Stop(const Object* target) { Playback::StopAll(target); }
void Tween::Step() { Playback::StepAll(); }

bool OneTween::drop(const Object* object) {
  if (stopped || !object || target.object() != object) return false;
  stop();
  return true;
}

void OneTween::measure() {
  // The speed is used up here, so measuring again, as `duration`, `finish` and `forward` may do,
  // keeps the length found first.
  if (speed > 0) length = distance() / std::exchange(speed, 0.0f);
}

void OneTween::show(int pass, double time, bool) {
  if (gone()) return;
  // Without a length the tween stands at its end at once, and nothing is divided by 0.
  double share = length > 0 ? time / length : 1;
  if (loop == Loop::Yoyo && pass % 2) share = 1 - share;
  // Loop::Add puts whole ways in front: halfway through pass 2 the share is 2.5. A yoyo turns the
  // time before easing, so the way back retraces the same curve.
  showShare(eased(ease, share) + (loop == Loop::Add ? pass : 0));
}

template <class V>
static Tween count(V from, V to, float seconds, std::function<void(V)> step) {
  auto made = std::make_shared<Count<V>>();
  made->from = from;
  made->given = to;
  made->step = std::move(step);
  return started(std::move(made), seconds);
}

Tween Tween::Number(double from, double to, float seconds, std::function<void(double)> step) {
  return count(from, to, seconds, std::move(step));
}
Tween Tween::Number(Vector from, Vector to, float seconds, std::function<void(Vector)> step) {
  return count(from, to, seconds, std::move(step));
}
Tween Tween::Number(::Colour from, ::Colour to, float seconds, std::function<void(::Colour)> step) {
  return count(from, to, seconds, std::move(step));
}
