#pragma once
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "base/Log.h"

// Runs each piece of work on a thread of its own, and knows how many are busy. It
// has to outlive them all.
class Workers {
 public:
  void start(std::function<void()> work) {
    std::lock_guard guard(_lock);
    _busy++;
    std::thread([this, work = std::move(work)]() mutable {
      try {
        work();
      } catch (const std::exception& problem) {
        Log::Exception(problem.what());
      }
      work = nullptr;
      std::lock_guard guard(_lock);
      _busy--;
      _changed.notify_all();
    }).detach();
  }

  // `step` runs until it answers false. What takes long goes here: where there are no threads, the
  // app goes on between the steps.
  void startSteps(std::function<bool()> step) {
    start([step = std::move(step)] {
      while (step()) {
      }
    });
  }

  // Until none is busy, or until it is enough.
  void wait(const std::function<bool()>& enough = [] { return false; }) {
    std::unique_lock guard(_lock);
    _changed.wait(guard, [&] { return !_busy || enough(); });
  }

  bool busy() {
    std::lock_guard guard(_lock);
    return _busy;
  }

 private:
  std::mutex _lock;
  std::condition_variable _changed;
  int _busy = 0;
};
