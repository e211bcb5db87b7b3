/*
 * Counts seconds and divides them by _seconds, which gives a number of rounds; show turns that
 * number alone into a pose. Nothing is added up from frame to frame except the time, so a long
 * frame leads to the right pose too.
 */
#include "presentation/motion/AtRest.h"

#include <cmath>
#include <numbers>

#include "base/Clock.h"
#include "core/dialogs/MonoModal.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Image.h"

using Motion = AtRest::Motion;
static Enumeration<Motion> motions{{"Swing", Motion::Swing},
                                   {"Glow", Motion::Glow},
                                   {"Drift", Motion::Drift},
                                   {"Smoke", Motion::Smoke},
                                   {"Wander", Motion::Wander}};

void AtRest::describe(Class<AtRest>& c) {
  c.field("_motion", &AtRest::_motion).field("_by", &AtRest::_by);
  c.field("_seconds", &AtRest::_seconds).field("_late", &AtRest::_late);
}

// _home is read before the first pose is shown, because the moving kinds are offsets from it.
void AtRest::start() {
  _time = _late;
  _home = node().anchored();
  show(_time / _seconds);
}

void AtRest::frame() {
  const auto& open = MonoModal::OpenModals();
  // Only what lies in the topmost dialog goes on. For the rest the time stands still as well, so
  // it resumes without a jump.
  if (!open.empty() && open.back() != node().above<MonoModal>()) return;
  _time += Clock::App().frame;
  show(_time / _seconds);
}

void AtRest::fade(float alpha) {
  if (auto* image = node().get<Image>()) image->setAlpha(alpha);
}

void AtRest::show(double round) {
  constexpr double pi = std::numbers::pi;
  const float share = float(round - std::floor(round));  // of the way, which begins anew
  // Round 0 gives -1, round 1 gives 1 and round 2 gives -1 again, so there and back takes two
  // rounds.
  const float swing = float(-std::cos(round * pi));      // -1 to 1 and back
  const float turn = share * float(2 * pi);
  switch (_motion) {
    case Motion::Swing:
      return node().setAngles({0, 0, _by.x * swing});
    case Motion::Glow:
      return fade(std::lerp(_by.x, _by.y, (1 + swing) / 2));
    case Motion::Drift:
      return node().setAnchored(_home + _by * share);
    case Motion::Smoke:
      node().setAnchored(_home + _by * share);
      node().setScale(std::lerp(0.4f, 1.25f, share));
      // Rises over the first fifth to 0.85, then falls to 0 at the end: a share of 0.6 gives
      // min(3, 0.5), thus 0.425.
      return fade(0.85f * std::min(share / 0.2f, (1 - share) / 0.8f));
    case Motion::Wander:
      // Halfway, x is back at 0 and y has gone the whole of _by.y. The alpha is 0 there and at
      // home, and 1 at a quarter and three quarters.
      node().setAnchored(_home + Vector{_by.x * std::sin(turn), _by.y * (1 - std::cos(turn)) / 2});
      return fade(std::sin(turn) * std::sin(turn));
  }
}
