/*
 * Makes the layers from the lowest to the highest and keeps them fitted to the screen. create()
 * remembers the scene canvas's own values, fits that canvas and then builds the layers, which copy
 * the fitted values. frame() repeats the fit and the copying when the window's size or safe area
 * has changed. The static lookups reach the layers through SINGLETON and need create() to have
 * run; StaticSetup() alone checks for that.
 */
#include "core/canvas/CanvasManager.h"

#include <cmath>

#include "core/canvas/CanvasExtensions.h"
#include "core/canvas/CanvasLayer.h"
#include "engine/names/Class.h"
#include "engine/system/Screen.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"

using Layer = CanvasManager::Layer;

static Enumeration<Layer> layers{{"ContextOverlay", Layer::ContextOverlay},
                                 {"BottomMost", Layer::BottomMost},
                                 {"UI", Layer::UI},
                                 {"Modal", Layer::Modal},
                                 {"TopMost", Layer::TopMost},
                                 {"DoNotDestroy", Layer::DoNotDestroy}};

void CanvasManager::describe(Class<CanvasManager>& c) {
  c.field("_autoMargins", &CanvasManager::_autoMargins);
  c.field("_screenSpaceOverlayCamera", &CanvasManager::_screenSpaceOverlayCamera);
}

// --- Fitting ---

CanvasManager::Screenful CanvasManager::Screenful::Now() {
  return {{Screen::Width, Screen::Height}, Screen::SafeArea};
}

void CanvasManager::create() {
  SINGLETON = this;
  _canvas = node().get<Canvas>();
  // Both are kept because fitCanvas() overwrites them on the canvas and starts from these values
  // each time.
  _reference = _canvas->reference;
  _match = _canvas->match;
  // Forced, since _SettedUp may still be set from an earlier manager. It has to come before
  // makeLayer(), which copies the fitted canvas.
  StaticSetup(true);
  _fitted = Screenful::Now();
  int sortOrder = 0;
  for (Layer layer :
       {Layer::ContextOverlay, Layer::BottomMost, Layer::UI, Layer::Modal, Layer::TopMost})
    _layers[layer] = makeLayer(layer, sortOrder++);
  // The first manager makes this layer, with order 5 after 0 to 4; later ones find it and enter it
  // in their own map.
  if (!_DoNotDestroyObj) _DoNotDestroyObj = makeLayer(Layer::DoNotDestroy, sortOrder).node();
  _layers[Layer::DoNotDestroy] = _DoNotDestroyObj->get<CanvasLayer>();
}

CanvasManager::CanvasLayer& CanvasManager::makeLayer(Layer layer, int sortOrder) {
  Node& node = Node::Make(layers.name(layer));
  auto& made = node.add<CanvasLayer>();
  made.setup(layer, sortOrder, _autoMargins);
  made.fitLike(*_canvas);
  return made;
}

void CanvasManager::frame() {
  if (_fitted == Screenful::Now()) return;
  _fitted = Screenful::Now();
  StaticSetup(true);
  for (const auto& [layer, made] : _layers) made->fitLike(*_canvas);
}

void CanvasManager::StaticSetup(bool forceSetup) {
  // Without a manager _SettedUp stays as it was, so a later call can still do the fitting.
  if (!SINGLETON || (_SettedUp && !forceSetup)) return;
  _SettedUp = true;
  SINGLETON->fitCanvas();
}

// Very narrow screens are fitted by their width, very wide ones by their height, so that nothing is
// cut. Then the canvas grows by the margins: what lies between them has the size that the scene was
// made for.
void CanvasManager::fitCanvas() {
  const float width = Screen::Width, height = Screen::Height, ratio = width / height;
  _Portrait = width < height;
  // 1080 by 2400 has the ratio 0.45, below 6/11 (about 0.55), and gets 0. 1920 by 1080 has 1.78,
  // below 11/6 (about 1.83), and keeps the scene's match.
  _canvas->match = ratio < 6.0f / 11 ? 0 : ratio > 11.0f / 6 ? 1 : _match;
  // Back to the scene's size first, or each new fit would add its margins to those of the last.
  _canvas->reference = _reference;
  Margins& padding = _Padding;
  padding = {};
  if (!_autoMargins) return;
  const Rect safe = Screen::SafeArea;
  const float k = _canvas->pixelsPerUnit();
  // Halves to the even neighbour.
  auto units = [k](float pixels) { return std::nearbyint(pixels / k); };
  // Pixels become whole units: with k = 3, a safe area that begins 100 pixels above the lower edge
  // gives 33 at the bottom.
  padding = {units(safe.x), units(width - safe.right()), units(height - safe.top()), units(safe.y)};
  _canvas->reference += Vector{padding.left + padding.right, padding.top + padding.bottom};
}

CanvasManager::Margins CanvasManager::Padding() {
  StaticSetup();
  return _Padding;
}
Rect CanvasManager::SafeArea() { return Screen::SafeArea; }

// --- Layers ---

Node& CanvasManager::GetLayer(Layer layer) {
  return SINGLETON->_layers[layer]->isNotEmpty().container();
}
Node& CanvasManager::GetLayerQuiet(Layer layer) { return SINGLETON->_layers[layer]->container(); }

Node& CanvasManager::GetLayerOf(const Node& object) {
  auto* layer = object.above<CanvasLayer>();
  // A layer that is found gives its own node, not its container. The fallback gives a container
  // and marks that layer as used.
  return layer ? layer->node() : GetLayer(Layer::ContextOverlay);
}

void CanvasManager::LayerOn(Layer layer) { SINGLETON->_layers[layer]->turnOn(); }
void CanvasManager::LayerOff(Layer layer) { SINGLETON->_layers[layer]->turnOff(); }

void CanvasManager::WorldSpaceOn(Layer untilLayer) {
  for (const auto& [layer, made] : SINGLETON->_layers)
    if (layer <= untilLayer) made->worldSpaceOn();
}
void CanvasManager::WorldSpaceOff(Layer untilLayer) {
  for (const auto& [layer, made] : SINGLETON->_layers)
    if (layer <= untilLayer) made->worldSpaceOff();
}

Vector CanvasManager::SizeDelta() {
  // The map runs in the order of the enumerators, so the lowest shown layer answers. With none
  // shown the size is zero.
  for (const auto& [layer, made] : SINGLETON->_layers)
    if (made->node().shown()) return made->container().sizeDelta();
  return {};
}

Vector CanvasManager::WorldToCanvasSpace(Layer layer, Vector position) {
  // GetLayer() marks the layer as used, so even this question can show an empty one.
  return CanvasExtensions::WorldToCanvas(GetLayer(layer).above<Canvas>()->node(), position);
}
float CanvasManager::LayerScale(Layer layer) { return 1 / GetLayer(layer).worldScale().x; }
