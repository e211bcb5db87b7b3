#pragma once
#include <utility>
#include <vector>

#include "engine/scene/Component.h"
#include "services/rooms/RoomClient.h"

// Notes when the match has its players. Instructions that wait for that moment, each with its
// player's id, are dropped.
class InterruptEventObserver : public Component {
  DESCRIBED(InterruptEventObserver, Component)
 public:
  void start() override;

 private:
  bool _playersReady = false;
  std::vector<std::pair<int, RoomEvent>> _pendingInstructions;
};
