/*
 * Fades a notice in above the table and keeps it until leave is called, or until the dialog about
 * a ban turns up. It then fades out and destroys its own node.
 */
#include "match_screen/opening/SharedLineNotice.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "social/friends/ModalUserBanned.h"

static constexpr float fadeSeconds = 0.3f;

void SharedLineNotice::describe(Class<SharedLineNotice>&) {}

Ref<SharedLineNotice> SharedLineNotice::Make() {
  auto notice = FactoryHelpers::create<SharedLineNotice>("shared/sharedLineNotice");
  TransformExtensions::SetCanvasLayer(notice->node(), CanvasManager::Layer::Modal);
  Tween::Fade(notice->node().get<Group>(), 1, fadeSeconds);
  return notice;
}

// Whoever is banned reads of that instead.
void SharedLineNotice::frame() {
  if (Scene::First<ModalUserBanned>()) leave();
}

void SharedLineNotice::leave() {
  // Only the first call counts, as frame may call this again and again while the fade runs.
  if (std::exchange(_leaving, true)) return;
  // A notice that leaves early may still be fading in.
  Tween::Stop(node().get<Group>());
  Tween::Fade(node().get<Group>(), 0, fadeSeconds).then(later(this, [this] { destroy(node()); }));
}
