#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class MonoTray;

// A row of today's leaders; the player's own stands out.
class ChickletTournamentLeader : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletTournamentLeader, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

 private:
  struct StateDefault : MonoState {};
  struct StateHighlight : MonoState {};
};

// A row of the leaders of a tournament that is over.
class ChickletPreviousLeaders : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletPreviousLeaders, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
};

// A row of "tiered_rewards" in ModalAllTiers: still to be reached, the player's own, or left
// behind.
class ChickletTournamentTier : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletTournamentTier, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

 private:
  struct StateProgress : MonoState {};
  struct StateHere : MonoState {};
  struct StateDone : MonoState {};

  void showFriends(const List& ids);

  Ref<MonoTray> _friends;
  Ref<Node> _bottomArea;
};

// A friend in a tier.
class ChickletTierFriends : public MonoChicklet {
  DESCRIBED(ChickletTierFriends, MonoChicklet)
};
