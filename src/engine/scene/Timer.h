#pragma once
#include <functional>
#include <memory>

class Object;

// One timed action. Dropping the handle changes nothing; cancel() ends it.
class Timer {
 public:
  Timer() = default;
  void cancel() {
    if (auto entry = _entry.lock()) entry->over = true;
  }
  bool running() const {
    auto entry = _entry.lock();
    return entry && !entry->over;
  }

  // Runs once after so many seconds, or again and again; 0 or less is the next frame. Ends with its
  // owner, if any.
  static Timer After(Object* owner, float seconds, std::function<void()> run);
  static Timer Every(Object* owner, float seconds, std::function<void()> run);
  static void Step();  // the app calls it once per frame: those due, by due time, then by age

 private:
  struct Entry {
    bool over = false;
  };
  friend struct TimerEntry;
  std::weak_ptr<Entry> _entry;
};
