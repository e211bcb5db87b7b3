#pragma once
#include <vector>

#include "base/Vector.h"
#include "engine/scene/Component.h"

struct Ray {
  Vector origin, direction;  // of length 1
  Vector at(float distance) const { return origin + direction * distance; }
};

// Looks along the z axis of its node. Screen points are pixels, viewport points go from 0 to 1;
// both count from the lower left corner, and their z is the distance along the view axis, which may
// be 0 or negative.
class Camera : public Component {
  DESCRIBED(Camera, Component)
 public:
  bool main = false;  // the one whose ray touches reach colliders through
  bool orthographic = true;
  float size = 11;             // half the height that an orthographic one sees
  float fieldOfView = 95.45f;  // the full vertical angle of a perspective
  float nearest = 0.3f, farthest = 100;
  int layers = -1;  // mask of the render layers that it draws
  int order = 0;    // later ones draw over earlier ones

  static Camera* Main();                       // none while no shown one is marked
  static const std::vector<Camera*>& Shown();  // in drawing order

  float aspect() const;                  // width / height of the screen
  float heightAt(float distance) const;  // what it sees there, in units

  Vector worldToScreen(Vector point) const;
  Vector screenToWorld(Vector point) const;
  Vector worldToViewport(Vector point) const;
  Vector viewportToWorld(Vector point) const;
  Vector screenToViewport(Vector point) const;
  Vector viewportToScreen(Vector point) const;
  Ray ray(Vector screenPoint) const;

  void shown() override;
  void hidden() override;

  Matrix toView() const;  // from the world into the space of the camera
  Matrix toClip() const;  // from the world to -1 .. 1
};
