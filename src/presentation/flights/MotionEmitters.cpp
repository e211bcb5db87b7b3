/*
 * Hangs pooled emitters on the container, or on this node if there is none, and counts how long
 * the node stands still. Once the count runs out, frame() returns them all and does nothing from
 * then on, since _active is not set again.
 */
#include "presentation/flights/MotionEmitters.h"

#include "base/Clock.h"
#include "core/lists/MonoPooler.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void MotionEmitters::describe(Class<MotionEmitters>& c) {
  c.field("_effectContainer", &MotionEmitters::_effectContainer);
  c.operation("addEmitter", &MotionEmitters::addEmitter);
}

void MotionEmitters::create() { addEmitter("effects/effect_tileTrail_generic"); }

void MotionEmitters::addEmitter(const std::string& path) {
  Ref<Node> emitter = MonoPooler::Get(path);
  if (!emitter) return;
  emitter->setParent(_effectContainer ? _effectContainer.get() : &node());
  emitter->setPosition({});
  _emitters.push_back(emitter);
}

void MotionEmitters::frame() {
  constexpr float patience = 0.25f;
  if (!_active) return;
  const Vector place = node().worldPosition();
  // With frames of 0.1 s the rest goes 0.25, 0.15, 0.05, -0.05, so the third still frame ends it;
  // one frame of movement refills it.
  if (place == _pos)
    _alive -= Clock::App().frame;
  else
    _alive = patience;
  _pos = place;
  if (_alive > 0) return;
  _active = false;
  for (const Ref<Node>& emitter : std::exchange(_emitters, {})) MonoPooler::Return(emitter.get());
}
