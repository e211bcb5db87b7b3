#pragma once
#include <functional>
#include <memory>

// Ticks every so many seconds of game time, the first time one period after it was made, also
// across scene reloads. Keep it: it ends when it goes or gets another one assigned, which its own
// tick may do.
class TickingTimer {
 public:
  TickingTimer() = default;  // never ticks
  // With repeats above 0, `complete` runs right after the last tick.
  explicit TickingTimer(float duration, std::function<void()> tick = {}, int repeats = 0,
                        std::function<void()> complete = {});
  TickingTimer(TickingTimer&&) noexcept = default;
  TickingTimer& operator=(TickingTimer&& other) noexcept;
  ~TickingTimer() { dispose(); }

  void pause();  // ticks stop counting, the rhythm stays
  void unpause();
  void dispose();
  bool ticking() const;  // not disposed, paused or not

 private:
  struct Run;
  static void schedule(const std::shared_ptr<Run>& run);
  static void tick(const std::shared_ptr<Run>& run);
  std::shared_ptr<Run> _run;
};
