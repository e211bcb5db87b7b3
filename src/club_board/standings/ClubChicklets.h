#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class Alliance;
class SharedItemSwapper;

// A club in the standings: with its score in an event, else with its trophies.
class ChickletClubLeaderboard : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletClubLeaderboard, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();
  void tapTrophy(int id);

 private:
  Held<Alliance> _club;
  Ref<Node> _highlight;
};

// What a member has played in this event: a row of "event_stats".
class ChickletClubMemberStats : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletClubMemberStats, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapPlayed();
};

// A member's picture and score.
class ChickletClubWordScore : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletClubWordScore, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

 private:
  Ref<SharedItemSwapper> _avatarSwapper;
};
