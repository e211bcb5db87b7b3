/*
 * Keeps all timers in one list and runs the due ones from Step(). The handle and the list share a
 * small entry whose flag ends the timer from either side.
 */
#include "engine/scene/Timer.h"

#include <algorithm>
#include <vector>

#include "base/Clock.h"
#include "base/Event.h"
#include "base/Global.h"

struct TimerEntry {
  std::shared_ptr<Timer::Entry> entry;
  Hold owner;
  std::function<void()> run;
  double made, due;
  float period;  // below 0: once
  uint64_t age;
};

static Global<std::vector<std::shared_ptr<TimerEntry>>> timers;
static Global<uint64_t> count{0};

Timer Timer::After(Object* owner, float seconds, std::function<void()> run) {
  auto entry = std::make_shared<Entry>();
  const double now = Clock::App().now;
  timers->push_back(std::make_shared<TimerEntry>(TimerEntry{
      entry, Hold(owner), std::move(run), now, now + std::max(0.0f, seconds), -1, count.get()++}));
  Timer timer;
  timer._entry = entry;
  return timer;
}

Timer Timer::Every(Object* owner, float seconds, std::function<void()> run) {
  Timer timer = After(owner, seconds, std::move(run));
  // Relies on After() having just put the new timer at the end of the list.
  timers->back()->period = std::max(0.0f, seconds);
  return timer;
}

void Timer::Step() {
  auto gone = [](const auto& timer) { return timer->entry->over || timer->owner.gone(); };
  std::erase_if(*timers, gone);
  // Collected apart because run() may start timers, which would change the list during the loop.
  std::vector<std::shared_ptr<TimerEntry>> due;
  for (const auto& timer : *timers)  // one that was made in this frame waits for the next
    if (timer->due <= Clock::App().now && timer->made != Clock::App().now) due.push_back(timer);
  std::sort(due.begin(), due.end(), [](const auto& a, const auto& b) {
    return a->due != b->due ? a->due < b->due : a->age < b->age;
  });
  for (const auto& timer : due) {
    // Asked again, since a timer that ran earlier in this step may have cancelled this one or
    // ended its owner.
    if (gone(timer)) continue;
    // Marked before the call, so running() is already false inside it.
    if (timer->period < 0) timer->entry->over = true;
    timer->due = Clock::App().now + timer->period;  // counted from this call
    try {
      timer->run();
    } catch (...) {
      logCaught(timer->owner.object());
    }
  }
}
