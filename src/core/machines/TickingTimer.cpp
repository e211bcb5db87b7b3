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

TickingTimer::TickingTimer(float duration, std::function<void()> tick, int repeats, std::function<void()> complete)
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

void TickingTimer::tick(const std::shared_ptr<Run>& run) {
  if (run->disposed) return;
  schedule(run);  // first, so that a tick that throws does not end the timer
  if (run->paused) return;
  ++run->count;
  if (run->tick) run->tick();
  if (run->repeats == 0 || run->count != run->repeats) return;
  if (run->complete) run->complete();
  run->disposed = true;
}
