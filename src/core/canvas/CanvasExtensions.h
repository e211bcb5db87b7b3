#pragma once
#include "base/Ref.h"

class Camera;
class Node;
struct Vector;

class CanvasExtensions {
 public:
  // Where on the canvas, counted from its middle, the camera shows a point of the world. None: the
  // main camera.
  static Vector WorldToCanvas(const Node& canvas, Vector worldPosition,
                              const Camera* camera = nullptr);
};
