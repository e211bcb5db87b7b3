#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "base/Event.h"

// A limited number of keys to something. Who wants one more urgently, or as urgently, takes it from
// its holder.
class ResourceLock : public Object {
 public:
  struct Key : std::enable_shared_from_this<Key> {
    Key(ResourceLock& lock, float priority) : lock(&lock), priority(priority) {}
    void release();  // gives it back

    Ref<ResourceLock> lock;
    float priority;
    Event<> onInvalidated;  // it was taken away
  };
  using Taker = std::function<void(std::shared_ptr<Key>)>;

  explicit ResourceLock(int maxKeys = 1) : _maxKeys(maxKeys) {}

  // None when all holders are more urgent.
  std::shared_ptr<Key> obtainImmediate(float priority = 0);
  // Calls back at once or when a key is free. The number ends the waiting; 0 when nothing waits.
  int obtain(Taker callback, float priority = 0);
  void stopWaiting(int number);
  void release(const std::shared_ptr<Key>& key);
  bool acceptsKey(const std::shared_ptr<Key>& key) const;

 private:
  struct Waiter {
    int number;
    float priority;
    Taker callback;
  };
  size_t _maxKeys;
  int _lastNumber = 0;
  std::vector<std::shared_ptr<Key>> _keys;
  std::vector<Waiter> _waiters;
};
