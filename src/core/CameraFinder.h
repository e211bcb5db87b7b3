#pragma once
#include "engine/ui/Camera.h"
#include "engine/values/Global.h"

// The cameras of the scene; none while there is none.
class CameraFinder {
 public:
  static Ref<Camera> Main();
  static Ref<Camera> UI();
  static Ref<Camera> Overlay();

 private:
  static inline Global<Ref<Camera>> _Main, _UI, _Overlay;
};
