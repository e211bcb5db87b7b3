/*
 * Builds the sequences that fly a node to a place on screen, singly or as a burst of copies, and
 * keeps nodes under names. A path such as Anim_ArcUp adds its tweens to the sequence it is given
 * and answers it. Burst makes the copies, has SetUpArt place and hide them, lets the path extend
 * their sequences and joins the whole to the caller's. Sequences are passed by value, yet a copy
 * has to share its steps with the original: several paths drop an answer and go on with s. Random
 * offsets are drawn while building, so copies differ.
 */
#include "presentation/flights/ABAnimation.h"

#include <algorithm>
#include <map>

#include "base/Random.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/MonoModal.h"
#include "core/widgets/ToastTurn.h"
#include "engine/scene/Template.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "presentation/flights/FlightSteps.h"

using FlightSteps::curve, FlightSteps::fadeOut;
using Art = Ref<Node>;
using Place = ScreenPosition;

static float any(float from, float to) { return float(Random::App().real(from, to)); }

// --- Paths ---

Sequence ABAnimation::Anim_ArcUp(Sequence s, Art art, const Place& to, float d) {
  const Vector end = to.position();
  // Depth gets a tween of its own beside the curve, so that the art also lands at the receiver's
  // z.
  return curve(s, art, end, d, Ease::InSine, Ease::OutSine)
      .join(Tween::MoveZ(art, end.z, d).ease(Ease::Linear));
}

Sequence ABAnimation::Anim_ArcDown(Sequence s, Art art, const Place& to, float d) {
  const Vector end = to.position();
  return curve(s, art, end, d, Ease::OutSine, Ease::InSine)
      .join(Tween::MoveZ(art, end.z, d).ease(Ease::Linear));
}

Sequence ABAnimation::Anim_TossUp(Sequence s, Art art, const Place& to, float d) {
  return curve(s, art, to.position(), d, Ease::OutCubic, Ease::InCubic);
}

Sequence ABAnimation::Anim_CurveUp(Sequence s, Art art, const Place& to, float d) {
  return curve(s, art, to.position(), d, Ease::Linear, Ease::OutQuad);
}

Sequence ABAnimation::Anim_TossArcUp(Sequence s, Art art, const Place& to, float d) {
  const Vector start = art->worldPosition(), end = to.position();
  // The top lies halfway across and a quarter of the distance above the receiver: from (0, 0) to
  // (4, 3) the distance is 5, so the top is (2, 4.25).
  const Vector top{(start.x + end.x) / 2, end.y + (end - start).length() / 4};
  curve(s, art, top, d / 2, Ease::Linear, Ease::OutCirc);
  return curve(s, art, end, d / 2, Ease::Linear, Ease::InCirc).join(fadeOut(art, 0.3f * d));
}

Sequence ABAnimation::Anim_PopFly(Sequence s, Art art, const Place& to, float d) {
  const Vector start = art->worldPosition();
  const Vector out{start.x + any(-1.5f, 1.5f), start.y + any(-1.5f, 1.5f)};
  const Vector tilt{0, 0, float(Random::App().whole(-20, 20))};
  // Two thirds of the time go to popping out and growing, one third to the flight and shrinking.
  s.append(Tween::Move(art, out, 0.66f * d).ease(Ease::OutCirc));
  s.join(Tween::Scale(art, 1.75f, 0.66f * d).ease(Ease::OutCirc));
  s.join(Tween::Turn(art, tilt, 0.66f * d).ease(Ease::OutCirc));
  s.append(Tween::Move(art, to.position(), 0.33f * d).ease(Ease::InCirc));
  return s.join(Tween::Scale(art, 0.5f, 0.33f * d).ease(Ease::InCirc));
}

// Whole turns, to end a little askew.
static Tween tumble(const Art& art, float seconds) {
  // 1080 degrees are three whole turns about y; up to 45 either way on each axis set the copies
  // apart.
  return Tween::Turn(art, {any(-45, 45), 1080 + any(-45, 45), any(-45, 45)}, seconds, Spin::Full)
      .ease(Ease::OutCirc);
}

// A copy that still waits for its turn may go with its screen.
static std::function<void()> resized(const Art& art, float scale) {
  return [=] {
    if (art) art->setScale(scale);
  };
}

Sequence ABAnimation::Anim_PopFly3D(Sequence s, Art art, const Place& to, float d) {
  const Vector out{any(-2.5f, 5), any(-2.5f, 2.5f), -5};
  // Resizing is a step of the sequence, so it happens when the flight starts, not while it is
  // built.
  s.call(resized(art, 0.25f));
  // The move is relative, so the art pops out from wherever it stands at that moment.
  s.append(Tween::Move(art, out, 0.66f * d).by().ease(Ease::OutCirc)).join(tumble(art, 0.66f * d));
  s.append(Tween::Move(art, to.position(), 0.33f * d).ease(Ease::InQuad));
  // Turning to zero takes back the askew angle that the tumble left.
  return s.join(Tween::Turn(art, {}, 0.33f * d).ease(Ease::InQuad));
}

Sequence ABAnimation::Anim_PopFly3D_Mild(Sequence s, Art art, const Place& to, float d) {
  const Vector end = to.position();
  s.call(resized(art, 0.25f));
  // This move lasts a quarter of the time, but the turn and the drift joined to it last half. The
  // curve waits for them and fills the second half.
  s.append(Tween::MoveZ(art, any(-5, -2.5f), d / 4).by().ease(Ease::OutQuad));
  s.join(Tween::Turn(art, {0, 720, 0}, d / 2, Spin::Full));
  s.join(Tween::MoveX(art, any(-2.5f, 2.5f), d / 2).by())
      .join(Tween::MoveY(art, any(-2.5f, 2.5f), d / 2).by());
  return curve(s, art, end, d / 2, Ease::Linear, Ease::Linear)
      .join(Tween::MoveZ(art, end.z, d / 2).ease(Ease::InQuad));
}

Sequence ABAnimation::Anim_FountainFly3D(Sequence s, Art art, const Place& to, float d) {
  s.append(Tween::MoveY(art, 2.5f, 0.2f * d).by().ease(Ease::OutSine));
  s.append(Tween::MoveY(art, -10, 0.5f * d).by().ease(Ease::OutBounce));
  // Inserted at 0, this runs beside both the rise and the fall, which together take 0.7 of the
  // time. That position counts from the start of the whole sequence, so the path needs one without
  // earlier flights, as Burst gives it.
  s.insert(0, Tween::MoveX(art, any(-2.5f, 2.5f), 0.7f * d).by().ease(Ease::OutCirc));
  // The tumble stretches the sequence to the full duration before the wait is added. With a
  // duration of 2, rise and fall end at 1.4, the tumble at 2, the wait at 2.2 and the last flight
  // at 2.6.
  s.insert(0, tumble(art, d)).wait(0.1f * d);
  s.append(Tween::Move(art, to.position(), 0.2f * d).ease(Ease::OutSine));
  return s.join(Tween::Scale(art, 0, 0.2f * d).ease(Ease::InSine));
}

Sequence ABAnimation::Anim_SimpleMove(Sequence s, Art art, const Place& to, float d) {
  // Takes a third of the duration it is told, which leaves room for the paths that build on it.
  return s.append(Tween::Move(art, to.position(), 0.33f * d));
}

Sequence ABAnimation::Anim_LiftMovePlace(Sequence s, Art art, const Place& to, float d) {
  // Grows by 1 rather than to 1. Lift, move and shrinking take 0.33, 0.33 and 0.1 of the duration,
  // 0.76 together.
  s.append(Tween::Scale(art, 1, 0.33f * d).by());
  return Anim_SimpleMove(s, art, to, d).append(Tween::Scale(art, 0, 0.1f * d));
}

Sequence ABAnimation::Anim_BurstSuck(Sequence s, Art art, const Place& to, float d) {
  s.append(Tween::Scale(art, 1.2f, 0.33f * d));
  const Vector hop{any(-75, 75), any(-75, 75)};  // in units of the interface
  s.join(Tween::LocalMove(art, hop, 0.33f * d).by());
  Anim_SimpleMove(s, art, to, d).append(Tween::Scale(art, 0, 0.1f * d));
  // The turn back to upright lasts the full duration and so outlasts the other steps, which end at
  // 0.76 of it.
  return s.insert(0, Tween::Turn(art, {}, d));
}

Sequence ABAnimation::Anim_SlideFade(Sequence s, Art art, const Place& to, float d) {
  s.append(Tween::Move(art, to.position(), d)).join(Tween::Scale(art, 1.3f, d / 3));
  // An image fades by its colour, otherwise a group by its alpha; art with neither just moves and
  // grows. The fade ends after a third of the way, so the rest of the move is not seen.
  if (auto* image = art->get<Image>()) return s.join(Tween::Colour(image, {0, 0, 0, 0}, d / 3));
  auto* group = art->get<Group>();
  return group ? s.join(Tween::Fade(group, 0, d / 3)) : s;
}

// --- Bursts ---

Sequence ABAnimation::Burst(Sequence s, Path path, const Maker& maker, const Place& from,
                            const Place& to, int amount, float duration, float interval,
                            Landed onDestroy) {
  // The copies get a sequence of their own, so that the faster rate below does not touch what the
  // caller already has in s.
  Sequence burst;
  for (int i = 0; i < amount; ++i) {
    Art art = maker();
    // A copy that could not be made leaves its turn empty; the others keep their times.
    if (!art) continue;
    Sequence flight = path(SetUpArt(art, from), art, to, duration);
    flight.then([art, onDestroy] {
      if (!art) return;  // its screen has gone
      if (onDestroy)
        onDestroy(art);
      else
        destroy(art);
    });
    // The start times come from the index: at an interval of 0.1 the seventh copy starts at 0.6.
    burst.insert(float(i) * std::min(interval, LongestInterval), flight);
  }
  // Seven flights of 1.5 seconds at that interval end at 2.1, so they run at a rate of 1.05 to fit
  // into 2. The lower limit of 1 keeps a short burst from being slowed down.
  return s.join(burst.rate(std::max(1.0f, burst.duration() / LongestBurst)));
}

Sequence ABAnimation::Burst_Sprite(Sequence s, Path path, const std::string& sprite,
                                   const Place& from, const Place& to, int amount, float duration,
                                   float interval, Landed onDestroy) {
  // Capturing by reference is enough, because Burst calls the maker before it returns and does not
  // keep it.
  auto maker = [&] {
    Ref<Node> art = SpriteMaker(sprite);
    art->add<NoToasts>();  // or one covers the purse
    return art;
  };
  return Burst(s, path, maker, from, to, amount, duration, interval, std::move(onDestroy));
}

Sequence ABAnimation::Burst_Model(Sequence s, Path path, const std::string& model,
                                  const Place& from, const Place& to, int amount, float duration,
                                  float interval, Landed onDestroy) {
  auto maker = [&] { return ModelMaker(model); };
  return Burst(s, path, maker, from, to, amount, duration, interval, std::move(onDestroy));
}

Sequence ABAnimation::SetUpArt(Art art, const Place& from) {
  art->setWorldPosition(from.position());
  art->hide();
  return Sequence().call([art] {
    if (art) art->show();
  });
}

Ref<Node> ABAnimation::SpriteMaker(const std::string& sprite) {
  Node& art = Node::Make("flight");
  art.makeElement();
  auto& image = art.add<Image>();
  image.setKeepsAspect(true);
  ImageHelpers::SetImage(image, sprite);
  TransformExtensions::SetCanvasLayer(art, CanvasManager::Layer::TopMost);
  // Whatever opens meanwhile lies over it.
  MonoModal::OnModalOpen->listen(&image, [&art](const MonoModal&) {
    TransformExtensions::SetCanvasLayer(art, CanvasManager::Layer::Modal, true);
    art.toFirst();
  });
  return art;
}

Ref<Node> ABAnimation::ModelMaker(const std::string& model) {
  return FactoryHelpers::create(model);
}

// --- Nodes by name ---

static Global<std::map<std::string, Art>> _PersistenceRegistry;

void ABAnimation::PRegister(const std::string& name, Art node) {
  // A name that is taken gets the new node; the former one is dropped from the list but not
  // destroyed.
  _PersistenceRegistry.get()[name] = std::move(node);
}
bool ABAnimation::PExists(const std::string& name) { return _PersistenceRegistry->contains(name); }
void ABAnimation::PDeregister(const std::string& name) { _PersistenceRegistry->erase(name); }

Ref<Node> ABAnimation::PGet(const std::string& name) {
  // A lookup with [] would add an empty entry for an unknown name.
  auto found = _PersistenceRegistry->find(name);
  return found == _PersistenceRegistry->end() ? nullptr : found->second;
}

Ref<Node> ABAnimation::PGetOrCreate(const std::string& name, const Template& art) {
  // A registered node that is gone fails this test too, and the new one takes over its entry.
  if (Art known = PGet(name)) return known;
  return _PersistenceRegistry.get()[name] = art.make();
}

void ABAnimation::PDestroy(const std::string& name) {
  // The node has to be looked up before its name is erased.
  destroy(PGet(name));
  PDeregister(name);
}
