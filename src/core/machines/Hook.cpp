/*
 * Runs a list of callbacks one after another, each of them starting the next through resume().
 * run() copies the entries into a queue of its own, so adding or removing while it runs counts
 * only from the next run on. The done callback hears true when the queue is used up and false
 * after halt().
 */
#include "core/machines/Hook.h"

#include <deque>
#include <vector>

#include "base/Ref.h"

struct Hook::Chain {
  struct Entry {
    Hold owner;
    Callback callback;
    int priority;
  };
  std::vector<Entry> entries;  // in the order in which they run
  std::deque<Entry> left;
  std::function<void(bool)> done;

  void end(bool wentOn) {
    left.clear();
    // Taken out before the call, so a second resume() or halt() tells nobody twice and the callee
    // may start a new run.
    if (auto tell = std::exchange(done, {})) tell(wentOn);
  }
};

Hook::Hook() : _chain(std::make_shared<Chain>()) {}

void Hook::add(Object* owner, Callback callback, int priority) {
  auto& entries = _chain->entries;
  // Among 5, 0, 0 a new 3 goes second and a new 0 last.
  auto place = std::find_if(entries.begin(), entries.end(),
                            [&](const auto& e) { return e.priority < priority; });
  entries.insert(place, {Hold(owner), std::move(callback), priority});
}

void Hook::remove(Object* owner) {
  std::erase_if(_chain->entries, [&](const auto& entry) { return entry.owner.object() == owner; });
}

void Hook::run(std::function<void(bool)> done) {
  _chain->left.assign(_chain->entries.begin(), _chain->entries.end());
  _chain->done = std::move(done);
  resume();
}

void Hook::run(std::function<void()> onComplete, std::function<void()> onHalt) {
  run([onComplete = std::move(onComplete), onHalt = std::move(onHalt)](bool wentOn) {
    const auto& tell = wentOn ? onComplete : onHalt;
    if (tell) tell();
  });
}

void Hook::resume() const {
  auto& left = _chain->left;
  while (!left.empty() && left.front().owner.gone()) left.pop_front();
  if (left.empty()) return _chain->end(true);
  Callback next = std::move(left.front().callback);
  // Removed before the call, since the callback may call resume() from within itself.
  left.pop_front();
  next(*this);
}

void Hook::halt() const { _chain->end(false); }
