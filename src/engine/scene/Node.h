#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Vector.h"
#include "engine/scene/Component.h"
#include "engine/scene/NamedCall.h"

// When a node changes its parent: its placement numbers, or its place as seen.
enum class Keep { Local, World };

// A named place in the scene tree. It owns its children and its components. An interface element
// also has a rectangle.
class Node final : public Object {
  DESCRIBED(Node, Object)
 public:
  std::string name;

  static Node& Make(std::string name, Node* parent = nullptr);
  // Of any live node; bears its name plus "(Clone)". "before" runs when the tree
  // exists and no create() has.
  Node* copy(Node* parent = nullptr, const std::function<void(Node&)>& before = {}) const;

  Node* parent() const { return _parent; }
  const std::vector<Node*>& children() const { return _children; }
  size_t count() const { return _children.size(); }
  Node* child(size_t index) const { return index < _children.size() ? _children[index] : nullptr; }
  size_t index() const;
  void setParent(Node* parent, Keep keep = Keep::Local);  // becomes the last child; none: a root
  void setIndex(size_t index);
  void toFirst() { setIndex(0); }
  void toLast() { setIndex(size_t(-1)); }
  void detachChildren();                   // they are roots at once
  bool below(const Node& ancestor) const;  // or the same
  std::string path() const;                // "Game/canvas/panel", for messages

  void show(bool on = true);
  void hide() { show(false); }
  bool shown() const { return _shown; }  // its own flag and those of all ancestors
  bool ownShown() const { return _ownShown; }
  bool dying() const { return _dying; }  // it or an ancestor was destroyed in this frame

  int layer() const { return _layer; }
  void setLayer(int layer);  // render layer 0 to 31 of the whole tree

  // Components, by class or interface.
  template <class T>
  T& add() {
    T* part = new T;
    addComponent(*part);
    return *part;
  }
  void addComponent(Component& part);  // owned from here on, created at once when the node is shown
  void remove(Component& part);        // at once; destroy() is what the game calls
  const std::vector<Component*>& components() const { return _components; }
  template <class T>
  T* get() const {
    for (Component* part : _components)
      if (T* found = as<T>(part)) return found;
    return nullptr;
  }
  template <class T>
  T& need() const {  // get() for one that must be there: throws when it is not
    if (T* found = get<T>()) return *found;
    throwMissing(Registry::compilerName<T>());
  }
  template <class T>
  T& getOrAdd() {
    T* found = get<T>();
    return found ? *found : add<T>();
  }
  template <class T>
  T* below() const {  // on this node or a descendant, depth first, past nodes hidden below it
    if (T* found = get<T>()) return found;
    for (Node* child : _children)
      if (child->_ownShown)
        if (T* found = child->below<T>()) return found;
    return nullptr;
  }
  template <class T>
  std::vector<T*> allBelow() const {
    std::vector<T*> found;
    collect(found);
    return found;
  }
  template <class T>
  T* above() const {  // the nearest here or on an ancestor, shown or not
    for (const Node* node = this; node; node = node->_parent)
      if (T* found = node->get<T>()) return found;
    return nullptr;
  }
  // A descendant by child names, shown or not; "" is the node itself.
  Node* find(std::string_view path) const;
  // Calls it wherever it exists, here and on shown descendants.
  void send(std::string_view operation);
  bool touch(const TouchEvent& event);  // hands it to the components of this node only

  void end();  // at once, parents first; destroy() is what the game calls

  // Placement in the parent's space and in the world.
  Vector position() const;
  Vector angles() const { return _rotation.angles(); }
  Rotation rotation() const { return _rotation; }
  Vector scale() const { return _scale; }
  void setPosition(Vector position);
  void setAngles(Vector degrees) { setRotation(Rotation::Angles(degrees)); }
  void setRotation(Rotation rotation);
  void setScale(Vector scale);
  void setScale(float factor) { setScale(Vector{factor, factor, factor}); }
  Vector worldPosition() const { return matrix().position(); }
  Vector worldAngles() const { return matrix().rotation().angles(); }
  Vector worldScale() const { return matrix().scale(); }
  void setWorldPosition(Vector position);
  void setWorldAngles(Vector degrees);
  void setWorldRotation(Rotation rotation);
  void move(Vector by) { setWorldPosition(worldPosition() + by); }
  void lookAt(Vector point, Vector up = {0, 1, 0});  // turns the z axis to the point

  const Matrix& matrix() const;  // from this node's space into the world
  Vector toWorld(Vector point) const { return matrix().point(point); }
  Vector toLocal(Vector point) const { return matrix().inverse().point(point); }
  Vector directionToWorld(Vector direction) const { return matrix().direction(direction); }
  Vector right() const { return directionToWorld({1, 0, 0}).normalised(); }
  Vector up() const { return directionToWorld({0, 1, 0}).normalised(); }
  Vector forward() const { return directionToWorld({0, 0, 1}).normalised(); }
  uint32_t moves() const {  // another number whenever the matrix became another
    matrix();
    return _moves;
  }

  // Rectangle of an interface element: size = (anchors max - min) x parent size + size delta; its
  // pivot lies at that point of the anchors' rectangle, moved by the anchored position.
  bool isElement() const { return _element != nullptr; }
  void makeElement();
  Vector anchorMin() const;
  Vector anchorMax() const;
  Vector pivot() const;
  Vector sizeDelta() const;
  Vector anchored() const;
  void setAnchors(Vector min, Vector max);
  void setPivot(Vector pivot);  // alone it moves the rectangle
  void setSizeDelta(Vector size);
  void setAnchored(Vector position);
  float width() const { return rect().width; }
  float height() const { return rect().height; }
  // In its own space: from -pivot x size to (1 - pivot) x size.
  Rect rect() const;
  void setSize(Vector size);            // sets the size delta so that the result has this size
  std::vector<Vector> corners() const;  // in the world, from the lower left clockwise
  // Of the rectangle, in the world; of a plain node its position.
  Vector centre() const;

  // Through the camera that draws it; in pixels of the screen.
  Vector toScreen(Vector worldPoint) const;
  Vector toScreen() const { return toScreen(centre()); }
  // On its plane; none when that is seen from the side.
  std::optional<Vector> localAt(Vector screenPoint) const;

 private:
  struct Element;
  friend class Scene;
  friend class Template;
  friend class TemplateReader;
  friend void destroy(Node* node);
  friend void destroy(Component* component);

  Node();
  ~Node() override;

  template <class T>
  static T* as(Component* part) {
    if constexpr (std::is_same_v<T, Component>)
      return part;
    else if constexpr (requires { T::Info(); })
      return isA(*part, T::Info()) ? static_cast<T*>(part) : nullptr;
    else
      return dynamic_cast<T*>(part);  // an interface
  }
  [[noreturn]] void throwMissing(std::string_view component) const;
  static bool isA(const Component& part, const ClassInfo& wanted);
  template <class T>
  void collect(std::vector<T*>& found) const {
    for (Component* part : _components)
      if (T* match = as<T>(part)) found.push_back(match);
    for (Node* child : _children)
      if (child->_ownShown) child->collect(found);
  }

  Node* copyTree() const;
  void copyFields(const Component& source, Component& target) const;
  void followCopies(const Node& source);
  void bind(const EventBinding& binding);
  void attach(Node* parent);  // without waking
  void detach();
  void setLive(bool live);
  void setDying(bool dying);
  void wake();  // creates and shows what is here and below, when it is to be shown
  void sleep();
  void moved();  // the matrix is out of date, here and below
  void fit();    // takes the size that the parent and the anchors give
  void tellParent();
  static void finish(Component& part);

  Node* _parent = nullptr;
  std::vector<Node*> _children;
  std::vector<Component*> _components;
  std::vector<EventBinding> _bindings;  // events bound by the template, made anew in copies
  std::unique_ptr<Element> _element;

  Vector _position;
  Vector _scale{1, 1, 1};
  Rotation _rotation;
  mutable Matrix _matrix;
  mutable uint32_t _moves = 0;
  mutable bool _placed = false;  // the matrix is up to date
  int8_t _layer = 0;
  bool _ownShown = true, _shown = false;
  bool _destroyed = false, _dying = false;
  bool _live = false;  // part of the scene; templates are trees that are not
};

// Takes effect at the end of the frame. Until then the node works and is found, but is no longer
// laid out, drawn or touched; a second call changes nothing.
void destroy(Node* node);
void destroy(Component* component);
inline void destroy(Node& node) { destroy(&node); }
template <class T>
void destroy(const Ref<T>& target) {
  destroy(target.get());
}
