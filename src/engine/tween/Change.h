#pragma once
#include "base/Event.h"
#include "engine/tween/Playback.h"

// Anchors of both corners.
struct Sides {
  Vector min, max;
};
inline Sides operator+(const Sides& a, const Sides& b) { return {a.min + b.min, a.max + b.max}; }
inline Sides operator-(const Sides& a, const Sides& b) { return {a.min - b.min, a.max - b.max}; }
inline Sides operator*(const Sides& a, double f) { return {a.min * float(f), a.max * float(f)}; }
inline Colour operator+(Colour a, Colour b) { return {a.r + b.r, a.g + b.g, a.b + b.b, a.a + b.a}; }
inline Colour operator-(Colour a, Colour b) { return {a.r - b.r, a.g - b.g, a.b - b.b, a.a - b.a}; }
inline Colour operator*(Colour a, double f) {
  return {float(a.r * f), float(a.g * f), float(a.b * f), float(a.a * f)};
}

inline double size(double d) { return std::abs(d); }
inline double size(Vector v) { return v.length(); }
inline double size(const Sides& s) { return std::hypot(s.min.length(), s.max.length()); }
inline double size(Colour c) { return std::sqrt(c.r * c.r + c.g * c.g + c.b * c.b + c.a * c.a); }

inline double rounded(double d) { return std::round(d); }
inline Vector rounded(Vector v) { return {std::round(v.x), std::round(v.y), std::round(v.z)}; }
inline Sides rounded(const Sides& s) { return s; }
inline Colour rounded(Colour c) { return c; }

// One value of one target on its way.
struct OneTween : Playback {
  Hold target;
  bool tied = false;  // ends with the target
  bool relative = false, reversed = false, whole = false;
  float speed = 0;  // units per second; 0: the length is given

  void tie(Object* object) {
    target = Hold(object);
    tied = true;
  }
  bool gone() const override { return tied && !target.object(); }
  bool moves() const override { return !stopped && !gone(); }
  bool drop(const Object* object) override;
  Object* whose() const override { return target.object(); }
  void measure() override;
  void show(int pass, double time, bool actions) override;

  virtual void showShare(double share) = 0;  // of the way; may leave 0 to 1
  virtual double distance() = 0;             // of the whole way
  virtual void turnRound() {}                // after from() or by(): shows the new start value
};

template <class V>
struct Change : OneTween {
  V given{}, first{}, last{};

  virtual V read() = 0;
  virtual void write(const V& value) = 0;

  void begin() override {
    if (reversed || gone()) return;  // from() knows both ends
    first = read();
    last = relative ? V(first + given) : given;
  }
  void showShare(double share) override {
    V value = share == 0 ? first : share == 1 ? last : V(first + (last - first) * share);
    write(whole ? rounded(value) : value);
  }
  double distance() override {
    if (gone()) return 0;
    return size(reversed ? V(last - first) : relative ? given : V(given - read()));
  }
  void turnRound() override {
    if (!reversed || gone()) return;
    if (!_turned) last = read();
    _turned = true;
    first = relative ? V(last + given) : given;
    write(first);
  }
  void again(bool carryOn) override {
    OneTween::again(carryOn);
    if (!carryOn) return;
    given = last - first;
    relative = true;
    reversed = false;
  }

 private:
  bool _turned = false;
};

// A value that a node or component has.
template <class T, class V>
struct Property : Change<V> {
  V (*get)(T&);
  void (*set)(T&, const V&);

  V read() override { return get(static_cast<T&>(*this->target.object())); }
  void write(const V& value) override { set(static_cast<T&>(*this->target.object()), value); }
};

// A value that is only handed on.
template <class V>
struct Count : Change<V> {
  V from{};
  std::function<void(V)> step;

  V read() override { return from; }
  void write(const V& value) override {
    try {
      step(value);
    } catch (...) {
      logCaught(this->whose());
      this->stop();
    }
  }
  void again(bool carryOn) override {
    if (carryOn) from = this->last;
    Change<V>::again(carryOn);
  }
};

template <class Made>
Tween started(std::shared_ptr<Made> made, float seconds) {
  made->length = std::max(0.0f, seconds);
  made->list();
  return Tween(std::move(made));
}

template <class T, class V>
Tween change(const Ref<T>& target, std::type_identity_t<V> to, float seconds, V (*get)(T&),
             void (*set)(T&, const V&)) {
  auto made = std::make_shared<Property<T, V>>();
  made->tie(target.get());
  made->given = to;
  made->get = get;
  made->set = set;
  return started(std::move(made), seconds);
}
