// The ways in which a sale's goods come to the player.
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "economy/purchases/PublishingIAP.h"
#include "economy/sales/SalePackages.h"
#include "engine/scene/App.h"
#include "server/commands/ServerBase.h"
#include "server/reports/BigData.h"
#include "server/transport/ServerTime.h"

// The server gives them for a price in currencies, or for what the store has reported as paid.
static void fetchGoods(int id, Ref<SalePackages::IBuySalePackageDelegate> caller) {
  ServerBase::SalePackageBuy(id, [caller](const Held<ServerRequest>& reply) {
    // The view may have gone while the server worked; then nobody is told. Only code 1 counts as
    // success.
    if (!caller) return;
    if (reply->code() == 1)
      caller->onSuccess();
    else
      caller->onFail();
  });
}

// Pays for a sale at the store. It keeps itself alive until it has answered, also when its caller
// is gone.
class SalePackages::SalePackagePurchase : public Object, public PublishingIAP::IIAPDelegate {
 public:
  static void Begin(const Sale& sale, IBuySalePackageDelegate& caller) {
    auto purchase = std::make_shared<SalePackagePurchase>();
    purchase->_id = sale.id();
    purchase->_caller = caller;
    // Listed before the store is asked, since the local pointer ends with Begin() and an answer
    // has to find the purchase alive.
    Running->push_back(purchase);
    PublishingIAP::Purchase(sale.costId(), *purchase);
  }

 private:
  int saleId() const override { return _id; }

  void onFailedToInitialize() override { refused(); }
  void onInvalidProduct() override { refused(); }
  void onNotInitialized() override { refused(); }
  void onProductNotAvailable() override { refused(); }
  void onTranscationAlreadyInProgress() override { refused(); }

  void onTransactionPending() override {
    if (_caller) _caller->onPending();
  }
  void onTransactionFailed(const std::string&) override { fail(); }
  // The payment alone brings no goods: they take a command of their own, and its reply decides
  // between onSuccess() and onFail().
  void onServerSuccess(const Held<ServerRequest>&) override {
    BigDataHelpers::BigDataLog(BigData::Log_type::QA, "purchasing", "5");
    fetchGoods(_id, _caller);
  }
  void onServerFailed(const Held<ServerRequest>& reply) override {
    fail();
    ServerBase::ErrorLog("SalePackage onServerFailed", reply->code(), reply->parsed());
  }
  void onTranscationEnd() override {
    // Erasing can destroy this object, so it waits a frame instead of happening inside its own
    // method. The pointer is only compared, never followed.
    nextFrame([ended = this] {
      std::erase_if(*Running, [=](const auto& one) { return one.get() == ended; });
    });
  }

  void fail() {
    if (_caller) _caller->onFail();
  }
  // These refusals also take the purchase off the list; after onTransactionFailed() or
  // onServerFailed() it stays there until onTranscationEnd().
  void refused() {
    fail();
    onTranscationEnd();
  }

  static inline Global<std::vector<std::shared_ptr<Object>>> Running;
  int _id = 0;
  Ref<IBuySalePackageDelegate> _caller;
};

// The checks answer before buy() returns, so a caller has to be ready for its answer beforehand,
// as SaleBuyer is by setting _buying and _observe first.
void SalePackages::buy(int id, IBuySalePackageDelegate& caller) {
  const Held<Sale> sale = Find(id);
  if (!sale || sale->expired()) return caller.onSaleExpired();
  if (sale->boughtOut()) return caller.onMaxBuys();
  if (sale->forMoney()) return SalePackagePurchase::Begin(*sale, caller);
  if (sale->cost()->canAfford())
    fetchGoods(id, caller);
  else
    caller.onCannotAffordOML(sale->cost());
}

SalePackages::SalePackageClaim::SalePackageClaim(Show payoutAndContinue, Action callback)
    : _payoutAndContinue(std::move(payoutAndContinue)), _callback(std::move(callback)) {
  // Finds the sales that pay out in several rounds and have one due. Bought 2.5 frequencies ago, 2
  // + 1 = 3 rounds are reached; with 7 in total and 2 claimed, 2 < 3 makes it due. A frequency
  // below 1 counts as 1, which avoids dividing by zero.
  for (const OstrandRow& row : Game::Me->getRowSet("sale_packages")) {
    const int total = row.getInt("total_claims"), claims = row.getInt("claims");
    const int64_t frequency = std::max<int64_t>(1, row.getLong("claim_frequency"));
    // The first comes at once.
    const int64_t reached = (ServerTime::Now() - row.getLong("buy_time")) / frequency + 1;
    // Put in at the front and taken from the back, the ids are claimed in the order of the rows.
    if (total > 1 && claims < std::min<int64_t>(reached, total))
      _due.insert(_due.begin(), row.getInt("id"));
  }
  next();
}

void SalePackages::SalePackageClaim::next() {
  if (_due.empty()) return _callback();
  const int id = _due.back();
  _due.pop_back();
  // The callback holds a copy of the claim, already without this id, so the chain does not need
  // the first object. After a payout it continues only when _payoutAndContinue calls goOn; a claim
  // that fails is passed over.
  ServerBase::SalePackageClaim(id, [rest = *this](const Held<ServerRequest>& reply) {
    Action goOn = [rest = rest]() mutable { rest.next(); };
    if (reply->code() == 1 && reply->parsed().has("paid"))
      rest._payoutAndContinue(reply, goOn);
    else
      goOn();
  });
}
