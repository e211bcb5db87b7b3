#pragma once
#include <functional>
#include <memory>

class Object;

// A chain of callbacks that may hold a step or stop it. Each gets the hook and calls resume() or
// halt(), at once or later; until then the chain waits. Copies are the same hook, so a callback may
// keep one.
class Hook {
 public:
  using Callback = std::function<void(Hook)>;

  Hook();
  // Higher priorities run first, equal ones in the order added. What its owner leaves behind is
  // skipped.
  void add(Object* owner, Callback callback, int priority = 0);
  void remove(Object* owner);

  // Hands on true when all went on, also when there are none, false when one halted. A second run
  // replaces the first.
  void run(std::function<void(bool)> done);
  void run(std::function<void()> onComplete, std::function<void()> onHalt);  // either may be none

  // For the running callback.
  void resume() const;
  void halt() const;

 private:
  struct Chain;
  std::shared_ptr<Chain> _chain;
};
