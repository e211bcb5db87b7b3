#pragma once

#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"

class Text;

// One line of figures, of two players or clubs. The larger one is green.
class ChickletPlayerCardStat : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletPlayerCardStat, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

 private:
  Ref<Text> _leftText, _rightText;
};

// A club tile on a player's card. A tap asks him for it.
class ChickletLetterTile : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletLetterTile, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();

 private:
  Held<OstrandRow> _tile;
};
