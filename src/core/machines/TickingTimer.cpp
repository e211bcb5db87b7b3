/*
 * Repeats a callback by scheduling each step from the one before through Game::DelayedCallback.
 * The pending step shares ownership of the Run, so the timer object may go while its own tick is
 * running. Disposing only sets a flag; the next step sees it and schedules no other.
 */
#include "core/machines/TickingTimer.h"

#include "core/root/Game.h"

struct TickingTimer::Run {
  float duration;
  std::function<void()> tick;
  int repeats;
  std::function<void()> complete;
  int count = 0;
  bool paused = false;
  bool disposed = false;
};

TickingTimer::TickingTimer(float duration, std::function<void()> tick, int repeats,
                           std::function<void()> complete)
    : _run(std::make_shared<Run>(duration, std::move(tick), repeats, std::move(complete))) {
  schedule(_run);
}

TickingTimer& TickingTimer::operator=(TickingTimer&& other) noexcept {
  dispose();
  _run = std::move(other._run);
  return *this;
}

void TickingTimer::pause() {
  if (_run) _run->paused = true;
}
void TickingTimer::unpause() {
  if (_run) _run->paused = false;
}
void TickingTimer::dispose() {
  if (_run) _run->disposed = true;
}
bool TickingTimer::ticking() const { return _run && !_run->disposed; }

void TickingTimer::schedule(const std::shared_ptr<Run>& run) {
  Game::DelayedCallback([run] { tick(run); }, run->duration);
}

// A step that throws neither ends the timer nor keeps it from ending.
static void attempt(const std::function<void()>& step) try {
  if (step) step();
} catch (...) {
  logCaught();
}

void TickingTimer::tick(const std::shared_ptr<Run>& run) {
  if (run->disposed) return;
  schedule(run);  // first: however long the tick takes, the rhythm stays
  // Skipped before counting: with 3 repeats and one step paused, the last tick comes in the fourth
  // period.
  if (run->paused) return;
  ++run->count;
  attempt(run->tick);
  if (run->repeats == 0 || run->count != run->repeats) return;
  attempt(run->complete);
  // One more step is already scheduled by now, and this makes it do nothing.
  run->disposed = true;
}
