#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// A trophy of a club or of a player, which tells what it was won for.
class ChickletAllianceCardTrophy : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletAllianceCardTrophy, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapTrophy();
  static void TapTrophy(OstrandObject& po, int typeId);  // po: the club or the player

 private:
  Held<OstrandRow> _trophyRow;
};
