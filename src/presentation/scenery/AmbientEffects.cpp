/*
 * Creates three effects from their templates and, for the two trails, puts them on the UI canvas
 * layer once they start. The candle flame has no start() of its own and stays on the layer it has.
 */
#include "presentation/scenery/AmbientEffects.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"

void SharedCandleFlame::describe(Class<SharedCandleFlame>& c) {
  c.global("Make", &SharedCandleFlame::Make);
}
void SharedCanvasTrail::describe(Class<SharedCanvasTrail>& c) {
  c.global("Make", &SharedCanvasTrail::Make);
}
void SharedParticleTrail::describe(Class<SharedParticleTrail>& c) {
  c.global("Make", &SharedParticleTrail::Make);
}

// The template has to carry this component, as the result is handed on as that type.
Ref<SharedCandleFlame> SharedCandleFlame::Make() {
  return FactoryHelpers::create<SharedCandleFlame>("shared/sharedCandleFlame");
}
Ref<SharedCanvasTrail> SharedCanvasTrail::Make() {
  return FactoryHelpers::create<SharedCanvasTrail>("shared/sharedCanvasTrail");
}
Ref<SharedParticleTrail> SharedParticleTrail::Make() {
  return FactoryHelpers::create<SharedParticleTrail>("shared/sharedParticleTrail");
}

void SharedCanvasTrail::start() {
  // Done here and not in Make(), so a trail that comes as part of another template gets its layer
  // too.
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}
void SharedParticleTrail::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}
