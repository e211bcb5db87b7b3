/*
 * Moves the content of a list until the item with this component is in view. scroll() halts the
 * list, waits a frame, works out the target and starts a tween, at whose end the component is
 * destroyed and the callback runs. Without a list above the item it destroys itself at once and no
 * callback runs.
 */
#include "core/lists/ScrollToChicklet.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Scroll.h"

void MonoTray::ScrollToChicklet::describe(Class<ScrollToChicklet>&) {}

void MonoTray::ScrollToChicklet::scroll(PlacementType placementType, std::function<void()> callback,
                                        float duration) {
  Ref<Scroll> list = node().above<Scroll>();
  if (!list || !list->content) return destroy(this);
  if (list->horizontal)
    list->setNormalised({0, list->normalised().y});
  else
    list->stop();
  nextFrame(later(this, [this, list, placementType, callback = std::move(callback), duration] {
    if (!list || !list->content) return;
    // The tween moves the content, not the item, so it can outlast this component; hence the Ref.
    Tween::LocalMove(list->content, target(*list, placementType), duration)
        .then([self = Ref<Component>(this), callback] {
          destroy(self);
          if (callback) callback();  // also when the item has gone on the way
        });
  }));
}

Vector MonoTray::ScrollToChicklet::target(const Scroll& scroll, PlacementType placementType) const {
  const Node& content = *scroll.content;
  Vector item = content.toLocal(node().centre()), place = content.position();
  Rect viewport = content.parent()->rect(), whole = content.rect();
  // No further than the list goes; a short one stays at its beginning.
  if (scroll.horizontal)
    place.x = std::min(viewport.x - whole.x,
                       std::max(viewport.right() - whole.right(), viewport.centre().x - item.x));
  // With a viewport from -300 to 300, content from -1000 to 0 and an item 100 high at -400, Top
  // gives 250 + 400 = 650, within the limits of 300 and 700.
  if (scroll.vertical) {
    float edge = placementType == PlacementType::Top ? viewport.top() - node().height() / 2
                                                     : viewport.centre().y;
    place.y = std::max(viewport.top() - whole.top(), std::min(viewport.y - whole.y, edge - item.y));
  }
  return place;
}
