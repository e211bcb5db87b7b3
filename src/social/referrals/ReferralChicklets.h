#pragma once

#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"

class MonoTray;

// Somebody whom the player has invited, with one prize for each goal.
class ChickletReferredPerson : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletReferredPerson, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();
  void start() override;

 private:
  Ref<MonoTray> _rewardTray;
  Held<OstrandRow> _row;
};

class ChickletReferredPersonPrize : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletReferredPersonPrize, MonoChicklet)
 public:
  enum Status { NotReady, Ready, Collected };

  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();

 private:
  struct StateNotReached : MonoState {};
  struct StateReached : MonoState {};
  struct StateClaimed : MonoState {};

  bool _claiming = false;
};

// A goal in the list of all.
class ChickletReferralRewards : public MonoChicklet {
  DESCRIBED(ChickletReferralRewards, MonoChicklet)
};
