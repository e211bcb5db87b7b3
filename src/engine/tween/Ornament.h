#pragma once
#include "engine/tween/Tween.h"

// Moves beside what happens, like everything that has no end: for it the screen needs no more
// pictures than at rest.
class Ornament : public Sequence {
 public:
  Ornament();
};
