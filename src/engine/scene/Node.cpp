/*
 * Keeps the tree of nodes: it builds, shows, copies, places and ends them and calls their
 * components along the way. attach() hands the live and dying flags down, and wake() and sleep()
 * walk the subtree to create, show and hide components. Placement is lazy: setters mark a subtree
 * through moved(), and matrix() computes when asked. Sizes of elements run the other way, at once,
 * from parent to child through fit(). destroy() only marks and tells Scene, while remove() and
 * end() call the last steps and free the memory.
 */
#include "engine/scene/Node.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Scene.h"

// The rectangle of an interface element. The size is what the others come to.
struct Node::Element {
  Vector anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f}, sizeDelta{100, 100},
      anchored;
  // Kept up to date by fit(); the setters change the other values and never this one directly.
  Vector size;
};

static Vector flat(Vector v) { return {v.x, v.y, 0}; }

// What a component's step throws ends that step alone.
template <class Step>
static void guarded(Object* whose, Step step) {
  try {
    step();
  } catch (...) {
    logCaught(whose);
  }
}

void Node::describe(Class<Node>& c) {
  c.field("name", &Node::name);
  c.property("position", &Node::position, &Node::setPosition)
      .property("angles", &Node::angles, &Node::setAngles);
  // The cast picks the overload of setScale() that takes a Vector.
  c.property("scale", &Node::scale, static_cast<void (Node::*)(Vector)>(&Node::setScale));
  c.property("shown", &Node::ownShown, &Node::show)
      .property("layer", &Node::layer, &Node::setLayer);
}

Node::Node() = default;
// Calls neither hidden() nor destroyed(); end() has done that before it deletes the node.
Node::~Node() {
  for (Component* part : _components) delete part;
  for (Node* child : _children) delete child;
}

Node& Node::Make(std::string name, Node* parent) {
  Node* node = new Node;
  node->name = std::move(name);
  // Comes before wake(), which does nothing for a node that is not live or whose parent is hidden.
  node->attach(parent);
  node->wake();
  return *node;
}

// --- The tree ---

size_t Node::index() const {
  const auto& siblings = _parent ? _parent->_children : Scene::Roots();
  return size_t(std::find(siblings.begin(), siblings.end(), this) - siblings.begin());
}

void Node::attach(Node* parent) {
  _parent = parent;
  if (parent) {
    parent->_children.push_back(this);
    setLive(parent->_live);
    setDying(_destroyed || parent->_dying);
  } else {
    Scene::addRoot(*this);
    setLive(true);
    // A node taken out from under a dying parent lives on, unless it was destroyed itself.
    setDying(_destroyed);
  }
  _placed = true;  // or moved() would stop right here
  moved();
  fit();
  tellParent();
}

void Node::detach() {
  if (!_parent) return Scene::removeRoot(*this);
  std::erase(_parent->_children, this);
  // After the node has left the list, so that the parent sees the new state, but before _parent is
  // cleared, which tellParent() needs.
  tellParent();
  _parent = nullptr;
}

void Node::setParent(Node* parent, Keep keep) {
  // A node counts as below itself, so this also refuses the node as its own parent. A cycle would
  // make the walks up and down the tree endless.
  if (parent && parent->below(*this))
    throw std::runtime_error(path() + " cannot move below itself");
  // Copied before the move, since matrix() and rect() depend on the parent.
  Matrix seen = matrix();
  Vector size = rect().size();
  detach();
  attach(parent);
  if (keep == Keep::World) {
    // Without turns or scales, a node seen at x = 15 under a parent at x = 10 gets the local x =
    // 5.
    Matrix local = parent ? parent->matrix().inverse() * seen : seen;
    setPosition(local.position());
    setRotation(local.rotation());
    setScale(local.scale());
    // Anchors that stretch with the parent would give another size under the new one.
    if (isElement()) setSize(size);
  }
  // wake() returns at once for a node that is shown already, so one that comes under a hidden
  // parent has to be put to sleep here.
  if (_shown && parent && !parent->_shown) sleep();
  wake();
}

void Node::setIndex(size_t index) {
  auto& siblings = _parent ? _parent->_children : const_cast<std::vector<Node*>&>(Scene::Roots());
  auto here = std::find(siblings.begin(), siblings.end(), this);
  // Too large an index means the last place. The rotation keeps the order of the others: A moved
  // to 2 in A B C D gives B C A D.
  auto there = siblings.begin() + long(std::min(index, siblings.size() - 1));
  if (here < there)
    std::rotate(here, here + 1, there + 1);
  else
    std::rotate(there, here, here + 1);
  tellParent();
}

void Node::detachChildren() {
  // Works on a copy, because setParent() takes each child out of _children.
  for (Node* child : std::vector(_children)) child->setParent(nullptr);
}

bool Node::below(const Node& ancestor) const {
  for (const Node* node = this; node; node = node->_parent)
    if (node == &ancestor) return true;
  return false;
}

std::string Node::path() const { return _parent ? _parent->path() + "/" + name : name; }

Node* Node::find(std::string_view path) const {
  if (path.empty()) return const_cast<Node*>(this);
  size_t slash = path.find('/');
  std::string_view first = path.substr(0, slash);
  for (Node* child : _children) {
    if (child->name != first) continue;
    Node* found = slash == path.npos ? child : child->find(path.substr(slash + 1));
    // Several children may share a name; when the rest of the path is not below this one, the next
    // is tried.
    if (found) return found;
  }
  return nullptr;
}

// Both flags are kept in every node, since they are asked far more often than they change.
void Node::setLive(bool live) {
  if (_live == live) return;
  _live = live;
  for (Node* child : _children) child->setLive(live);
}

void Node::setDying(bool dying) {
  if (_dying == dying) return;
  _dying = dying;
  // A child that was destroyed itself stays dying even when its parent no longer is.
  for (Node* child : _children) child->setDying(dying || child->_destroyed);
}

void Node::setLayer(int layer) {
  _layer = int8_t(layer);
  for (Node* child : _children) child->setLayer(layer);
}

// --- Showing and hiding ---

void Node::show(bool on) {
  if (_ownShown == on) return;
  _ownShown = on;
  if (on)
    wake();
  else
    sleep();
  tellParent();
}

void Node::wake() {
  // A node is shown when it and all its ancestors want to be and the tree is live. Since each
  // parent keeps its own _shown, looking one step up is enough.
  if (_shown || !_ownShown || !_live || (_parent && !_parent->_shown)) return;
  _shown = true;
  const auto parts = _components;  // one may add others, which are created at once
  for (Component* part : parts) {
    // Created in an earlier showing; create() must not run twice. All components are created
    // before the first shown(), so that one can rely on the others.
    if (part->_born) continue;
    Scene::created(*part);
    guarded(part, [&] { part->create(); });
  }
  for (Component* part : parts) {
    // A component may have hidden the node again in its step, and the rest must then not hear
    // shown().
    if (!_shown) return;
    if (part->_seen) continue;
    part->_seen = true;
    Scene::waiting(*part);
    guarded(part, [&] { part->shown(); });
  }
  for (Node* child : std::vector(_children)) child->wake();  // one may move among the others
}

void Node::sleep() {
  if (!_shown) return;
  _shown = false;
  for (Component* part : std::vector(_components))
    if (std::exchange(part->_seen, false)) guarded(part, [&] { part->hidden(); });
  for (Node* child : std::vector(_children)) child->sleep();
}

void Node::tellParent() {
  if (!_parent || !_parent->_live || _parent->_dying) return;
  for (Component* part : _parent->_components) part->childrenChanged();
}

// --- Components ---

void Node::addComponent(Component& part) {
  part._node = this;
  _components.push_back(&part);
  // On a hidden node the component waits, and the next wake() creates and shows it.
  if (!_shown) return;
  Scene::created(part);
  guarded(&part, [&] { part.create(); });
  if (!_shown) return;
  part._seen = true;
  Scene::waiting(part);
  guarded(&part, [&] { part.shown(); });
}

void Node::throwMissing(std::string_view component) const {
  throw DeadReference(path() + " has no " + std::string(component));
}

bool Node::isA(const Component& part, const ClassInfo& wanted) { return part.info().is(wanted); }

void Node::send(std::string_view name) {
  for (Component* part : std::vector(_components))
    if (const Operation* operation = part->info().operation(name))
      guarded(part, [&] { operation->call(part, {}); });
  // Hidden children are passed over with all that is below them, but the node the call starts from
  // is not checked.
  for (Node* child : std::vector(_children))
    if (child->_ownShown) child->send(name);
}

bool Node::touch(const TouchEvent& event) {
  bool taken = false;
  for (Component* part : std::vector(_components))
    if (part->enabled && !part->_dying) guarded(part, [&] { taken |= part->touch(event); });
  return taken;
}

// --- Copies ---

Node* Node::copy(Node* parent, const std::function<void(Node&)>& before) const {
  Node* made = copyTree();
  made->followCopies(*this);
  made->name += "(Clone)";
  made->attach(parent);
  // The copy stands in the tree with its references turned, but no create() has run yet, so
  // `before` can still set it up.
  if (before) before(*made);
  made->wake();
  return made;
}

// Remembers in each object what it became, so that references can be turned afterwards.
Node* Node::copyTree() const {
  Node* made = new Node;
  setTwin(made);
  made->name = name;
  made->_layer = _layer;
  made->_ownShown = _ownShown;
  made->_position = _position;
  made->_rotation = _rotation;
  made->_scale = _scale;
  if (_element) made->_element = std::make_unique<Element>(*_element);
  made->_components.reserve(_components.size());
  for (Component* part : _components) {
    if (part->_dying) continue;
    const ClassInfo& info = part->info();
    info.allFields();  // a class that no template has named learns here how it is made
    if (!info.make) throw std::runtime_error(info.name + " of " + path() + " cannot be copied");
    auto* twin = static_cast<Component*>(info.make());
    twin->_node = made;
    made->_components.push_back(twin);
    part->setTwin(twin);
    copyFields(*part, *twin);
  }
  made->_children.reserve(_children.size());
  for (Node* child : _children) {
    if (child->_destroyed) continue;
    Node* twin = child->copyTree();
    // Linked by hand instead of through attach(), so that neither Scene nor a component hears of
    // the copy until it is complete.
    twin->_parent = made;
    made->_children.push_back(twin);
  }
  return made;
}

void Node::copyFields(const Component& source, Component& target) const {
  for (const Field* field : source.info().allFields()) {
    // Stored fields are copied from place to place; the others have no place and go through their
    // getter and setter.
    if (field->stored())
      field->type->copy(field->place(const_cast<Component&>(source)), field->place(target));
    else
      field->set(target, field->get(source));
  }
}

// References are turned when the whole tree stands; the twins are forgotten on the way back.
void Node::followCopies(const Node& source) {
  std::function<void(const Node&)> forget = [&](const Node& node) {
    node.setTwin(nullptr);
    for (Component* part : node._components) part->setTwin(nullptr);
    for (Node* child : node._children) forget(*child);
  };
  std::function<void(Node&)> follow = [&](Node& node) {
    for (Component* part : node._components)
      for (const Field* field : part->info().allFields())
        if (field->stored() && field->type->followCopy)
          field->type->followCopy(field->place(*part));
    for (Node* child : node._children) follow(*child);
  };
  std::function<void(const Node&, Node&)> bind = [&](const Node& from, Node& to) {
    for (const EventBinding& binding : from._bindings) {
      auto part = from._components.begin() + long(binding.component);
      if ((*part)->_dying) continue;
      // Dying components were not copied, so places shift: in A, dying B, C, a binding to C at 2
      // belongs to 1 in the copy.
      auto before =
          std::count_if(from._components.begin(), part, [](Component* p) { return !p->_dying; });
      to.bind({size_t(before), binding.event, binding.calls});
    }
    // j counts only the children that were copied, since destroyed ones have no counterpart.
    for (size_t i = 0, j = 0; i < from._children.size(); ++i)
      if (!from._children[i]->_destroyed) bind(*from._children[i], *to._children[j++]);
  };
  // follow() reads the twins, so forget() has to come last.
  follow(*this);
  bind(source, *this);
  forget(source);
}

void Node::bind(const EventBinding& binding) {
  _bindings.push_back(binding);
  Component* part = _components[binding.component];
  binding.event->bind(*part, part,
                      [node = Ref<Node>(this), calls = binding.calls](const List& arguments) {
                        for (const NamedCall& call : *calls) call.run(*node, arguments);
                      });
}

// --- Placement ---

// Of an element it follows from the parent's rectangle, the anchors and the anchored position.
Vector Node::position() const {
  if (!_element) return _position;
  Vector at = _element->anchored + Vector{0, 0, _position.z};
  if (!_parent || !_parent->_element) return at;
  const Element& around = *_parent->_element;
  Vector span = _element->anchorMax - _element->anchorMin;
  // With a parent 200 wide and pivot 0.5, both anchors at 1 and anchored at -10, x is -10 + 200 *
  // (1 + 0 - 0.5) = 90.
  return at + around.size * (_element->anchorMin + span * _element->pivot - around.pivot);
}

void Node::setPosition(Vector position) {
  if (_element) {
    // Only the difference is added, so the anchors keep their part: going from 90 to 50 turns an
    // anchored x of -10 into -50.
    _element->anchored += flat(position - this->position());
    _position.z = position.z;
  } else {
    _position = position;
  }
  moved();
}

void Node::setRotation(Rotation rotation) {
  _rotation = rotation;
  moved();
}

void Node::setScale(Vector scale) {
  _scale = scale;
  moved();
}

void Node::setWorldPosition(Vector position) {
  setPosition(_parent ? _parent->toLocal(position) : position);
}
void Node::setWorldAngles(Vector degrees) { setWorldRotation(Rotation::Angles(degrees)); }
void Node::setWorldRotation(Rotation rotation) {
  setRotation(_parent ? _parent->matrix().rotation().inverse() * rotation : rotation);
}
void Node::lookAt(Vector point, Vector up) {
  setWorldRotation(Rotation::Look(point - worldPosition(), up));
}

// A node with a fresh matrix has ancestors with fresh ones; so the way down ends at the first that
// is out of date.
void Node::moved() {
  if (!_placed) return;
  _placed = false;
  for (Node* child : _children) child->moved();
}

const Matrix& Node::matrix() const {
  if (!_placed) {
    Matrix local = Matrix::Place(position(), _rotation, _scale);
    _matrix = _parent ? _parent->matrix() * local : local;
    _placed = true;
    // Counts fresh matrices and not changes: several moves between two calls of matrix() count
    // once.
    ++_moves;
  }
  return _matrix;
}

// --- Rectangles ---

void Node::makeElement() {
  if (_element) return;
  _element = std::make_unique<Element>();
  // The position carries over. With the default anchors in one point, fit() then makes the size
  // 100 by 100, whatever the parent's size.
  _element->anchored = flat(_position);
  fit();
}

Vector Node::anchorMin() const { return _element ? _element->anchorMin : Vector(); }
Vector Node::anchorMax() const { return _element ? _element->anchorMax : Vector(); }
Vector Node::pivot() const { return _element ? _element->pivot : Vector(); }
Vector Node::sizeDelta() const { return _element ? _element->sizeDelta : Vector(); }
Vector Node::anchored() const { return _element ? _element->anchored : flat(_position); }

void Node::setAnchors(Vector min, Vector max) {
  makeElement();
  _element->anchorMin = flat(min);
  _element->anchorMax = flat(max);
  moved();
  fit();
}

void Node::setPivot(Vector pivot) {
  makeElement();
  _element->pivot = flat(pivot);
  moved();
  // The size stays, but rect() starts elsewhere, so components that depend on the rectangle must
  // hear of it.
  for (Component* part : _components) part->resized();
}

void Node::setSizeDelta(Vector size) {
  makeElement();
  _element->sizeDelta = flat(size);
  fit();
}

void Node::setAnchored(Vector position) {
  makeElement();
  if (_element->anchored == flat(position)) return;
  _element->anchored = flat(position);
  moved();
}

void Node::setSize(Vector size) {
  makeElement();
  // In a parent 200 wide with anchors 0 and 1, a sizeDelta of -20 gives 180. Asking for 150 makes
  // it -20 + 150 - 180 = -50, and 200 - 50 is 150.
  setSizeDelta(_element->sizeDelta + size - _element->size);
}

void Node::fit() {
  if (!_element) return;
  Vector around = _parent && _parent->_element ? _parent->_element->size : Vector();
  Vector size = (_element->anchorMax - _element->anchorMin) * around + _element->sizeDelta;
  // An unchanged size ends the walk here, since the children depend on nothing else of this node's
  // rectangle that fit() changes.
  if (size == _element->size) return;
  _element->size = size;
  for (Node* child : _children) {
    // A child's position follows from this size, so its matrix is out of date even when its own
    // size stays.
    child->moved();
    child->fit();
  }
  if (!_live) return;
  for (Component* part : _components) part->resized();
  tellParent();
}

Rect Node::rect() const {
  if (!_element) return {};
  // Measured from the pivot: a size of 100 by 40 with pivot 0.5 starts at -50, -20.
  Vector low = -(_element->pivot * _element->size);
  return {low.x, low.y, _element->size.x, _element->size.y};
}

std::vector<Vector> Node::corners() const {
  Rect r = rect();
  return {toWorld({r.x, r.y}), toWorld({r.x, r.top()}), toWorld({r.right(), r.top()}),
          toWorld({r.right(), r.y})};
}

Vector Node::centre() const { return toWorld(rect().centre()); }

// --- The end ---

void destroy(Node* node) {
  // _destroyed marks only this node, while setDying() reaches all below it. A second call does
  // nothing.
  if (!node || std::exchange(node->_destroyed, true)) return;
  node->setDying(true);
  Scene::destroyed(*node);
  node->tellParent();
}

void destroy(Component* part) {
  if (!part || std::exchange(part->_dying, true)) return;
  part->enabled = false;  // no longer drawn, touched or hit
  Scene::destroyed(*part);
}

void Node::finish(Component& part) {
  if (std::exchange(part._seen, false)) guarded(&part, [&] { part.hidden(); });
  // A component that was never created gets no destroyed().
  if (part._born) guarded(&part, [&] { part.destroyed(); });
}

void Node::remove(Component& part) {
  finish(part);
  Scene::forget(part);
  auto here = std::find(_components.begin(), _components.end(), &part);
  const size_t place = size_t(here - _components.begin());
  _components.erase(here);
  std::erase_if(_bindings, [&](const EventBinding& binding) { return binding.component == place; });
  // Bindings name components by place, so those behind the gap move up: after the removal of 1, a
  // binding to 2 becomes one to 1.
  for (EventBinding& binding : _bindings) binding.component -= binding.component > place;
  delete &part;
}

// All references test as none before the first child goes.
void Node::end() {
  detach();
  _shown = false;
  // All components get their last steps before the first is forgotten, while their neighbours
  // still exist.
  for (Component* part : std::vector(_components)) finish(*part);
  for (Component* part : _components) {
    Scene::forget(*part);
    part->endLife();
  }
  endLife();
  // Goes through a copy, because each child takes itself out of _children in its own end().
  for (Node* child : std::vector(_children))
    if (child->_parent == this) child->end();
  delete this;
}
