#pragma once
#include "base/Global.h"
#include "engine/ui/Camera.h"

// The cameras of the scene; none while there is none.
class CameraFinder {
 public:
  static Ref<Camera> Main();
  static Ref<Camera> UI();
  static Ref<Camera> Overlay();
  // Nodes on it are drawn by that one alone, above the interface.
  static constexpr int OverlayLayer = 8;

 private:
  static inline Global<Ref<Camera>> _Main, _UI, _Overlay;
};
