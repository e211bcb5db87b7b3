/*
 * Creates the style guide from its template. The canvas layer is set in start, not in Make, so it
 * does not depend on who created the object.
 */
#include "core/SharedStyleGuide.h"

#include "core/FactoryHelpers.h"
#include "core/TransformExtensions.h"
#include "engine/values/Class.h"

void SharedStyleGuide::describe(Class<SharedStyleGuide>&) {}

Ref<SharedStyleGuide> SharedStyleGuide::Make() {
  return FactoryHelpers::create<SharedStyleGuide>("shared/sharedStyleGuide");
}
void SharedStyleGuide::start() { TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI); }
