#pragma once
#include "core/lists/MonoChicklet.h"

class PolishingSequence;

// One letter to choose, bound to a row of "letter_tiles".
class ChickletInspirationAddition : public MonoChicklet {
  DESCRIBED(ChickletInspirationAddition, MonoChicklet)
 public:
  struct StateNotFocus : MonoState {};
  struct StateFocus : MonoState {};

  void tapMe();
  void create() override;

 private:
  Ref<PolishingSequence> _content;
};
