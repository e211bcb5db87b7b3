#pragma once
#include "engine/scene/Component.h"

class InputField;

// A button beside an input that offers emoji. Phones have them on their keyboard, so there it
// hides.
class EmojiPlacer : public Component {
  DESCRIBED(EmojiPlacer, Component)
 public:
  Ref<InputField> input() const { return _input; }
  void tapEmoji();
  void start() override;

 private:
  Ref<InputField> _input;
};
