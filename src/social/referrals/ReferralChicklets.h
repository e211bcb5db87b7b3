#pragma once

#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"

class MonoTray;
class ServerRequest;

// Somebody whom the player has invited, with one prize for each goal.
class ChickletReferredPerson : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletReferredPerson, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();
  void start() override;

 private:
  void showPrizes();

  Ref<MonoTray> _rewardTray;
  Held<OstrandRow> _row;
};

// Its data: the goal's row of "referral_rewards", its "status", and "who" has reached it or not.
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

  static bool toldWhyNot(const Held<ServerRequest>& reply, int guest, int goal);  // false: claimed

  bool _claiming = false;
};

// A goal in the list of all.
class ChickletReferralRewards : public MonoChicklet {
  DESCRIBED(ChickletReferralRewards, MonoChicklet)
};
