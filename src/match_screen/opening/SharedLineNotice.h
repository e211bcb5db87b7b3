#pragma once
#include "engine/scene/Node.h"

// Says above the table that this device has lost the room. The player can go on moving his tiles.
class SharedLineNotice : public Component {
  DESCRIBED(SharedLineNotice, Component)
 public:
  static Ref<SharedLineNotice> Make();
  void leave();
  void frame() override;

 private:
  bool _leaving = false;
};
