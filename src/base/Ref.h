#pragma once
#include <atomic>
#include <stdexcept>
#include <type_traits>
#include <utility>

class ClassInfo;
class Object;

// Tells everyone who refers to an object whether it is still there. Counted from any thread, ended
// on the main one.
struct Life {
  Object* object;
  std::atomic<uint32_t> count;
  Object* twin = nullptr;  // while a tree is copied: what this object became there
};

// Whatever references, callbacks and names can reach: nodes, components, states, rows.
class Object {
 public:
  Object() = default;
  Object(const Object&) {}
  Object& operator=(const Object&) { return *this; }
  virtual ~Object() { endLife(); }

  static const ClassInfo& Info();
  virtual const ClassInfo& info() const { return Info(); }  // DESCRIBED gives each class its own
  virtual std::string whereabouts() const { return {}; }    // follows its class in the log
  Life& life();
  bool living() const { return !_ended; }

 protected:
  // From here on references test as none, and callbacks made with later() do nothing.
  void endLife();
  void beginLife() { _ended = false; }  // another one: what was made in the last stays dead

 private:
  friend class Node;
  void setTwin(Object* twin) const {
    if (_life) _life->twin = twin;
  }

  Life* _life = nullptr;
  bool _ended = false;
};

struct DeadReference : std::runtime_error {
  using runtime_error::runtime_error;
};
[[noreturn]] void throwDeadReference(const char* type);

// Holds on to an object's life, not to the object itself.
class Hold {
 public:
  Hold() = default;
  explicit Hold(Object* object);
  Hold(const Hold& other) : _life(other._life) {
    if (_life) _life->count.fetch_add(1, std::memory_order_relaxed);
  }
  Hold(Hold&& other) noexcept : _life(std::exchange(other._life, nullptr)) {}
  Hold& operator=(Hold other) noexcept {
    std::swap(_life, other._life);
    return *this;
  }
  ~Hold() {
    if (_life && _life->count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete _life;
  }
  Object* object() const { return _life ? _life->object : nullptr; }
  bool empty() const { return !_life; }  // never pointed at anything
  bool gone() const { return _life && !_life->object; }
  Object* twin() const { return _life ? _life->twin : nullptr; }

 private:
  Life* _life = nullptr;
};

// A pointer for fields and captures: tests as none once its target is gone.
template <class T>
class Ref {
 public:
  using Target = T;
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* target) : _target(target), _hold(asObject(target)) {}
  Ref(T& target) : Ref(&target) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> Ref(const Ref<U>& other)
      : Ref(static_cast<T*>(other.get())) {}

  T* get() const { return _hold.object() ? _target : nullptr; }
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!_hold.object()) throwDeadReference(__PRETTY_FUNCTION__);
    return *_target;
  }
  explicit operator bool() const { return get(); }
  // After a tree was copied: what pointed into the source points to the same place in the copy.
  void followCopy() {
    if (Object* twin = _hold.twin()) {
      auto offset =
          reinterpret_cast<const char*>(_target) - reinterpret_cast<const char*>(_hold.object());
      _target = reinterpret_cast<T*>(reinterpret_cast<char*>(twin) + offset);
      _hold = Hold(twin);
    }
  }
  bool operator==(const Ref& other) const { return get() == other.get(); }
  bool operator==(const T* other) const { return get() == other; }
  bool operator==(std::nullptr_t) const { return !get(); }

 private:
  static Object* asObject(T* target) {
    if constexpr (std::is_base_of_v<Object, std::remove_const_t<T>>)
      return const_cast<std::remove_const_t<T>*>(target);
    else
      return dynamic_cast<Object*>(target);  // an interface
  }

  T* _target = nullptr;
  Hold _hold;
};
