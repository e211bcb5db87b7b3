/*
 * Builds a banner on the UI layer and keeps the callback given to Make(); tapDone(), registered
 * under its name, runs it and then destroys the banner's node.
 */
#include "match_screen/touch/SharedSelectMultipleTiles.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

void SharedSelectMultipleTiles::describe(Class<SharedSelectMultipleTiles>& c) {
  c.field("_text", &SharedSelectMultipleTiles::_text)
      .operation("tapDone", &SharedSelectMultipleTiles::tapDone);
}

Ref<SharedSelectMultipleTiles> SharedSelectMultipleTiles::Make(std::function<void()> callback,
                                                               const std::string& message) {
  auto banner =
      FactoryHelpers::create<SharedSelectMultipleTiles>("shared/sharedSelectMultipleTiles");
  TransformExtensions::SetCanvasLayer(banner->node(), CanvasManager::Layer::UI);
  banner->_callback = std::move(callback);
  if (!message.empty()) banner->_text->setText(message);
  return banner;
}

void SharedSelectMultipleTiles::tapDone() {
  // Called without a check, so Make() needs a callback that is set: an empty std::function throws
  // here.
  _callback();
  destroy(node());
}
