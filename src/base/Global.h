#pragma once
#include <functional>
#include <new>
#include <utility>

[[noreturn]] void throwDeadReference(const char* type);

// State of the whole process that outlives scene loads: static inline Global<int> Count{3}. It is
// never destroyed, since threads may still read it when the process ends, and ResetAll() gives
// every test a fresh start.
class GlobalState {
 public:
  static void ResetAll();

 protected:
  GlobalState();
  virtual void reset() = 0;

 private:
  GlobalState* _next;
};

template <class T>
class Global : GlobalState {
 public:
  Global() : Global([] { return T(); }, 0) {}
  Global(T first) : Global([first = std::move(first)] { return first; }, 0) {}
  ~Global() {}

  T& get() { return _value; }
  // A reference or shared pointer is looked through, so that Game::Me->name() says
  // what it means; none throws.
  decltype(auto) operator->() {
    if constexpr (requires { _value.operator->(); }) {
      if (!_value) throwDeadReference(__PRETTY_FUNCTION__);
      return (_value);
    } else {
      return &_value;
    }
  }
  explicit operator bool() requires requires(T& t) { t.operator->(); }
  { return bool(_value); }
  T& operator*() { return _value; }
  operator T&() { return _value; }
  T& operator=(T value) { return _value = std::move(value); }
  template <class... Args>
  decltype(auto) operator()(Args&&... args) {
    return _value(std::forward<Args>(args)...);
  }

 private:
  Global(std::function<T()> first, int) : _first(*new std::function<T()>(std::move(first))) {
    new (&_value) T(_first());
  }
  void reset() override {
    _value.~T();
    new (&_value) T(_first());
  }

  union {
    T _value;
  };
  std::function<T()>& _first;  // leaked on purpose
};
