#pragma once
#include <map>

#include "base/Global.h"
#include "engine/scene/Node.h"
#include "engine/ui/Layout.h"

class Camera;
class Canvas;

// Beside the scene's canvas. Makes the full-screen layers that every view lies on, anew with each
// scene, and fits them to the screen: to its shape, and clear of notches and rounded corners.
class CanvasManager : public Component {
  DESCRIBED(CanvasManager, Component)
 public:
  enum class Layer {
    ContextOverlay,
    BottomMost,  // what was lifted out of a list
    UI,
    Modal,
    TopMost,
    DoNotDestroy  // stays when the scene is loaded anew
  };
  using Margins = LayoutGroup::Padding;
  class CanvasLayer;

  static inline Global<Ref<CanvasManager>> SINGLETON;

  // Where its views go; shows it when it is used for the first time.
  static Node& GetLayer(Layer layer);
  static Node& GetLayerQuiet(Layer layer);      // without showing it
  static Node& GetLayerOf(const Node& object);  // the layer that holds it, else the lowest
  static void LayerOn(Layer layer);             // one for each LayerOff
  static void LayerOff(Layer layer);
  // All up to this one become part of what the main camera sees.
  static void WorldSpaceOn(Layer untilLayer);
  static void WorldSpaceOff(Layer untilLayer);

  static Margins Padding();   // what the device needs at the edges, in whole reference units
  static Rect SafeArea();     // in pixels
  static Vector SizeDelta();  // of the first layer that is shown
  static Vector WorldToCanvasSpace(Layer layer, Vector position);
  static float LayerScale(Layer layer);  // reference units per unit of the world
  // Fits the scene's canvas to the present screen.
  static void StaticSetup(bool forceSetup = false);

  bool autoMargins() const { return _autoMargins; }

  void create() override;
  void frame() override;  // fits everything again when the window has changed

 private:
  struct Screenful {
    Vector size;
    Rect safeArea;
    static Screenful Now();
    bool operator==(const Screenful&) const = default;
  };

  void fitCanvas();
  CanvasLayer& makeLayer(Layer layer, int sortOrder);

  static inline Global<Margins> _Padding;
  static inline Global<bool> _Portrait, _SettedUp;
  static inline Global<Ref<Node>> _DoNotDestroyObj;

  std::map<Layer, Ref<CanvasLayer>> _layers;
  bool _autoMargins = true;
  Ref<Camera> _screenSpaceOverlayCamera;  // draws all layers but the last
  Ref<Canvas> _canvas;                    // of the scene
  Vector _reference;                      // of the canvas, as the scene has it
  float _match = 1;
  Screenful _fitted;
};
