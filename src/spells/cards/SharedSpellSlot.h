#pragma once
#include "engine/scene/Component.h"

class SpellSlot;

// Where a card rests. Whoever makes it places it.
class SharedSpellSlot : public Component {
  DESCRIBED(SharedSpellSlot, Component)
 public:
  static Ref<SharedSpellSlot> Make(SpellSlot& slot);
};
