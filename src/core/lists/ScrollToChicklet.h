#pragma once
#include "core/lists/MonoTray.h"

class Scroll;

// On an item while the list around it is scrolled to it.
class MonoTray::ScrollToChicklet : public Component {
  DESCRIBED(ScrollToChicklet, Component)
 public:
  void scroll(PlacementType placementType, std::function<void()> callback, float duration);

 private:
  // Place of the content in the viewport.
  Vector target(const Scroll& scroll, PlacementType placementType) const;
};
