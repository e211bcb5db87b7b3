#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

class Text;

// Letters that change their colour one after the other, and back with the next pass.
class CustomVertexColorizer : public Component {
  DESCRIBED(CustomVertexColorizer, Component)
 public:
  void start() override;
  void frame() override;

 private:
  Colour _fromColor, _toColor;
  Ref<Text> _textComponent;
  int _cycleCount = 0;  // passes that are done
  size_t _current = 0;
  float _wait = 0;
};
