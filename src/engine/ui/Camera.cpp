/*
 * Keeps the list of shown cameras and converts points between world, viewport and screen. The
 * conversions rest on heightAt(), which gives the visible height at a distance for both
 * projections, and on aspect() for the width. The screen versions only scale the viewport ones by
 * the screen's size, and ray() is built from two of those conversions.
 */
#include "engine/ui/Camera.h"

#include <algorithm>
#include <numbers>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/system/Screen.h"

static Global<std::vector<Camera*>> cameras;

void Camera::describe(Class<Camera>& c) {
  c.field("main", &Camera::main)
      .field("orthographic", &Camera::orthographic)
      .field("size", &Camera::size);
  c.field("fieldOfView", &Camera::fieldOfView)
      .field("layers", &Camera::layers)
      .field("order", &Camera::order);
  c.field("nearest", &Camera::nearest).field("farthest", &Camera::farthest);
}

void Camera::shown() { cameras->push_back(this); }
void Camera::hidden() { std::erase(*cameras, this); }

// Sorts when asked, because order is a plain field that can change at any time without notice.
// Equal orders keep their present sequence. The shared list itself is rearranged, so Main()
// searches it in the new sequence too.
const std::vector<Camera*>& Camera::Shown() {
  auto byOrder = [](Camera* a, Camera* b) { return a->order < b->order; };
  if (!std::is_sorted(cameras->begin(), cameras->end(), byOrder))
    std::stable_sort(cameras->begin(), cameras->end(), byOrder);
  return cameras;
}

Camera* Camera::Main() {
  for (Camera* camera : *cameras)
    if (camera->main) return camera;
  return nullptr;
}

float Camera::aspect() const { return Screen::Width / Screen::Height; }

float Camera::heightAt(float distance) const {
  if (orthographic) return 2 * size;
  // Dividing by 360 both halves the angle and turns degrees into radians. An angle of 90 at
  // distance 10 gives 2 * 10 * tan(45°) = 20.
  return 2 * distance * std::tan(fieldOfView * std::numbers::pi_v<float> / 360);
}

// Without the scale of the node, which would bend what it sees.
Matrix Camera::toView() const {
  const Matrix& place = node().matrix();
  // The right factor works first: the point is moved so that the camera is the origin, then turned
  // back. The other way round the position would be taken off along the wrong axes.
  return Matrix::Turn(place.rotation().inverse()) * Matrix::Translation(-place.position());
}

Matrix Camera::toClip() const {
  if (!orthographic)
    return Matrix::Perspective(fieldOfView, aspect(), nearest, farthest) * toView();
  // With size 11 and a screen half as wide as high, it sees 5.5 to each side and 11 up and down.
  float wide = size * aspect();
  return Matrix::Orthographic(-wide, wide, -size, size, nearest, farthest) * toView();
}

// At distance 0 a perspective sees nothing but one point.
Vector Camera::worldToViewport(Vector point) const {
  // Behind a perspective camera z and the height are both negative, which mirrors the point about
  // the middle, so look at z before using x and y.
  Vector seen = toView().point(point);
  float height = heightAt(seen.z), width = height * aspect();
  if (height == 0) return {0.5f, 0.5f, seen.z};
  return {seen.x / width + 0.5f, seen.y / height + 0.5f, seen.z};
}

// The z of the point is how far from the camera the place is wanted.
Vector Camera::viewportToWorld(Vector point) const {
  float height = heightAt(point.z), width = height * aspect();
  Vector seen{(point.x - 0.5f) * width, (point.y - 0.5f) * height, point.z};
  // Undoes toView(): turned first, then moved, and again without the node's scale.
  return node().matrix().rotation() * seen + node().worldPosition();
}

Vector Camera::screenToViewport(Vector point) const {
  return {point.x / Screen::Width, point.y / Screen::Height, point.z};
}
Vector Camera::viewportToScreen(Vector point) const {
  return {point.x * Screen::Width, point.y * Screen::Height, point.z};
}
Vector Camera::worldToScreen(Vector point) const {
  return viewportToScreen(worldToViewport(point));
}
Vector Camera::screenToWorld(Vector point) const {
  return viewportToWorld(screenToViewport(point));
}

Ray Camera::ray(Vector screenPoint) const {
  // Two points one unit apart in depth give the direction in either projection: parallel rays for
  // an orthographic camera, spreading ones for a perspective. The ray begins on the near plane,
  // not at the camera.
  Vector from = screenToWorld({screenPoint.x, screenPoint.y, nearest});
  Vector to = screenToWorld({screenPoint.x, screenPoint.y, nearest + 1});
  return {from, (to - from).normalised()};
}
