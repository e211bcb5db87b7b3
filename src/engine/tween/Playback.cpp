/*
 * Keeps the time of tweens and sequences and cuts it into passes. `StepAll` steps the listed
 * playbacks, `step` turns the frame's seconds into own time, and `forward` or `back` shows the
 * passes on the way. Those that a sequence holds are skipped here, because the sequence drives
 * them. Actions may stop, rewind or finish the playback that runs them; each of these raises
 * `runs`, so loops compare it after an action and leave when it changed.
 */
#include "engine/tween/Playback.h"

#include <limits>

#include "base/Clock.h"
#include "base/Event.h"
#include "base/Global.h"
#include "engine/scene/Node.h"
#include "engine/scene/Pace.h"

static Global<std::vector<std::shared_ptr<Playback>>> playing;  // in the order they were started

double Playback::total() const {
  return passes < 0 ? std::numeric_limits<double>::infinity() : passes * length;
}

void Playback::run(const std::function<void()>& action) const {
  if (!action) return;
  try {
    auto held = action;  // it may set another one meanwhile
    held();
  } catch (...) {
    logCaught(whose());
  }
}

void Playback::again(bool) {
  at = 0;
  pass = 0;
  begun = over = false;
}

void Playback::forward(double to, bool actions) {
  at = to;
  if (to < -Close || over || stopped) return;
  if (!begun) {
    measure();
    begin();
    begun = true;
  }
  const int run = runs;
  // With length 1, a step from 0 to 2.4 shows the ends of passes 0 and 1, then 0.4 of pass 2. An
  // endless one has a negative `passes`, which `pass` never meets.
  while (pass != passes) {
    const bool isInside = to < (pass + 1) * length - Close;
    if (isInside) return show(pass, std::max(0.0, to - pass * length), actions);
    show(pass, length, actions);
    if (run != runs || stopped) return;
    ++pass;
    if (actions) this->run(eachPass);
    if (run != runs || stopped) return;
    if (passes < 0 && length <= Close) return;  // one pass per frame, or it would never end
    if (pass != passes) enterPass(true);
  }
  over = true;
  at = total();
  if (actions) this->run(then);
}

void Playback::back(double to, bool actions) {
  if (stopped) return;
  at = to;
  over = false;
  if (!begun) return;
  // After the end `pass` is one past the last pass, which is the one to go back into.
  if (pass && pass == passes) --pass;
  const int run = runs;
  while (pass && to < pass * length) {
    show(pass, 0, actions);
    if (run != runs || stopped) return;
    --pass;
    enterPass(false);
  }
  show(pass, std::max(0.0, to - pass * length), actions);
}

void Playback::step(double seconds) {
  // What was listed in this frame waits for the next, so that it doesn't skip a frame's time at
  // its start.
  if (paused || over || stopped || born == Clock::App().now) return;
  if (gone()) {
    over = true;
    return;
  }
  if (!backwards) return forward(at + seconds * rate);
  const int run = runs;
  back(std::max(0.0, std::min(at, total()) - seconds * rate));
  if (run != runs || at > Close) return;
  over = true;
  this->run(then);
}

void Playback::stop() {
  stopped = true;
  ++runs;
}

void Playback::rewind() {
  // Must come before `again`, which clears `begun` and with it the start value to go back to.
  if (begun) show(0, 0, false);
  again(false);
  ++runs;
  at = -delay;
  stopped = false;
  backwards = false;
  paused = true;
}

void Playback::play(bool back) {
  if (inside) return;
  const bool rested = paused || over;
  paused = false;
  backwards = back;
  if (back || pass != passes) over = false;
  if (rested && !over) list();
}

// An endless one ends with the pass that it is in.
void Playback::finish(bool actions) {
  if (over || stopped) return;
  const int endless = passes;
  ++runs;
  // Makes the total finite for `forward`; the endless count is put back afterwards.
  if (passes < 0) passes = pass + 1;
  if (!begun) at = 0;
  measure();
  forward(total(), actions);
  passes = endless;
}

bool Playback::matters() const {
  if (isOrnament || passes < 0 || at < 0 || paused || over || stopped) return false;
  Object* target = whose();
  const auto* part = dynamic_cast<const Component*>(target);
  const auto* node = part ? &part->node() : dynamic_cast<const Node*>(target);
  return !node || node->shown();
}

void Playback::list() {
  born = Clock::App().now;
  if (listed) return;
  listed = true;
  playing->push_back(shared_from_this());
}

void Playback::StepAll() {
  const double seconds = Clock::App().frame;
  // The count is taken beforehand, so playbacks started by actions are not stepped in this round.
  for (size_t i = 0, count = playing->size(); i < count; ++i) {
    auto playback = (*playing)[i];  // actions may start others, which moves the list
    if (playback->inside) continue;
    playback->step(seconds);
    if (playback->matters()) Pace::Stir();
  }
  std::erase_if(*playing, [](const auto& playback) {
    bool forgotten = playback->paused && playback.use_count() == 1;  // nobody can make it go on
    playback->listed = !playback->over && !playback->stopped && !playback->inside && !forgotten;
    return !playback->listed;
  });
}

void Playback::StopAll(const Object* target) {
  if (!target) return;
  for (const auto& playback : *playing)
    if (!playback->inside) playback->drop(target);
}
