#pragma once
#include <map>

#include "core/machines/TickingTimer.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class ServerRequest;

// Has the missions renewed when their day has turned, and counts those that are open and those that
// can be claimed.
class MissionSync : public Component {
  DESCRIBED(MissionSync, Component)
 public:
  Event<int> onActiveMissionCountChange, onClaimableMissionCountChange;
  Event<const ServerRequest&> onAfterMissionSync;

  int activeMissionCount() const;
  int claimableCount() const { return _claimable; }
  int resetOffset() const;  // seconds after midnight, UTC
  int64_t lastRollover() const;
  int64_t timeToReset() const;
  void tick();

  void start() override;

 private:
  void follow();
  void countClaimable();

  float _scanFrequency = 5;
  // The requirements of the open missions, by their type.
  std::map<int, Held<OstrandML>> _listeners;
  int _claimable = 0;
  bool _asking = false;
  TickingTimer _timer;
};
