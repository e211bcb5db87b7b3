#pragma once
#include <cstdint>

#include "data/Forward.h"
#include "engine/scene/Component.h"

// Questions about rows that a worker is busy with. Such a row names its worker in the column
// "worker".
class WorkersSync : public Component {
  DESCRIBED(WorkersSync, Component)
 public:
  static bool IsBeingWorkedOn(const OstrandRow& row);
  static Held<OstrandRow> GetWorker(const OstrandRow& row);  // or none
  static int64_t EndTime(const OstrandRow& row);             // -1 without a worker
  static int TimeLeft(const OstrandRow& row);
  // From 1 down to 0.
  static float TimeLeftProgress(const OstrandRow& row);
  // None: the player.
  static bool HasAvailableWorkerOfType(int typeId, Held<OstrandObject> target = nullptr);
};
