#pragma once
#include <vector>

#include "base/Vector.h"
#include "engine/scene/Component.h"

class Camera;

// The surface for the interface elements below it. It gives its node a place, a scale and a
// rectangle, so that the screen is `reference` wide (match 0) or high (match 1), or shows at least
// all of it (match 0.5). Below another canvas it keeps what it has and only decides when it is
// drawn.
class Canvas : public Component {
  DESCRIBED(Canvas, Component)
 public:
  // Pixels: over everything; one unit of the world is one pixel. Camera: on a plane 10 in front of
  // its camera. World: as an object at its own place, seen by the main camera.
  enum class Kind { Pixels, Camera, World };

  Kind kind = Kind::Pixels;
  // For the kind Camera. Without one it is drawn like the canvas above, else like Pixels.
  Ref<::Camera> camera;
  int order = 0;  // among the canvases of one camera; then the older is drawn first
  Vector reference{1080, 1920};
  float match = 1;

  static Canvas* Of(const Node& node);  // the nearest on it or above
  static const std::vector<Canvas*>& Shown();

  ::Camera* drawnBy() const;  // none for pixels
  bool nested() const;
  float pixelsPerUnit() const;             // of a reference unit
  bool before(const Canvas& other) const;  // in the drawing order of their camera
  void fit();                              // to the present screen and camera
  static void FitAll();                    // layout calls it

  void create() override;
  void shown() override;
  void hidden() override;
  void draw(Painter& painter) override;

 private:
  struct Fitted {  // all that its placement depends on
    const ::Camera* by = nullptr;
    uint32_t cameraMoves = 0, parentMoves = 0;
    float width = 0, height = 0, scale = 0;
    bool operator==(const Fitted&) const = default;
  };

  int _age = 0;
  Fitted _fitted;
};
