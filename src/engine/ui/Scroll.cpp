#include "engine/ui/Scroll.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/Clock.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/TouchEvent.h"

static constexpr float springSeconds = 0.25f, refillSeconds = 0.1f;
static constexpr float slowing = 0.135f;    // what is left of the speed after a second
static constexpr float stillSpeed = 20;     // below it stands
static constexpr float heldSpeed = 150;     // below it a tap means the item
static constexpr float pullBeyond = 0.45f;  // how much of a movement is left beyond the bounds

void Scroll::describe(Class<Scroll>& c) {
  c.field("content", &Scroll::content)
      .field("horizontal", &Scroll::horizontal)
      .field("vertical", &Scroll::vertical);
  c.field("sensitivity", &Scroll::sensitivity).property("normalised", &Scroll::normalised);
}

static Rect contentRect(const Node& content) {  // in the viewport
  Rect rect = content.rect();
  Vector at = content.position(), scale = content.scale();
  return {at.x + rect.x * scale.x, at.y + rect.y * scale.y, rect.width * scale.x,
          rect.height * scale.y};
}

Vector Scroll::normalised() const {
  if (!content) return {};
  const Rect inner = contentRect(*content), outer = content->parent()->rect();
  auto share = [](float before, float free) {
    return free > 0 ? std::clamp(before / free, 0.0f, 1.0f) : 0.0f;
  };
  return {share(outer.x - inner.x, inner.width - outer.width),
          share(outer.y - inner.y, inner.height - outer.height)};
}

void Scroll::setNormalised(Vector place) {
  if (!content) return;
  stop();
  Rect inner = contentRect(*content), outer = content->parent()->rect();
  Vector free{inner.width - outer.width, inner.height - outer.height};
  const float left = outer.x - std::max(0.0f, free.x) * place.x;
  const float bottom = outer.y - std::max(0.0f, free.y) * place.y;
  moveBy(allowed({left - inner.x, bottom - inner.y}));
}

Scroll::Beyond Scroll::beyond() const {
  if (!content) return {};
  const Rect inner = contentRect(*content), outer = content->parent()->rect();
  return {std::max(0.0f, inner.top() - outer.top()), std::max(0.0f, outer.y - inner.y),
          std::max(0.0f, outer.x - inner.x), std::max(0.0f, inner.right() - outer.right())};
}

// Unless a finger holds it, or it lies inside its bounds.
void Scroll::springBack() {
  if (_holder) return;
  const Vector over = excess();
  if (over == Vector()) return;
  _speed = {};
  _spring = 0;
  _sprungFrom = over;
}

void Scroll::stop() {
  _speed = {};
  _spring = -1;
}

bool Scroll::glides() const { return !_holder && _speed.length() > heldSpeed; }

// The finger that holds it may lift before it is shown again, and then nobody tells.
void Scroll::hidden() {
  stop();
  _holder.reset();
}

Vector Scroll::allowed(Vector by) const { return {horizontal ? by.x : 0, vertical ? by.y : 0}; }
void Scroll::moveBy(Vector by) { content->setAnchored(content->anchored() + by); }

Vector Scroll::inViewport(Vector screenPoint) const {
  return content->parent()->localAt(screenPoint).value_or(Vector());
}

// Content smaller than the viewport lies at its left and upper edges.
Vector Scroll::excess() const {
  Rect inner = contentRect(*content), outer = content->parent()->rect();
  Vector over;
  if (inner.width <= outer.width || inner.x > outer.x)
    over.x = inner.x - outer.x;
  else if (inner.right() < outer.right())
    over.x = inner.right() - outer.right();
  if (inner.height <= outer.height && content->pivot().y == 0)  // it grows upwards, like a chat
    over.y = inner.y - outer.y;
  else if (inner.height <= outer.height || inner.top() < outer.top())
    over.y = inner.top() - outer.top();
  else if (inner.y > outer.y)
    over.y = inner.y - outer.y;
  return allowed(over);
}

bool Scroll::touch(const TouchEvent& event) {
  if (!content || !content->parent()) return false;
  switch (event.kind) {
    case TouchEvent::Down:
      stop();  // a finger holds what glides
      return true;
    case TouchEvent::Up:
    case TouchEvent::Click:
      springBack();
      return true;
    case TouchEvent::DragBegin:
      stop();
      _holder = event.finger;
      _wanted = {};
      _finger = inViewport(event.at);
      return true;
    case TouchEvent::Drag: {
      if (_holder != event.finger) return true;
      Vector at = inViewport(event.at), by = allowed(at - _finger), over = excess();
      _finger = at;
      _wanted += by;
      if (over.x * by.x > 0) by.x *= pullBeyond;
      if (over.y * by.y > 0) by.y *= pullBeyond;
      moveBy(by);
      return true;
    }
    case TouchEvent::DragEnd:
      if (_holder != event.finger) return true;
      _holder.reset();
      springBack();
      return true;
    case TouchEvent::Wheel:
      stop();
      moveBy(allowed(vertical ? Vector{0, -event.wheel * sensitivity}
                              : Vector{event.wheel * sensitivity, 0}));
      moveBy(-excess());
      return true;
  }
  return false;
}

void Scroll::frame() {
  float seconds = Clock::App().frame;
  if (!content || seconds <= 0) return;
  // What is left of a list that got shorter, or whose window grew, could lie unseen above the
  // window. One that is only filled anew is whole again by then.
  const Node& window = *content->parent();
  const float extent = content->width() - window.width() + content->height() - window.height();
  if (extent < std::exchange(_extent, extent)) after(refillSeconds, [this] { springBack(); });
  if (_holder) {
    _speed = mix(_speed, _wanted / seconds, std::min(1.0f, seconds * 15));
    _wanted = {};
    return;
  }
  if (_spring >= 0) {
    _spring = std::min(_spring + seconds, springSeconds);
    float left = 1 - _spring / springSeconds;
    moveBy(_sprungFrom * (left * left) - excess());
    if (_spring == springSeconds) _spring = -1;
    return;
  }
  if (_speed.length() < stillSpeed) return stop();
  moveBy(_speed * seconds);
  _speed *= std::pow(slowing, seconds);
  springBack();  // what flies past its end
}
