/*
 * Shows a short notice at a given place, then removes it and calls back. Over turns a place in the
 * world into one on the canvas and hands it to Make, which creates the node and starts it. From
 * then on the notice runs by itself: one sequence grows, lifts and fades it, and its last step
 * destroys the node.
 */
#include "club_board/hand/SharedClubMaxTiles.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"

void SharedClubMaxTiles::describe(Class<SharedClubMaxTiles>& c) {
  c.field("_container", &SharedClubMaxTiles::_container)
      .field("_group", &SharedClubMaxTiles::_group);
  c.field("_text", &SharedClubMaxTiles::_text);
}

Ref<SharedClubMaxTiles> SharedClubMaxTiles::Make(Vector startPos, std::function<void()> callback,
                                                 const std::string& text) {
  auto notice = FactoryHelpers::create<SharedClubMaxTiles>("shared/sharedClubMaxTiles");
  notice->make(startPos, std::move(callback), text);
  return notice;
}

Ref<SharedClubMaxTiles> SharedClubMaxTiles::Over(const Node& inWorld,
                                                 std::function<void()> callback,
                                                 const std::string& text) {
  return Make(SceneHelpers::OnCanvas(inWorld.worldPosition()), std::move(callback), text);
}

void SharedClubMaxTiles::make(Vector startPos, std::function<void()> callback,
                              const std::string& text) {
  // An empty text leaves the one that the prefab brings along.
  if (!text.empty()) _text->setText(text);
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  node().setWorldPosition(startPos);
  constexpr float margin = 32;  // to the edge of the screen
  // In a parent 1080 wide, a container of 400 leaves (1080 - 400) / 2 - 32 = 308 to either side,
  // so an x of 500 becomes 308. A container too wide for its parent gives 0 and is centred; a
  // negative room would turn the bounds of the clamp round.
  const float room = std::max(0.0f, (node().parent()->width() - _container->width()) / 2 - margin);
  node().setAnchored({std::clamp(node().anchored().x, -room, room), node().anchored().y});
  // It must start from nothing for the first tween to grow it.
  node().setScale(0);
  Sequence()
      .append(Tween::Scale(node(), 1, 1))
      .join(Tween::AnchoredY(_container, 48, 1).ease(Ease::OutCirc))
      .append(Tween::Fade(_group, 0, 0.5f))
      .then(later(this, [this, callback] {
        destroy(node());
        if (callback) callback();
      }));
}
