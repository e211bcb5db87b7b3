#pragma once
#include "base/Global.h"
#include "engine/scene/Component.h"

class Parallaxer;

// The sky behind the welcome and loading screens.
class SharedNightSky : public Component {
  DESCRIBED(SharedNightSky, Component)
 public:
  static Ref<SharedNightSky> Make();
  static void DestroySingleton();  // fades it out

  SharedNightSky* make();
  void start() override;

 private:
  void driftTo(float place);

  static inline Global<Ref<SharedNightSky>> _Singleton;
  bool _actAsSinglton = true;
  Ref<Parallaxer> _flock;  // drifts to and fro, the near birds further than the far ones
  float _drift = 0;        // in reference units
};
