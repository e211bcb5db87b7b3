/*
 * Moves a pointer toward a node's place on screen and turns it on the way. The place is read
 * afresh in each frame, so the pointer follows a target that moves. A second kind swaps two
 * pictures by a timer.
 */
#include "tutorial/guides/TutorialArrow.h"

#include <algorithm>
#include <cmath>

#include "base/Clock.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/system/Screen.h"

void TutorialArrow::describe(Class<TutorialArrow>&) {}

void TutorialArrow::frame() {
  if (!_target) return;
  const Vector seen = _target->toScreen(), here = node().worldPosition();
  const Vector aim{std::clamp(seen.x, 0.0f, float(Screen::Width)),
                   std::clamp(seen.y, 0.0f, float(Screen::Height))};
  const Vector way = aim + offsetPosition - Vector{here.x, here.y};
  // At most 2000 pixels a second: 40 in a frame of 0.02 seconds.
  const float reach = 2000 * Clock::App().frame;
  // Landing keeps the last angle, and spares the lines below a way of length zero, which has no
  // direction.
  if (way.length() <= reach) return node().move(way);
  node().move(way.normalised() * reach);
  // With the target straight to the left the angle is 0 + 90, with it straight below 90 + 90.
  Node* rotator = node().find("rotator");
  (rotator ? *rotator : node())
      .setAngles({0, 0, std::atan2(here.y - aim.y, here.x - aim.x) * 57.29578f + 90});
}

void SharedTutorialArrow::describe(Class<SharedTutorialArrow>& c) {
  c.field("_hand1", &SharedTutorialArrow::_hand1).field("_hand2", &SharedTutorialArrow::_hand2);
  c.global("Make", &SharedTutorialArrow::Make);
}

Ref<SharedTutorialArrow> SharedTutorialArrow::Make() {
  return FactoryHelpers::create<SharedTutorialArrow>("shared/sharedTutorialArrow");
}

void SharedTutorialArrow::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  every(1, [this] { switchIt(); });
}

void SharedTutorialArrow::switchIt() {
  _hand1->show(!_hand1->ownShown());
  _hand2->show(!_hand1->ownShown());
}
