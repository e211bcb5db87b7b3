#pragma once
#include "core/lists/MonoChicklet.h"

// One letter to choose, bound to a row of "letter_tiles".
class ChickletInspirationAddition : public MonoChicklet {
  DESCRIBED(ChickletInspirationAddition, MonoChicklet)
 public:
  void tapMe();
};
