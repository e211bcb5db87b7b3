/*
 * Runs timers on the stage's simulated time and hooks with steps that write down their names, then
 * compares the counts and the spelled-out order.
 */
#include "core/Context.h"
#include "core/Hook.h"
#include "core/TickingTimer.h"
#include "support/Stage.h"

namespace {
TEST(GameTest, TimersTickInTheirRhythm) {
  Stage stage;
  int ticks = 0, ends = 0;
  TickingTimer timer(
      1, [&] { ++ticks; }, 3, [&] { ++ends; });
  stage.run(1.05f);
  EXPECT_EQ(ticks, 1);
  timer.pause();
  // Ticks keep the beat set at the start. The pause ends at 3.55 and the clock then reaches 4.15,
  // so the beat at 4 counts, although only 0.65 unpaused seconds have passed since the first tick.
  stage.run(2.5f);
  timer.unpause();
  EXPECT_EQ(ticks, 1);
  stage.run(0.6f);
  EXPECT_EQ(ticks, 2);
  stage.run(5);
  EXPECT_EQ(ticks, 3);
  EXPECT_EQ(ends, 1);
  EXPECT_FALSE(timer.ticking());

  // A tick may set up the next timer in its own place.
  ticks = 0;
  std::function<void()> again = [&] {
    ++ticks;
    timer = TickingTimer(0.5f, again, 1);
  };
  timer = TickingTimer(0.5f, again, 1);
  stage.run(1.6f);
  EXPECT_EQ(ticks, 3);
  timer.dispose();
  stage.run(2);
  EXPECT_EQ(ticks, 3);
}

TEST(HookTest, RunsByPriorityUntilOneHalts) {
  Stage stage;
  Hook hook;
  std::string order;
  bool wentOn = false;
  hook.run([&](bool yes) { wentOn = yes; });
  EXPECT_TRUE(wentOn);
  auto step = [&](const char* name) {
    return [&, name](Hook self) {
      order += name;
      self.resume();
    };
  };
  hook.add(nullptr, step("0"));
  hook.add(nullptr, step("5"), 5);
  hook.add(nullptr, step("1"), 1);
  hook.run([&](bool yes) { order += yes ? "!" : "?"; });
  EXPECT_EQ(order, "510!");
  hook.add(
      nullptr, [](Hook self) { self.halt(); }, 3);
  // Steps stay in the hook between runs. Here 5 resumes, 3 halts, so 1 and 0 are not reached and
  // the final callback gets false.
  hook.run([&](bool yes) { order += yes ? "!" : "?"; });
  EXPECT_EQ(order, "510!5?");
}
}  // namespace
