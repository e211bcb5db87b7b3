#pragma once
#include <functional>

#include "base/Event.h"
#include "base/Global.h"
#include "engine/names/ClassInfo.h"

// Runs the action in the next frame. The one call (beside Log) that any thread may make.
void nextFrame(std::function<void()> run);

// The frame and the life of the app.
class App {
 public:
  static inline Global<Event<bool>> Paused;  // true: the app went to the background
  static inline Global<Event<bool>> Focused;
  static inline Global<Event<>> Quitting;  // with time for synchronous writes
  // After every layout that a frame made. Layout then runs once more.
  static inline Global<Event<>> LaidOut;
  static inline Global<bool> KeepAwake{false};
  static inline Global<int> FrameRate{60};

  // For plain objects: raised before the components of that stage step.
  static Event<>& EachFrame(FrameStage stage);

  // One frame on the app's clock, which was moved on before: network, touch, steps, timers, tweens,
  // queue, layout and starts, drawing, and the end of what was destroyed.
  static void Frame(bool draws = true);
  static void Settle();  // lays out and starts what is new
  static void Quit();    // the loop ends after this frame
  static bool Quits();
  static void End();  // raises Quitting, then all roots go
};
