#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// A club that a search has found, and the way into it.
class ChickletAllianceSearch : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletAllianceSearch, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();
  void tapJoin();

  static void ClubWasJoined();          // or founded
  static void InvitationWasAccepted();  // the same without the screen of the club

 private:
  class StateNormal : public MonoState {};
  class StateJoining : public MonoState {};

  bool oneIsJoining() const;  // of all that were found
};
