/*
 * Plays a queue of steps on one object, one after another, under a name by which other code can
 * get hold of the same player. The append methods wrap their work as a step that takes a
 * completion; next() starts the front step, and its completion starts the one after. Obtain()
 * enters players in _Registry and dispose() takes them out. Most steps read positions and sizes
 * when they start, not when they are appended, so they build on what earlier steps left behind.
 */
#include "presentation/flights/PolishingAtoBtoC.h"

#include <algorithm>
#include <map>

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"

using Player = PolishingAtoBtoC::Player;
using Layer = CanvasManager::Layer;

static Global<std::map<std::string, Player>> _Registry;
static constexpr float Settling = 0.01f;  // seconds between a jump and the move that follows it

// An entry whose object has been destroyed counts as unknown, so callers get either null or a
// player with a live target.
Player PolishingAtoBtoC::Obtain(const std::string& name) {
  auto found = _Registry->find(name);
  return found != _Registry->end() && found->second->_target ? found->second : nullptr;
}

Player PolishingAtoBtoC::Obtain(const std::string& name, Node& object) {
  // A name has one player at a time. The earlier one loses its queue, but its object is destroyed
  // only if it is a different node; otherwise the new player would be left with a dead target.
  if (Player earlier = Obtain(name)) earlier->dispose(earlier->_target.get() != &object);
  auto player = std::make_shared<PolishingAtoBtoC>();
  player->_name = name;
  player->_target = object;
  TransformExtensions::SetCanvasLayer(object, Layer::TopMost, true);
  return _Registry.get()[name] = player;
}

Player PolishingAtoBtoC::Obtain(const std::string& name, const std::string& templatePath) {
  // The template is instantiated only when no live player has the name, so repeated calls share
  // one object and one queue.
  if (Player known = Obtain(name)) return known;
  Ref<Node> made = FactoryHelpers::create(templatePath);
  if (!made) return nullptr;
  TransformExtensions::SetCanvasLayer(*made, Layer::TopMost);
  return Obtain(name, *made);
}

void PolishingAtoBtoC::Destroy(const std::string& name) {
  if (Player known = Obtain(name)) known->dispose(true);
}

void PolishingAtoBtoC::dispose(bool withObject) {
  if (withObject) destroy(_target);
  // Without a target, append() and next() do nothing, so a completion that arrives after this
  // cannot start another step.
  _target = nullptr;
  _q.clear();
  _Registry->erase(_name);
}

// --- The queue ---

void PolishingAtoBtoC::append(std::function<void(Completion)> step) {
  if (!_target) return;
  _q.push_back(std::move(step));
  next();
}

// Each step calls next() again by its completion, which also keeps this player alive meanwhile.
void PolishingAtoBtoC::next() {
  if (_playing || _q.empty() || !_target) return;
  _playing = true;
  // The step leaves the queue before it runs, because it may complete at once and re-enter next(),
  // or dispose of the player and clear _q.
  auto step = std::move(_q.front());
  _q.pop_front();
  step([self = shared_from_this()] {
    self->_playing = false;
    self->next();
  });
}

// The callback runs after the action and before the next step starts, so it still sees the state
// that this step left.
void PolishingAtoBtoC::appendAction(std::function<void(Completion)> action, Action callback) {
  append([action = std::move(action), callback = std::move(callback)](Completion next) {
    action([callback, next] {
      if (callback) callback();
      next();
    });
  });
}

void PolishingAtoBtoC::appendCallback(Action action) {
  append([action = std::move(action)](Completion next) {
    try {
      action();
    } catch (...) {
      next();  // whatever fails here, the object must not stand still
      throw;
    }
    next();
  });
}

void PolishingAtoBtoC::appendDispose() {
  // The completion is dropped on purpose: nothing can follow once the target is gone.
  append([this](Completion) { dispose(true); });
}

// --- Steps ---

void PolishingAtoBtoC::appendDelay(float seconds, Action callback) {
  appendAction([seconds](Completion done) { Game::DelayedCallback(done, seconds); },
               std::move(callback));
}

void PolishingAtoBtoC::appendTween(Tween tween, Action callback) {
  // The tween exists already when it is appended, so it is held until its turn comes.
  tween.pause();
  appendAction([tween](Completion done) mutable { tween.then(done).play(); }, std::move(callback));
}

// Takes a function rather than a tween, so that the tween is made when the step starts and sets
// out from the object's state at that time.
void PolishingAtoBtoC::appendMove(std::function<Tween()> move, Action callback, Ease ease) {
  appendAction([move = std::move(move), ease](Completion done) { move().ease(ease).then(done); },
               std::move(callback));
}

void PolishingAtoBtoC::appendLayerChange(Layer layer) {
  appendCallback([this, layer] { TransformExtensions::SetCanvasLayer(*_target, layer, true); });
}

void PolishingAtoBtoC::appendScale(float scale, Action callback, float duration, Ease ease) {
  appendMove([=, this] { return Tween::Scale(_target, scale, duration); }, std::move(callback),
             ease);
}

void PolishingAtoBtoC::appendScaleHide(Action callback, float duration, Ease ease) {
  appendScale(0, std::move(callback), duration, ease);
}

void PolishingAtoBtoC::appendPopIn(Action callback, float duration, Ease ease, float scaleTarget) {
  auto popIn = [=, this] {
    // The jump to nothing comes first and the growth waits for Settling, 0.01 s, after it.
    _target->setScale({0, 0, 1});
    return Tween::Scale(_target, scaleTarget, duration).delay(Settling);
  };
  appendMove(popIn, std::move(callback), ease);
}

void PolishingAtoBtoC::appendSizeDelta(float x, float y, Action callback, float duration,
                                       Ease ease) {
  appendMove(
      [=, this] {
        return Tween::Size(_target, {x, y}, duration);
      },
      std::move(callback), ease);
}

void PolishingAtoBtoC::appendPlaceInParent(Ref<Node> parent, Action callback, float duration,
                                           Ease ease) {
  appendAction(
      [=, this](Completion done) {
        // Keeping the world position avoids a visible jump; the object then glides from there to
        // the parent's local origin while its size delta goes to a default Vector.
        _target->setParent(parent.get(), Keep::World);
        Sequence()
            .wait(Settling)
            .append(Tween::Size(_target, {}, duration).ease(ease))
            .join(Tween::LocalMove(_target, {}, duration).ease(ease))
            .then(done);
      },
      std::move(callback));
}

// --- Steps onto other nodes ---

// Where the object has to be to cover the target on the screen.
Vector PolishingAtoBtoC::placeOf(const Node& target) const {
  // Elements, and any target when the object has no parent, are used as they are. Otherwise the
  // target's screen point is mapped through the object's parent.
  if (target.isElement() || !_target->parent()) return target.worldPosition();
  const Node& parent = *_target->parent();
  return parent.toWorld(parent.localAt(target.toScreen()).value_or(Vector()));
}

// Around the rectangles of a node and all below it, in the node's own space.
static Vector sizeWithChildren(const Node& node) {
  // Both limits start at a default Vector and only grow outwards. If the node spans x from -50 to
  // 50 and a child reaches 80, low.x is -50 and high.x is 80, which gives a width of 130. A child
  // that is no element is skipped together with all below it.
  Vector low, high;
  auto enclose = [&](auto& self, const Node& each) -> void {
    for (Vector corner : each.corners()) {
      const Vector at = node.toLocal(corner);
      low = {std::min(low.x, at.x), std::min(low.y, at.y)};
      high = {std::max(high.x, at.x), std::max(high.y, at.y)};
    }
    for (const Node* child : each.children())
      if (child->isElement()) self(self, *child);
  };
  enclose(enclose, node);
  return high - low;
}

void PolishingAtoBtoC::lockTo(Ref<Node> target, Completion done) {
  // The lock lasts until another step waits in the queue or either node is gone. If a step is
  // already waiting when it begins, it ends without moving the object.
  if (!_target || !target || !_q.empty()) return done();
  _target->setWorldPosition(placeOf(*target));
  nextFrame([self = shared_from_this(), target, done] { self->lockTo(target, done); });
}

void PolishingAtoBtoC::appendLockTo(Ref<Node> target, Action callback) {
  appendAction([=, this](Completion done) { lockTo(target, done); }, std::move(callback));
}

void PolishingAtoBtoC::appendPositionOn(Ref<Node> target, bool matchSize) {
  appendAction([=, this](Completion done) {
    if (!target) return done();
    if (matchSize && _target->isElement()) {
      _target->setAnchors({0, 0}, {1, 1});
      // The size is given as a difference, to go with the stretched anchors: a target 300 wide
      // against a SizeDelta() of 1080 gives -780.
      _target->setSizeDelta(sizeWithChildren(*target) - CanvasManager::SizeDelta());
      _target->setScale(1);
    }
    _target->setWorldPosition(placeOf(*target));
    // The next step begins a frame later, when the new position is already set.
    nextFrame(done);
  });
}

void PolishingAtoBtoC::appendPositionOn(const std::string& name, bool matchSize) {
  // The name is looked up now, not when the step's turn comes; if nothing is found, the step
  // completes without effect.
  appendPositionOn(Ref<Node>(Scene::Find(name)), matchSize);
}

void PolishingAtoBtoC::appendSlideTo(Ref<Node> target, bool matchSize, Action callback,
                                     float duration, Ease ease, bool matchRotation) {
  appendAction(
      [=, this](Completion done) {
        // A missing target must still complete the step, or the queue would stop here; the
        // callback runs in that case too.
        if (!target) return done();
        Sequence slide;
        slide.append(Tween::Move(_target, placeOf(*target), duration).ease(ease));
        if (matchSize) {
          // Sizes are relative to the top layer here: a target 300 wide on a layer of 1080 tweens
          // to -780. Scale goes to 1 alongside, so that the size is not multiplied by an earlier
          // scale.
          const Vector layer = CanvasManager::GetLayer(Layer::TopMost).rect().size();
          slide.join(Tween::Size(_target, sizeWithChildren(*target) - layer, duration).ease(ease));
          slide.join(Tween::Scale(_target, 1, duration).ease(ease));
        }
        if (matchRotation)
          slide.join(Tween::Turn(_target, target->worldAngles(), duration).ease(ease));
        slide.then(done);
      },
      std::move(callback));
}

void PolishingAtoBtoC::appendSlideTo(const std::string& name, bool matchSize, Action callback,
                                     float duration, Ease ease, bool matchRotation) {
  // The lookup happens on appending, and an unknown name adds no step at all, so the callback is
  // not run either, unlike with a null node in the overload above.
  if (Node* target = Scene::Find(name))
    appendSlideTo(Ref<Node>(target), matchSize, std::move(callback), duration, ease, matchRotation);
}
