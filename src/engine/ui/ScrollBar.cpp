/*
 * Fits the thumb to the scroll in every frame by anchors alone, as shares of the track's height.
 */
#include "engine/ui/ScrollBar.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Scroll.h"

void ScrollBar::describe(Class<ScrollBar>& c) {
  c.field("scroll", &ScrollBar::scroll).field("thumb", &ScrollBar::thumb);
}

void ScrollBar::frame() {
  constexpr float leastShare = 0.1f;
  const float window = scroll->content->parent()->height(), all = scroll->content->height();
  thumb->show(all > window);
  if (all <= window) return;
  // A window of 250 over a list of 1000 gives a share of 0.25; at the upper end below is 0.75, so
  // the thumb ends at 1.
  const float share = std::max(leastShare, window / all),
              below = scroll->normalised().y * (1 - share);
  thumb->setAnchors({0, below}, {1, below + share});
}
