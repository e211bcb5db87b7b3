#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// A member of the player's club, with what the player's rank allows to do to them.
class ChickletAllianceInfo : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletAllianceInfo, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapKick();
  void tapPromote();
  void tapDemote();
  void tapPlayed();

 private:
  void addContribution();
  void offerButtons();
  std::string about(const char* text) const;  // with the name of the member

  Held<TieInDataSource> _d;
  int _id = 0, _rank = 0;
  Ref<Node> _kickButton, _promoteButton, _demoteButton;
};
