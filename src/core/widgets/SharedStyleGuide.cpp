/*
 * Creates its view from the template shared/sharedStyleGuide and puts it on the UI layer when it
 * starts.
 */
#include "core/widgets/SharedStyleGuide.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"

void SharedStyleGuide::describe(Class<SharedStyleGuide>&) {}

Ref<SharedStyleGuide> SharedStyleGuide::Make() {
  return FactoryHelpers::create<SharedStyleGuide>("shared/sharedStyleGuide");
}
void SharedStyleGuide::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}
