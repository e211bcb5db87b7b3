/*
 * Builds the banner from its asset on the UI layer of the canvas; with an empty text the wording
 * of the asset itself stays.
 */
#include "match_screen/touch/SharedPickATile.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

void SharedPickATile::describe(Class<SharedPickATile>&) {}

Ref<SharedPickATile> SharedPickATile::Make(const std::string& text) {
  auto banner = FactoryHelpers::create<SharedPickATile>("shared/sharedPickATile");
  TransformExtensions::SetCanvasLayer(banner->node(), CanvasManager::Layer::UI);
  if (!text.empty()) banner->node().below<Text>()->setText(text);
  return banner;
}
