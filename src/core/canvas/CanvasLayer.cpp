/*
 * Builds the canvas of one layer and decides when it is seen. Hiding is counted, and being unused
 * holds one of those counts, so a first use shows the layer only if no other turnOff() is
 * outstanding. World space has a count of its own, while its bit in the main camera's mask is
 * shared by the layers.
 */
#include "core/canvas/CanvasLayer.h"

#include "core/canvas/CameraFinder.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Canvas.h"

static constexpr int layerOfWorldSpace = 5;  // of what is rendered

void CanvasManager::CanvasLayer::describe(Class<CanvasLayer>&) {}

void CanvasManager::CanvasLayer::setup(Layer layer, int sortOrder, bool autoMargins) {
  const Ref<Camera>& camera = SINGLETON->_screenSpaceOverlayCamera;
  auto& canvas = node().add<Canvas>();
  canvas.order = sortOrder;
  // This layer outlives the scene's manager, so it is not given that manager's camera.
  if (layer == Layer::DoNotDestroy) {
    Scene::Keep(node());
  } else if (camera) {
    canvas.kind = Canvas::Kind::Camera;
    canvas.camera = camera;
    node().setLayer(layerOfWorldSpace);
  }
  if (autoMargins) {
    auto& row = node().add<Row>();
    row.setControlsWidth(true);
    row.setControlsHeight(true);
    row.setAlignment(Alignment::Centre);
    _middle = Node::Make("middle", &node());
    _middle->makeElement();
    _middle->add<LayoutElement>().setFlexible({1, 1});
  }
  // Takes the first count of hiding, which the first isNotEmpty() gives back.
  isEmpty();
}

void CanvasManager::CanvasLayer::fitLike(const Canvas& canvas) {
  node().need<Canvas>().reference = canvas.reference;
  node().need<Canvas>().match = canvas.match;
  // setup() makes _middle and the Row together, so the one tells of the other.
  if (_middle) node().need<Row>().setPadding(Padding());
}

void CanvasManager::CanvasLayer::turnOn() {
  if (--_offCount > 0) return;
  node().show();
  Layout::Settle();  // at once, since views move here that keep their place on the screen
}
void CanvasManager::CanvasLayer::turnOff() {
  if (_offCount++ == 0) node().hide();
}

CanvasManager::CanvasLayer& CanvasManager::CanvasLayer::isEmpty() {
  // The exchange lets repeated calls count once; otherwise one isNotEmpty() could not undo them.
  if (!std::exchange(_empty, true)) turnOff();
  return *this;
}
CanvasManager::CanvasLayer& CanvasManager::CanvasLayer::isNotEmpty() {
  if (std::exchange(_empty, false)) turnOn();
  return *this;
}

void CanvasManager::CanvasLayer::worldSpaceOn() {
  if (_worldSpace++ > 0) return;
  node().need<Canvas>().kind = Canvas::Kind::World;
  CameraFinder::Main()->layers |= 1 << layerOfWorldSpace;
}

void CanvasManager::CanvasLayer::worldSpaceOff() {
  if (--_worldSpace > 0) return;
  auto& canvas = *node().get<Canvas>();
  canvas.kind = canvas.camera ? Canvas::Kind::Camera : Canvas::Kind::Pixels;
  // Another layer may still need the shared bit. This one no longer counts, as its own count has
  // just run out.
  for (const auto& [layer, other] : SINGLETON->_layers)
    if (other->inWorldSpace()) return;
  CameraFinder::Main()->layers &= ~(1 << layerOfWorldSpace);
}
