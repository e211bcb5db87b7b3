#pragma once
#include "base/Value.h"
#include "engine/scene/Component.h"

// Pans, zooms and slides the grid, and lets it glide on; some of it always stays in sight.
class ClubBoardMotor : public Component {
  DESCRIBED(ClubBoardMotor, Component)
 public:
  void lockMovement();                                // pan() counts from where the grid is now
  void pan(Vector movement);                          // in every frame of a drag
  void zoom(float zoomSpeed);                         // about the cell under the pinch or the mouse
  void slideToPosition(Vector pos, Action callback);  // brings that point of the grid into view

  void frame() override;

 private:
  Node& grid() const;
  void setPosition(Vector target);

  Vector _startPos, _velocity;
  bool _controlled = false;  // by a finger, in this frame
};
