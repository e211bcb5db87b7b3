#include "match_screen/opening/SharedLineNotice.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"

static constexpr float fadeSeconds = 0.3f;

void SharedLineNotice::describe(Class<SharedLineNotice>&) {}

Ref<SharedLineNotice> SharedLineNotice::Make() {
  auto notice = FactoryHelpers::create<SharedLineNotice>("shared/sharedLineNotice");
  TransformExtensions::SetCanvasLayer(notice->node(), CanvasManager::Layer::Modal);
  Tween::Fade(notice->node().get<Group>(), 1, fadeSeconds);
  return notice;
}

void SharedLineNotice::leave() {
  if (std::exchange(_leaving, true)) return;
  Tween::Fade(node().get<Group>(), 0, fadeSeconds).then(later(this, [this] { destroy(node()); }));
}
