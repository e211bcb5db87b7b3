#include "engine/scene/App.h"

#include <cxxabi.h>

#include <deque>
#include <mutex>

#include "base/Clock.h"
#include "base/Log.h"
#include "engine/effects/Effect.h"
#include "engine/net/Web.h"
#include "engine/scene/Pace.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Timer.h"
#include "engine/sound/Mixer.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Input.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Painter.h"

static Global<bool> quits{false};

// Threads may post while the process ends, so neither goes away.
static std::mutex& queueLock = *new std::mutex;
using Actions = std::deque<std::function<void()>>;
static Actions& queue = *new Actions;

// What an action holds may post another one as it goes, so the queue is emptied from outside.
static struct QueueReset : GlobalState {
  void reset() override {
    for (Actions dropped(1); !dropped.empty();) {
      dropped.clear();
      std::lock_guard lock(queueLock);
      dropped.swap(queue);
    }
  }
} queueReset;

void nextFrame(std::function<void()> run) {
  if (!run) return;
  std::lock_guard lock(queueLock);
  queue.push_back(std::move(run));
}

static size_t queued() {
  std::lock_guard lock(queueLock);
  return queue.size();
}

// So many, the oldest first. Each is taken out before it runs, since it may post others.
static void runQueue(size_t count) {
  for (; count; --count) {
    std::function<void()> run;
    {
      std::lock_guard lock(queueLock);
      if (queue.empty()) return;
      run = std::move(queue.front());
      queue.pop_front();
    }
    try {
      run();
    } catch (...) {
      return logCaught();  // the rest waits for the next frame
    }
  }
}

Event<>& App::EachFrame(FrameStage stage) {
  static Global<Event<>> events[3];
  return events[size_t(stage)];
}

static void step(FrameStage stage) {
  App::EachFrame(stage)();
  Scene::Step(stage);
}

void App::Settle() {
  for (int round = 0; round < 100; ++round) {
    Layout::Settle();
    if (!Scene::StartNew()) return;
    Pace::Stir();  // a banner, a dialog, a tile
  }
  Log::Error("Starting components makes new ones without end");
}

void App::Frame(bool draws) {
  const size_t actions = queued();  // what this frame posts waits for the next
  Settle();                         // what was made since the last one
  Web::Deliver();
  step(FrameStage::Net);
  Input::Sample();
  step(FrameStage::Touch);
  step(FrameStage::Frame);
  Timer::Step();
  Tween::Step();
  Effect::StepAll();
  runQueue(actions);
  Settle();
  LaidOut();
  Layout::Settle();
  Mixer::Frame(Clock::App().frame);
  if (draws) Painter::Frame();
  Scene::EndFrame();
  Settle();
  Pace::Step();
  Log::Deliver();
}

void App::Quit() { quits = true; }
bool App::Quits() { return quits; }

void App::End() {
  Quitting();
  Scene::EndAll();
}
