#pragma once
#include <functional>

#include "base/Event.h"
#include "base/Ref.h"
#include "engine/names/Described.h"
#include "engine/scene/Timer.h"

class Node;
class Painter;
struct TouchEvent;

// Behaviour of a node. A component works from its construction on: it may be called before create()
// and while hidden.
class Component : public Object {
  DESCRIBED(Component, Object)
 public:
  bool enabled = true;  // false: no frame(), not drawn, not touched, not hit

  Node& node() const { return *_node; }
  std::string whereabouts() const override;

  // In this order.
  virtual void create() {}     // once, when the node is first shown; the whole tree exists by then
  virtual void shown() {}      // after create() and every time the node is shown again
  virtual void start() {}      // once, laid out, before the node is first drawn
  virtual void frame() {}      // from the frame after start() on, while shown
  virtual void hidden() {}     // every time the node is hidden, and before destroyed()
  virtual void destroyed() {}  // once, only when create() has run; must not count on any other node

  virtual bool touch(const TouchEvent&) { return false; }  // true: the parent does not get it
  virtual void draw(Painter&) {}     // every frame, after the components before it
  virtual void resized() {}          // the node's rectangle has another size
  virtual void childrenChanged() {}  // one came, went, was shown, hidden, moved or resized

  Timer after(float seconds, std::function<void()> run);  // both end with the component
  Timer every(float seconds, std::function<void()> run);

 private:
  friend Node;
  friend class Scene;
  friend class TemplateReader;
  friend void destroy(Component* component);
  Node* _node = nullptr;
  uint32_t _born = 0;  // order of creation, 0 before
  bool _seen = false;  // between shown() and hidden()
  bool _started = false;
  bool _waits = false;  // in the list of those to start
  bool _dying = false;
};
