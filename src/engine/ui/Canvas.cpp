/*
 * Fits canvases to the screen and to the camera that draws them, and answers for nodes where they
 * lie on the screen. FitAll() runs fit() on each shown canvas; that compares what the placement
 * depends on with the last time and rewrites the node only when something differs. drawnBy()
 * decides between camera and plain pixels for the fitting as well as for the conversions of Node
 * at the end.
 */
#include "engine/ui/Canvas.h"

#include <algorithm>
#include <tuple>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/system/Screen.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Painter.h"

static constexpr float distanceOfPlane = 10;

static Enumeration<Canvas::Kind> kinds{{"Pixels", Canvas::Kind::Pixels},
                                       {"Camera", Canvas::Kind::Camera},
                                       {"World", Canvas::Kind::World}};

static Global<std::vector<Canvas*>> canvases;

void Canvas::describe(Class<Canvas>& c) {
  c.field("kind", &Canvas::kind).field("camera", &Canvas::camera).field("order", &Canvas::order);
  c.field("reference", &Canvas::reference).field("match", &Canvas::match);
}

Canvas* Canvas::Of(const Node& node) { return node.above<Canvas>(); }

void Canvas::create() {
  static Global<int> made{0};
  // A running number, so that before() can tell canvases of equal order apart.
  _age = ++made.get();
  fit();
}

void Canvas::shown() { canvases->push_back(this); }
void Canvas::hidden() { std::erase(*canvases, this); }
const std::vector<Canvas*>& Canvas::Shown() { return canvases; }

void Canvas::FitAll() {
  // Goes over a copy, so the loop holds even if the list of shown canvases changes meanwhile.
  for (Canvas* canvas : std::vector(*canvases)) canvas->fit();
}

bool Canvas::nested() const { return node().parent() && Of(*node().parent()); }

Camera* Canvas::drawnBy() const {
  if (kind == Kind::World) return ::Camera::Main();
  if (kind == Kind::Camera && camera) return camera.get();
  const Canvas* above = node().parent() ? Of(*node().parent()) : nullptr;
  // Asks upwards until some canvas names a camera; a null at the top means pixels.
  return above ? above->drawnBy() : nullptr;
}

bool Canvas::before(const Canvas& other) const {
  auto key = [](const Canvas& canvas) {
    // False sorts before true, so canvases of the kind World come before the others whatever their
    // order is.
    return std::tuple(canvas.kind != Kind::World, canvas.order, canvas._age);
  };
  return key(*this) < key(other);
}

float Canvas::pixelsPerUnit() const {
  const float byWidth = Screen::Width / reference.x, byHeight = Screen::Height / reference.y;
  // Values other than 0 and 1 are not blended but take the smaller factor. A reference of 1080 x
  // 1920 on a screen of 1080 x 2400 gives 1 by width and 1.25 by height, so match 0.5 gives 1.
  return match == 0 ? byWidth : match == 1 ? byHeight : std::min(byWidth, byHeight);
}

// Costs next to nothing while all that its place depends on stays as it was.
void Canvas::fit() {
  if (kind == Kind::World || nested()) return;
  const ::Camera* by = drawnBy();
  const Node* parent = node().parent();
  float pixels = pixelsPerUnit();
  // Before a camera, pixels become world units: if it sees 22 units over 1920 pixels, a factor of
  // 1 becomes a scale of about 0.0115.
  float scale = by ? pixels * by->heightAt(distanceOfPlane) / Screen::Height : pixels;
  Fitted now{by,
             by ? by->node().moves() : 0,
             parent ? parent->moves() : 0,
             Screen::Width,
             Screen::Height,
             scale};
  // The counts from moves() stand for the places of camera and parent. Anything new that the
  // placement below reads must go into Fitted as well, or a change of it goes unnoticed.
  if (now == _fitted) return;
  _fitted = now;

  Vector around = parent ? parent->worldScale() : Vector{1, 1, 1};
  node().setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  node().setPivot({0.5f, 0.5f});
  // In reference units: 1080 x 2400 pixels at a factor of 1.25 make 864 x 1920.
  node().setSizeDelta({Screen::Width / pixels, Screen::Height / pixels});
  // Dividing by the parent's scale cancels it, so the canvas ends up with the wanted scale in the
  // world.
  node().setScale(Vector{scale / around.x, scale / around.y, scale / around.z});
  node().setWorldPosition(by ? by->viewportToWorld({0.5f, 0.5f, distanceOfPlane})
                             : Vector{Screen::Width / 2, Screen::Height / 2});
  node().setWorldRotation(by ? by->node().matrix().rotation() : Rotation());
}

void Canvas::draw(Painter& painter) { painter.begin(*this); }

// --- What nodes know about the screen ---

Vector Node::toScreen(Vector worldPoint) const {
  // A node below no canvas is seen by the main camera. Without any camera world units are pixels,
  // and the point is returned as it is.
  const Canvas* canvas = Canvas::Of(*this);
  const Camera* camera = canvas ? canvas->drawnBy() : Camera::Main();
  return camera ? camera->worldToScreen(worldPoint) : worldPoint;
}

std::optional<Vector> Node::localAt(Vector screenPoint) const {
  const Canvas* canvas = Canvas::Of(*this);
  const Camera* camera = canvas ? canvas->drawnBy() : Camera::Main();
  Ray ray =
      camera ? camera->ray(screenPoint) : Ray{{screenPoint.x, screenPoint.y, -1000}, {0, 0, 1}};
  Matrix inverse = matrix().inverse();
  Vector from = inverse.point(ray.origin), along = inverse.direction(ray.direction);
  // The ray runs along the node's plane and has no single meeting point with it.
  if (std::abs(along.z) < 1e-9f) return {};
  // Slides along the ray to where the node's own z is 0: from z -1000 with a step of 1 that is
  // 1000 steps.
  return from - along * (from.z / along.z);
}
