#pragma once
#include "engine/scene/Component.h"

class Spell;

// Tells what a card does while the player holds it up.
class SharedSpellDescription : public Component {
  DESCRIBED(SharedSpellDescription, Component)
 public:
  static Ref<SharedSpellDescription> Make(const Spell& spell);
  void close();
};
