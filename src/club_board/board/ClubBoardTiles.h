#pragma once
#include "base/Event.h"
#include "engine/scene/Component.h"

// Lets the tiles glow by the verdict on the word that is being laid.
class ClubBoardTiles : public Component {
  DESCRIBED(ClubBoardTiles, Component)
 public:
  void init();  // for each main screen
  void updateClubTileGlows();
};
