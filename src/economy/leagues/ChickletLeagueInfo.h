#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// A row of "elo_tiers" in ModalLeagueInfo; the league of the dialog's player shows that player.
class ChickletLeagueInfo : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletLeagueInfo, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

 private:
  struct StateCurrent : MonoState {};
  struct StateDefault : MonoState {};
};
