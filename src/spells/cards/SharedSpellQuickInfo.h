#pragma once
#include "engine/scene/Component.h"

class Spell;

// A note under a card that says what it does. Whoever makes it destroys it.
class SharedSpellQuickInfo : public Component {
  DESCRIBED(SharedSpellQuickInfo, Component)
 public:
  static Ref<SharedSpellQuickInfo> Make(const Spell& spell);
};
