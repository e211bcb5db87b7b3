#pragma once
#include "engine/scene/Component.h"

class SharedGameBoard;

// Steps the main camera back until the whole board is on the screen, and again whenever the window
// gets another shape.
class CameraPositionManager : public Component {
  DESCRIBED(CameraPositionManager, Component)
 public:
  void start() override;
  void frame() override;
  float fittingSize() const { return _fittingSize; }  // of the camera, for the present shape

 private:
  Ref<SharedGameBoard> _gb;
  float _restingSize = 0, _fittingSize = 0;
  float _fittedAspect = 0;  // of the screen that the board was last seen to fit
};
