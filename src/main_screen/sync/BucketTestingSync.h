#pragma once
#include <memory>

#include "base/Global.h"
#include "engine/scene/Component.h"

// Reports the changes in what the player's test measures. The first module starts that for the
// whole run.
class BucketTestingSync : public Component {
  DESCRIBED(BucketTestingSync, Component)
 public:
  enum class MetricType { Progress, Goal };

  void start() override;

 private:
  class Tracker;
  static void onMeChanged();

  static inline Global<std::shared_ptr<Tracker>> _Tracker;
};
