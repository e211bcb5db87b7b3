/*
 * Sends copies of some art along a tweened path and tidies up after them. The setters only store
 * values; play() waits out the delay, then start() fixes both end points and launches the copies
 * through startCopy(), which obtains art, dresses it and lets Flight::build() fill a sequence.
 * Each sequence ends in land(), which parks, destroys or reparents the art, and then in ended(),
 * which counts down _threads and runs the final callbacks at zero. The list of active flights and
 * the pool of parked art are shared by all instances.
 */
#include "presentation/flights/PolishingAtoB.h"

#include <deque>
#include <map>

#include "base/Random.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SceneHelpers.h"
#include "core/root/Game.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/system/Screen.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/FlightSteps.h"

using FlightSteps::curve, FlightSteps::fadeOut;
using AtoB = PolishingAtoB;

// Holding shared pointers here keeps a flight alive from start() until ended() removes it, even if
// the caller dropped its own.
static Global<std::vector<std::shared_ptr<AtoB>>> _ActiveAtoBs;

// Landed art by where it came from, as it was before it flew.
static Global<std::map<std::string, std::deque<Ref<Node>>>> _Pooling;
static Global<Ref<Node>> _Pool;

// --- Setting up ---

Ref<Node> AtoB::Place::find() const {
  // A place given as a point has neither name nor object, so the result is null for it; callers
  // test isObject to tell that from a node that was not found.
  return name.empty() ? object : SceneHelpers::FindByName(name);
}

AtoB& AtoB::setArt(Ref<Node> art) {
  _source = [art] { return art; };
  // The prefix keeps the kinds of source apart in _Pooling, so a scene object and a template with
  // the same path never share parked art.
  _poolKey = "SceneObject" + (art ? art->path() : "");
  return *this;
}

AtoB& AtoB::setArtSource(std::shared_ptr<Template> art) {
  // The key must be built before the next line moves art away.
  _poolKey = "Template" + (art ? art->path : "");
  _source = [art = std::move(art)]() -> Ref<Node> { return art ? art->make() : nullptr; };
  return *this;
}

AtoB& AtoB::setArtSource(const std::string& path) {
  _poolKey = "TemplatePath" + path;
  _source = [path] { return FactoryHelpers::create(path); };
  return *this;
}

AtoB& AtoB::setArtSourceSprite(const std::string& path) {
  _poolKey = "TemplatePathSprite" + path;
  _source = [path]() -> Ref<Node> {
    Node& art = Node::Make("flight");
    art.makeElement();
    auto& image = art.add<Image>();
    image.setKeepsAspect(true);
    ImageHelpers::SetContent(image, path, true);
    return art;
  };
  return *this;
}

// The offset may be set before the place, and stays.
static AtoB::Place moved(AtoB::Place place, Vector offset) {
  place.offset = offset;
  return place;
}
AtoB& AtoB::setFrom(const Place& from) { return set(_from, moved(from, _from.offset)); }
AtoB& AtoB::setTo(const Place& to) { return set(_to, moved(to, _to.offset)); }

AtoB& AtoB::setCallback(Action callback) {
  _callbacks.push_back(std::move(callback));
  return *this;
}
AtoB& AtoB::setIndividualCallback(Action callback) {
  _individualCallbacks.push_back(std::move(callback));
  return *this;
}
AtoB& AtoB::setInstanceCallback(std::function<void(Node&, Sequence)> callback) {
  _instanceCallbacks.push_back(std::move(callback));
  return *this;
}
AtoB& AtoB::setPauseTextTween(bool enabled, Ref<PolishingTextTween> counter) {
  _pauseTextTween = enabled;
  _pauseTextTweenTarget = std::move(counter);
  return *this;
}

// --- Paths ---

// One copy on its way: build() puts the steps of its path into a sequence.
struct AtoB::Flight {
  Node& art;
  Vector to;
  float d;  // how long it takes, in seconds
  // A reference is enough, because a Flight lives only while startCopy() builds the sequence; the
  // tweens do not keep it.
  const PolishingAtoB& by;

  Tween resize(float seconds) const {
    return by._sizeFinal ? Tween::Size(art, *by._sizeFinal, seconds) : Tween();
  }
  Tween turnBy(float degrees, float seconds) const {
    return Tween::Turn(art, {0, 0, degrees}, seconds, Spin::Add);
  }

  void lift(Sequence s) const { s.append(Tween::Scale(art, 1.5f * by._scale, 0.33f * d).by()); }
  void place(Sequence s) const {
    s.append(Tween::Move(art, to, 0.33f * d)).append(Tween::Scale(art, by._scaleDown, 0.1f * d));
  }
  void slideOver(Sequence s) const {
    curve(s, art, to, 0.33f * d, Ease::InOutBack, Ease::InOutCubic);
  }
  void toss(Sequence s, Ease x, Ease y) const {
    // The turn is added to the present angle, so that angle is taken off first. From 30 degrees to
    // a final 90 it adds 90 + 1080 - 30 = 1140 and ends at 1170, which is three full turns and 90.
    const float threeTurns = by._rotationFinal + 1080 - art.worldAngles().z;
    curve(s, art, to, d, x, y).join(turnBy(threeTurns, d).ease(Ease::Linear)).join(resize(d));
  }
  void arc(Sequence s, float top) const {
    // The way is split at its highest or lowest point, halfway across. From {0, 0} to {400, 0},
    // height() is 400 / 4 = 100, so ArcUp passes through {200, 100} and ArcDown through {200,
    // -100}. The x axis stays linear over both halves, so only y slows down towards the middle and
    // speeds up after it.
    const Vector middle{(art.worldPosition().x + to.x) / 2, top};
    curve(s, art, middle, d / 2, Ease::Linear, Ease::OutCirc);
    curve(s, art, to, d / 2, Ease::Linear, Ease::InCirc);
  }
  float height() const { return (to - art.worldPosition()).length() / 4; }
  void arcUp(Sequence s) const {
    arc(s, to.y + height());
    // The turn joins the second half of the arc, while the resize is inserted at 0 and lasts the
    // whole flight.
    s.join(turnBy(by._rotationFinal, d / 2)).insert(0, resize(d));
  }

  void build(Sequence s) const {
    switch (by._animation) {
      case Animation::LiftMovePlace:
        lift(s);
        place(s);
        return;
      case Animation::BurstSuck: {
        constexpr double far = 100;  // in units of the interface
        auto hop = [] { return float(Random::App().real(-far, far)); };
        lift(s);
        // The random hop is relative and runs together with the lift, so copies scatter before
        // place() draws them to one point.
        s.join(Tween::LocalMove(art, {hop(), hop()}, 0.33f * d).by());
        place(s);
        // Lift, move and shrink take 0.33 + 0.33 + 0.1 = 0.76 of d, while the turn starts at 0 and
        // takes all of d.
        s.join(resize(0.1f * d)).insert(0, Tween::Turn(art, {0, 0, by._rotationFinal}, d));
        return;
      }
      case Animation::FadeAway:
        s.append(Tween::Scale(art, 0, d).ease(Ease::Linear)).join(Tween::Move(art, to, d));
        // fadeOut() would fall back to a group, so the test limits this path to fading images.
        if (art.get<Image>()) s.join(fadeOut(art, d));
        return;
      case Animation::SlideFade:
        s.append(Tween::Move(art, to, 0.7f * d).ease(Ease::Linear)).join(fadeOut(art, 0.3f * d));
        return;
      case Animation::SimpleMovePlace:
        s.append(Tween::Move(art, to, 0.33f * d)).join(resize(0.33f * d));
        return;
      case Animation::LiftMovePlaceWithPivotChange:
        s.append(Tween::Scale(art, 1.5f * by._scale, 0.33f * d).by().ease(Ease::OutElastic));
        slideOver(s);
        s.join(Tween::Scale(art, by._scaleDown, 0.1f * d));
        return;
      case Animation::SimpleMovePlaceWithPivotChange:
        slideOver(s);
        s.join(Tween::Pivot(art, {0.5f, 0.5f}, 0.33f * d).ease(Ease::OutCubic));
        return;
      case Animation::TossUp:
        return toss(s, Ease::OutCirc, Ease::InCirc);
      case Animation::TossDown:
        return toss(s, Ease::InCirc, Ease::OutCirc);
      case Animation::ArcUp:
        return arcUp(s);
      case Animation::ArcDown:
        // The low point is measured from where the art starts, whereas arcUp() measures its top
        // from the destination.
        return arc(s, art.worldPosition().y - height());
      case Animation::ArcUpFade:
        arcUp(s);
        s.join(fadeOut(art, 0.3f * d));
        return;
      case Animation::CurveUp:
        curve(s, art, to, d, Ease::Linear, Ease::OutQuad);
        return;
      case Animation::CurveDown:
        curve(s, art, to, d, Ease::Linear, Ease::InQuint);
        return;
    }
  }
};

// --- Flying ---

void AtoB::play() {
  if (_delay > 0)
    Game::DelayedCallback([self = shared_from_this()] { self->start(); }, _delay);
  else
    start();
}

static Node& topMost() { return CanvasManager::GetLayer(CanvasManager::Layer::TopMost); }

// On the layer where art usually flies.
static Vector onTop(Vector screenPoint) {
  // Goes from the screen into the layer's own space and from there to the world; a point that the
  // layer cannot map becomes a default Vector.
  return topMost().toWorld(topMost().localAt(screenPoint).value_or(Vector()));
}

// Elements give their world position directly, while other nodes are projected by way of the
// screen onto the top layer. It is read once per start(), so a receiver that moves later is not
// followed.
Vector AtoB::receiverPoint() const {
  if (!_to.isObject) return _to.point + _to.offset;
  if (Ref<Node> object = _to.find())
    return (object->isElement() ? object->worldPosition() : onTop(object->toScreen())) + _to.offset;
  // A name that finds nothing still gets a destination, at x 0 and the full screen height; a
  // missing object gives a default Vector without the offset.
  return _to.name.empty() ? Vector() : onTop({0, Screen::Height}) + _to.offset;
}

void AtoB::start() {
  _ActiveAtoBs->push_back(shared_from_this());
  const Ref<Node> from = _from.find();
  _start = !_from.isObject ? _from.point + _from.offset
           : from          ? from->worldPosition() + _from.offset
                           : Vector();
  _end = receiverPoint();
  _threads = _amount;
  if (_pauseTextTween) holdCounter();
  // With an amount of 0, _threads is 0 too and ended(0) finishes at once: the counter is released
  // and the final callbacks run though nothing flew.
  if (_amount <= 0) return ended(_amount);
  for (int i = 0; i < _amount; ++i) {
    if (i && _interval > 0) {
      // Copy 3 at an interval of 0.1 starts after 0.3 s. A copy that cannot start later on must
      // still be counted off, or _threads would never reach 0.
      auto next = [self = shared_from_this()] {
        if (!self->startCopy()) self->ended(1);
      };
      Game::DelayedCallback(std::move(next), float(i) * _interval);
    } else if (!startCopy()) {
      // If copy 2 of 5 fails here, ended(3) counts off copies 2, 3 and 4, and the two already
      // flying bring _threads to 0.
      return ended(_amount - i);  // the others would fare no better
    }
  }
}

// Looks for a counter below the receiver first, then below its parent, which takes in siblings,
// and last above it. One that was set by the caller is kept.
void AtoB::holdCounter() {
  if (!_pauseTextTweenTarget)
    if (Ref<Node> receiver = _to.find()) {
      Node* parent = receiver->parent();
      auto* counter = receiver->below<PolishingTextTween>();
      if (!counter && parent) counter = parent->below<PolishingTextTween>();
      _pauseTextTweenTarget = counter ? counter : receiver->above<PolishingTextTween>();
    }
  if (_pauseTextTweenTarget) _pauseTextTweenTarget->omlAutoUpdateOff();
}

Ref<Node> AtoB::obtainArt() {
  auto& parked = _Pooling.get()[_poolKey];
  // Parked nodes may have been destroyed meanwhile, so dead entries are dropped until a live one
  // turns up or the queue is empty.
  while (_pooling && !parked.empty()) {
    Ref<Node> art = parked.front();
    parked.pop_front();
    if (art) return art;
  }
  return _source ? _source() : Ref<Node>(Node::Make("flight"));
}

bool AtoB::startCopy() {
  Ref<Node> art = _targetObject = obtainArt();
  if (!art) return false;
  if (_sizeDelta) {
    art->setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
    art->setAnchored({});
    art->setSizeDelta(*_sizeDelta);
  }
  if (_scaleSet) art->setScale(_scale);
  if (_layer) TransformExtensions::SetCanvasLayer(*art, *_layer);
  // The art must be in place before build(), because the arcs read its current position to work
  // out their middle point.
  art->setWorldPosition(_start);

  Sequence flight;
  Flight{*art, _end, _duration, *this}.build(flight);
  auto self = shared_from_this();
  // land() comes before ended(), so the last copy has been dealt with when the final callbacks
  // run.
  flight.call([self, art] { self->land(art); }).call([self] { self->ended(1); });
  for (const auto& callback : _instanceCallbacks) callback(*art, flight);
  for (const auto& callback : _individualCallbacks) flight.then(callback);
  _sequences.push_back(flight);
  return true;
}

// --- Landing ---

void AtoB::land(Ref<Node> art) {
  if (!art) return;
  // Pooling takes precedence: _postArtHandler has no effect while it is on.
  if (_pooling) return park(art);
  switch (_postArtHandler) {
    case PostArtHandler::Destroy:
      // Its tweens end with it; to stop them here would cut off the rest of this very flight.
      return destroy(art);
    case PostArtHandler::Remain:
      return;
    case PostArtHandler::Reparent:
      if (Ref<Node> source = _from.find()) art->setParent(source.get());
      return;
    case PostArtHandler::ReparentTarget:
    case PostArtHandler::ReparentFit:
      Ref<Node> receiver = _to.find();
      if (!receiver) return;
      // Keep::World leaves the art where it landed on the screen; for ReparentTarget that is all
      // that happens.
      art->setParent(receiver.get(), Keep::World);
      if (_postArtHandler == PostArtHandler::ReparentTarget || !art->isElement()) return;
      art->setAnchors({0, 0}, {1, 1});
      art->setScale(1);
      art->setSizeDelta({});
      art->setPosition({});
      art->setAnchored({});
  }
}

void AtoB::park(Ref<Node> art) {
  if (!_Pool) {
    _Pool = Ref<Node>(Node::Make("AtoB Pool"));
    _Pool->hide();
    Scene::Keep(**_Pool);
  }
  // As it was before it flew, or the next flight would begin where this one ended: small, turned,
  // faded.
  art->setScale(1);
  art->setAngles({});
  if (auto* image = art->get<Image>()) image->setAlpha(1);
  if (auto* group = art->get<Group>()) group->alpha = 1;
  art->setParent(_Pool.get().get());
  // Filed under the key that obtainArt() looks up, so only flights with the same source get this
  // node back.
  _Pooling.get()[_poolKey].push_back(art);
}

// Runs once for each landed copy, or once for several that never started. Only the call that
// brings _threads to 0 goes on to the end.
void AtoB::ended(int copies) {
  _threads -= copies;
  if (_threads) return;
  if (_pauseTextTween && _pauseTextTweenTarget) _pauseTextTweenTarget->omlAutoUpdateOn();
  _sequences.clear();  // they hold this flight
  // Leaving the list before the callbacks run means that a callback which calls CompleteAll() does
  // not reach this flight again.
  std::erase(_ActiveAtoBs.get(), shared_from_this());
  for (const Action& callback : _callbacks)
    if (callback) callback();
}

void AtoB::complete(bool withCallback) {
  // ended() clears _sequences and may run while a flight is being finished, so the loop walks a
  // copy.
  for (Sequence flight : std::vector(_sequences)) flight.finish(withCallback);
}

void AtoB::CompleteAll() {
  // The copied shared pointers keep each flight alive, and the loop intact, if entries leave
  // _ActiveAtoBs meanwhile.
  for (const auto& active : std::vector(_ActiveAtoBs.get())) {
    active->complete(false);
    Ref<Node> art = active->_targetObject;
    if (!art) continue;
    if (active->_pooling)
      active->park(art);
    else
      destroy(art);
  }
}
