#pragma once
#include <map>

#include "base/Global.h"
#include "data/Forward.h"

class ServerRequest;

// Helps a player who cannot pay a cost: offers the missing currency in a small shop, or in one step
// for another currency, or says that it cannot be had. Its constructor does the work, and nobody
// needs to keep it:
//
//   if (!cost->canAfford()) {
//     ResolveML(cost, later(this, [this] { tapBuy(); }));
//     return;
//   }
class ResolveML {
 public:
  enum class TopUpRules { FillGap, BuyAll };  // buys what is missing, or all that the cost asks for
  static inline Global<TopUpRules> Rules{TopUpRules::BuyAll};

  ResolveML(Held<OstrandML> cost, Action success, Action fail = {});

 private:
  bool openQuickBuy() const;
  void closedQuickBuy() const;
  bool canDoTopUp();
  void doTopUp();
  void topUpConfirm() const;
  void afterTopUp(const Held<ServerRequest>& reply) const;
  void noResolution() const;
  void success() const;
  void fail() const;

  Held<OstrandML> _ml;
  Action _success, _fail;
  std::map<int, int> _topUpMap;  // amounts by currency
  Held<OstrandML> _topUpTotalCost;
};
