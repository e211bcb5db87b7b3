/*
 * Hands out a limited number of keys and takes the least urgent one back when a newcomer is at
 * least as urgent. obtain() queues whoever gets none, and release() serves that queue by urgency.
 */
#include "core/machines/ResourceLock.h"

#include <algorithm>

std::shared_ptr<ResourceLock::Key> ResourceLock::obtainImmediate(float priority) {
  if (_keys.size() >= _maxKeys) {
    // Of equals the key held longest goes. With 1 and 2 held, a request of 1 takes over the 1,
    // while a request of 0 gets none.
    auto victim = std::min_element(_keys.begin(), _keys.end(), [](const auto& a, const auto& b) {
      return a->priority < b->priority;
    });
    if (victim == _keys.end() || (*victim)->priority > priority) return nullptr;
    auto taken = *victim;
    // Erased before the event, so acceptsKey() already refuses it for the listeners.
    _keys.erase(victim);
    taken->onInvalidated();
  }
  _keys.push_back(std::make_shared<Key>(*this, priority));
  return _keys.back();
}

int ResourceLock::obtain(Taker callback, float priority) {
  if (auto key = obtainImmediate(priority)) {
    callback(key);
    return 0;
  }
  _waiters.push_back({++_lastNumber, priority, std::move(callback)});
  return _lastNumber;
}

void ResourceLock::stopWaiting(int number) {
  std::erase_if(_waiters, [&](const Waiter& waiter) { return waiter.number == number; });
}

void ResourceLock::release(const std::shared_ptr<Key>& key) {
  std::erase(_keys, key);
  while (_keys.size() < _maxKeys && !_waiters.empty()) {
    auto next =
        std::max_element(_waiters.begin(), _waiters.end(),
                         [](const Waiter& a, const Waiter& b) { return a.priority < b.priority; });
    Waiter waiter = std::move(*next);
    // Out of the queue before the call, since the callback may itself change _waiters.
    _waiters.erase(next);
    waiter.callback(obtainImmediate(waiter.priority));
  }
}

void ResourceLock::Key::release() {
  if (lock) lock->release(shared_from_this());
}

bool ResourceLock::acceptsKey(const std::shared_ptr<Key>& key) const {
  return std::find(_keys.begin(), _keys.end(), key) != _keys.end();
}
