#pragma once
#include "match_screen/racks/RackArea.h"

// The rack and the cards of the player on this device, at the bottom.
class SharedPlayerArea : public RackArea {
  DESCRIBED(SharedPlayerArea, RackArea)
 public:
  static Ref<SharedPlayerArea> Make();

 private:
  void deal(SharedTile& tile) override;
  void deal(SharedSpell& card) override;
};
