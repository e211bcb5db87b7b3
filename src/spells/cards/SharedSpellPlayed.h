#pragma once
#include "engine/scene/Component.h"

class Spell;
class Teletype;

// Types the name of a spell that was cast, and leaves by itself.
class SharedSpellPlayed : public Component {
  DESCRIBED(SharedSpellPlayed, Component)
 public:
  static Ref<SharedSpellPlayed> Make(const Spell& spell);

 private:
  void leave();

  Ref<Teletype> _text;
};
