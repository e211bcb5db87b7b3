#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class SaleCarousel;

// One dot of a row that tells which of several things is shown, and lets the player pick another.
// Its template is "parts/chickletSelectedIcon".
class ChickletSelectedIcon : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletSelectedIcon, MonoChicklet)
 public:
  class ParentState : public MonoState {};
  class StateSelected : public ParentState {};
  class StateUnselected : public ParentState {};

  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  void setSelected(bool selected);
  void tapSelect();

 private:
  Ref<SaleCarousel> _carousel;  // none: the dot is one of the missions
  int _index = 0;
};
