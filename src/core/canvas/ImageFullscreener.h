#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

class Image;

// Makes a picture cover its whole canvas, margins included. What is too much sticks out on one
// axis.
class ImageFullscreener : public Component {
  DESCRIBED(ImageFullscreener, Component)
 public:
  void fixTheSize();
  void create() override;
  void start() override;
  void frame() override;  // again when the window has changed

 private:
  Vector size() const;   // whose shape it keeps
  Vector inset() const;  // from the middle of what lies between the margins to that of the canvas

  Ref<Image> _referenceImage;  // none: the one beside it
  bool _useRectDimensions = false, _perserveAspect = false, _fixOnStart = true;
  bool _onlyEnlarges = false;  // for scenery, which keeps the size of what stands in front of it
  Vector _place;               // the template's
  Vector _covered, _inset;
};
