#pragma once
#include "engine/scene/Component.h"

class Text;

// A faint letter on a cell: a hint, or a word that the player is to lay.
class SharedCellGhost : public Component {
  DESCRIBED(SharedCellGhost, Component)
 public:
  static Ref<SharedCellGhost> Make(char16_t letter);

 private:
  Ref<Text> _letter, _value;
};
