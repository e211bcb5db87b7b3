/*
 * Shows a sky whose flock drifts without end, and keeps a shared reference through which it can be
 * faded out and destroyed from anywhere.
 */
#include "presentation/scenery/SharedNightSky.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "presentation/scenery/Parallaxer.h"

void SharedNightSky::describe(Class<SharedNightSky>& c) {
  c.field("_actAsSinglton", &SharedNightSky::_actAsSinglton)
      .field("_flock", &SharedNightSky::_flock);
  c.global("Make", &SharedNightSky::Make)
      .global("DestroySingleton", &SharedNightSky::DestroySingleton);
}

Ref<SharedNightSky> SharedNightSky::Make() {
  auto sky = FactoryHelpers::create<SharedNightSky>("shared/sharedNightSky");
  return sky ? sky->make() : nullptr;
}

SharedNightSky* SharedNightSky::make() {
  if (_actAsSinglton) _Singleton = this;
  return this;
}

void SharedNightSky::start() {
  if (_flock)
    Tween::Number(0, -140, 12, later(this, [this](double to) { driftTo(float(to)); }))
        .ease(Ease::InOutSine)
        .loops(-1, Loop::Yoyo)
        .on(_flock);
  if (!_actAsSinglton) return;
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  node().toFirst();
}

void SharedNightSky::driftTo(float place) {
  // The tween gives places but pan() wants steps, so the last place is kept: from -10 to -13 is a
  // step of -3, scaled to world units.
  _flock->pan({(place - std::exchange(_drift, place)) * node().worldScale().x, 0});
}

void SharedNightSky::DestroySingleton() {
  // The reference is cleared first, so a second call during the fade finds nothing to destroy.
  Ref<SharedNightSky> sky = std::exchange(*_Singleton, nullptr);
  if (!sky) return;
  Ref<Node> node = sky->node();
  auto* group = node->get<Group>();
  if (!group) return destroy(node);
  Tween::Fade(group, 0, 0.2f).ease(Ease::Linear).then([node] { destroy(node); });
}
