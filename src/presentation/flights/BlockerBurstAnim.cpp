/*
 * Fades glowing images in and walks their nodes from corner to corner. start() subscribes
 * animateOut() to a blocker found above this node, or else in the scene, and gives each burst its
 * own loop, in which animate() moves it along one side and is called again when that tween ends.
 */
#include "presentation/flights/BlockerBurstAnim.h"

#include "core/dialogs/BlockerListeners.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Ornament.h"
#include "engine/ui/Image.h"

void BlockerBurstAnim::describe(Class<BlockerBurstAnim>& c) {
  c.field("_bursts", &BlockerBurstAnim::_bursts)
      .operation("animateOut", &BlockerBurstAnim::animateOut);
}

void BlockerBurstAnim::start() {
  auto* blocker = node().above<BlockerListeners>();
  if (!blocker) blocker = Scene::First<BlockerListeners>();
  if (blocker) _blocker = blocker->onAnimateOut.add(this, [this] { animateOut(); });
  for (const Ref<Node>& burst : _bursts) {
    if (!burst) continue;
    if (auto* image = burst->get<Image>()) {
      _burstImages.push_back(image);
      image->setAlpha(0);
      Tween::Fade(image, 1, 0.5f);
    }
    animate(burst);
  }
}

void BlockerBurstAnim::animate(Ref<Node> burst) {
  // Clockwise from the upper left.
  static constexpr Vector corners[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
  if (!burst) return;
  const auto at = std::ranges::find(corners, burst->anchorMin());
  const bool isInCorner = at != std::end(corners);
  // A burst at {0, 0} has index 3, so (3 + 1) % 4 leads back to {0, 1}; one that is in no corner
  // heads for a default Vector first.
  const Vector next = isInCorner ? corners[(at - corners + 1) % std::size(corners)] : Vector();
  Ornament way;
  way.append(Tween::Anchors(burst, next, next, _speed).ease(Ease::Linear));
  way.then(later(this, [this, burst] { animate(burst); }));
}

void BlockerBurstAnim::animateOut() {
  _blocker.end();
  for (const Ref<Image>& image : _burstImages)
    if (image) Tween::Fade(image, 0, 0.35f);
}
