#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "base/Ref.h"

// Logs the exception that is being handled, with the class and the place of whose step, handler or
// timer it ended. One that comes in every frame is told once a minute.
void logCaught(Object* whose = nullptr);

// What an event remembers of one handler, without its arguments.
struct Listener {
  explicit Listener(Object* object) : owner(object) {}
  bool ended() const { return over || owner.gone(); }
  Hold owner;
  bool over = false;
  bool bound = false;  // by a template
};

// Ends its handler when it goes or gets another one assigned.
class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::shared_ptr<Listener> listener) : _listener(std::move(listener)) {}
  Subscription(Subscription&&) = default;
  Subscription& operator=(Subscription&& other) noexcept {
    end();
    _listener = std::move(other._listener);
    return *this;
  }
  ~Subscription() { end(); }
  void end() {
    if (_listener) _listener->over = true;
    _listener = nullptr;
  }
  explicit operator bool() const { return _listener && !_listener->ended(); }

 private:
  std::shared_ptr<Listener> _listener;
};

// Raised by calling it. Handlers run at once, in the order added: those that were there when the
// raise began, except the ones that ended meanwhile. One that throws is logged and ends alone.
template <class... Args>
class Event {
 public:
  using Handler = std::function<void(Args...)>;

  Event() = default;
  Event(const Event&) {}  // a copied component starts without listeners
  Event& operator=(const Event&) { return *this; }

  // The handler ends with the Subscription, and at the latest with its
  // owner (a component, a state).
  Subscription add(Object* owner, Handler handler) {
    return Subscription(insert(owner, std::move(handler), false));
  }
  Subscription add(Handler handler) { return add(nullptr, std::move(handler)); }
  // Without a Subscription to keep: ends with its owner alone.
  void listen(Object* owner, Handler handler) { insert(owner, std::move(handler), false); }
  // For templates: runs before all handlers added by code.
  void bind(Object* owner, Handler handler) { insert(owner, std::move(handler), true); }

  bool any() const {
    if (_handlers)
      for (const auto& entry : *_handlers)
        if (!entry->ended()) return true;
    return false;
  }
  void clear() { _handlers = nullptr; }

  void operator()(Args... args) const {
    auto handlers = _handlers;  // whoever adds meanwhile writes into a copy
    if (!handlers) return;
    for (const auto& entry : *handlers) {
      if (entry->ended()) continue;
      try {
        entry->run(args...);
      } catch (...) {
        logCaught(entry->owner.object());
      }
    }
  }

 private:
  struct Entry : Listener {
    Entry(Object* owner, Handler handler) : Listener(owner), run(std::move(handler)) {}
    Handler run;
  };
  using Entries = std::vector<std::shared_ptr<Entry>>;

  std::shared_ptr<Listener> insert(Object* owner, Handler handler, bool bound) {
    auto entry = std::make_shared<Entry>(owner, std::move(handler));
    entry->bound = bound;
    if (!_handlers)
      _handlers = std::make_shared<Entries>();
    else if (_handlers.use_count() > 1)
      _handlers = std::make_shared<Entries>(*_handlers);
    std::erase_if(*_handlers, [](const auto& old) { return old->ended(); });
    auto place = _handlers->end();
    if (bound)
      place = std::find_if(_handlers->begin(), place, [](const auto& old) { return !old->bound; });
    _handlers->insert(place, entry);
    return entry;
  }

  std::shared_ptr<Entries> _handlers;
};

// For anything that runs later: does nothing once the component is gone or the state has been left.
template <class F>
auto later(Object* owner, F f) {
  return [hold = Hold(owner), f = std::move(f)](auto&&... args) mutable {
    if (hold.object()) f(std::forward<decltype(args)>(args)...);
  };
}

// For the few that must run even then: keeps a state (never a component) alive.
template <class State, class F>
auto always(State* state, F f) {
  return [keep = state->shared_from_this(), f = std::move(f)](auto&&... args) mutable {
    f(std::forward<decltype(args)>(args)...);
  };
}
