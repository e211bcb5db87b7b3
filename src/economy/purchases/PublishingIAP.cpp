#include "economy/purchases/PublishingIAP.h"

#include <set>

#include "base/Digest.h"
#include "base/Json.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/App.h"
#include "engine/system/LocalStore.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/reports/BigData.h"
#include "server/sign_in/PublishingReceiver.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"

using Distribution = PublishingEngine::DistributionPlatform;

static void logStep(const std::string& step, Map data = {}) {
  BigDataHelpers::BigDataLog(BigData::Log_type::QA, "purchasing", step, std::move(data));
}

static int typeOf(const Store::Product& product) { return Value(product.id).toInt().value_or(0); }

static void acknowledge(const Store::Product& product, bool granted) {
  Services::Get<Store>().confirm(product.transaction);
  if (!granted) return;
  PlatformHelpers::AttributionRevenueEvent(product.price, product.currency, product.transaction);
  Services::Get<SocialNetwork>().purchase(
      product.price, product.currency, {{"typeId", typeOf(product)}, {"product", product.storeId}});
}

// --- Receipts without a store ---

// Nobody delivers again what a web page was paid for, and it may be closed at any moment. So the
// receipts are kept, each with its row of "iaps", until the server has judged them.
static std::string receiptsKey() { return Game::Me->id() + "_receipts"; }

static Map keptReceipts() { return Json::ReadOrNone(LocalStore::Text(receiptsKey())).map(); }

static void keepReceipts(const Map& receipts) {
  LocalStore::Set(receiptsKey(), Json::Write(receipts));
  LocalStore::Save();
}

static void keepReceipt(const std::string& payload, int typeId) {
  Map receipts = keptReceipts();
  receipts.set(payload, typeId);
  keepReceipts(receipts);
}

static void forgetReceipt(const std::string& payload) {
  Map receipts = keptReceipts();
  if (receipts.remove(payload)) keepReceipts(receipts);
}

// --- States ---

// Nothing can be bought until the app starts again.
class PublishingIAP::StateInitializeFailed : public State {};

// The store has been paid; the server looks at the receipt and grants the goods.
class PublishingIAP::StateServerProcessing : public StateOf<PublishingIAP> {
 public:
  void send(const std::string& payload, bool isRestore) {
    logStep("onStateServerProcessEnter");
    _payload = payload;
    _isRestore = isRestore;
    if (!UsesStore()) keepReceipt(payload, m()->_order.typeId);
    m()->buyer().onServerProcessingBegan();
    ServerBase::IAPProcess(
        payload, m()->_order.typeId, m()->buyer().saleId(),
        later(this, [this](const Held<ServerRequest>& reply) { afterServerProcess(reply); }),
        m()->_order.data);
  }

 private:
  void afterServerProcess(const Held<ServerRequest>& reply) {
    const Order order = m()->_order;
    const Map about{{"iap_id", order.typeId}};
    const bool granted = reply->code() == 1;
    logStep("2", about);
    // A refused receipt is confirmed too, or it would come back for ever.
    if (reply->judged()) {
      if (order.receipt) acknowledge(*order.receipt, granted);
      forgetReceipt(_payload);
    }
    logStep("3", about);
    if (granted) logStep("4", about);

    if (order.buyer) {
      if (granted)
        order.buyer->onServerSuccess(reply);
      else
        order.buyer->onServerFailed(reply);
    } else if (!granted) {
      ServerBase::ErrorLog("IAP Error: Purchase Delegate is null. ", -1);
    } else if (_isRestore) {
      logStep("onRestored");
      OnPurchaseRestored(reply);
    } else {
      ServerBase::ErrorLog("IAP Error: Purchase Delegate is null.", 1);
    }
    m()->end();
  }

  std::string _payload;
  bool _isRestore = false;
};

// Hands in what was bought earlier: a delivery that nobody waits for, or all that the store still
// knows of when the player asks for it.
class PublishingIAP::StateRestoring : public StateOf<PublishingIAP> {
 public:
  void deliver(const Store::Product& bought) {
    logStep("onStateRestoreEnter");
    logStep("onStateRestoreComplete");
    m()->_order = {.typeId = typeOf(bought)};
    if (UsesStore()) m()->_order.receipt = bought;
    toState<StateServerProcessing>()->send(bought.receipt, true);
  }

  void restore(std::function<void(bool)> callback) {
    logStep("onRestoreiOS");
    _callback = std::move(callback);
    Services::Get<Store>().restore(later(this, [this](bool answered) {
      if (!answered) ServerBase::ErrorLog("Restore Purchase", -1);
      restoreNext();
    }));
  }

 private:
  static bool Lasts(const Store::Product& product) {
    return (*TypeSelect::Select("iaps", product.id))["product_type"] == "NonConsumable";
  }

  // What lasts comes back to whoever has bought it, and what is used up only when it never came.
  void restoreNext() {
    auto& deliveries = m()->_deliveries;
    if (deliveries.empty()) {
      m()->end();
      if (_callback) _callback(_restored);
      return;
    }
    const Store::Product next = deliveries.front();
    deliveries.pop_front();
    auto answered = later(this, [this, next](const Held<ServerRequest>& reply) {
      restored(next, reply);
      restoreNext();
    });
    if (Lasts(next))
      ServerBase::IAPRestore(next.receipt, typeOf(next), answered);
    else
      ServerBase::IAPProcess(next.receipt, typeOf(next), 0, answered);
  }

  void restored(const Store::Product& product, const Held<ServerRequest>& reply) {
    const bool granted = reply->code() == 1;
    if (reply->judged()) acknowledge(product, granted);
    if (!granted) return;
    _restored = true;
    logStep("onRestored");
    OnPurchaseRestored(reply);
  }

  std::function<void(bool)> _callback;
  bool _restored = false;
};

class PublishingIAP::StateReady : public StateOf<PublishingIAP> {
 public:
  void enter() override {
    if (!m()->_deliveries.empty()) nextFrame(later(this, [this] { deliverNext(); }));
  }
  void deliverNext() {
    const Store::Product next = m()->_deliveries.front();
    m()->_deliveries.pop_front();
    toState<StateRestoring>()->deliver(next);
  }
};

class PublishingIAP::StateInitializing : public StateOf<PublishingIAP> {
  void enter() override {
    if (!UsesStore()) {
      for (auto [payload, typeId] : keptReceipts())
        m()->_deliveries.push_back(
            {.id = typeId.toText().value_or(""), .storeId = "", .receipt = std::string(payload)});
      toState<StateReady>();
      return;
    }
    if (!TypeSelect::Exists("iaps")) return;
    Ref<PublishingIAP> me = m();
    Services::Get<Store>().start(
        Catalogue(),
        {.ready = later(this, [this] { toState<StateReady>(); }),
         .failed = later(this, [this](const std::string&) { toState<StateInitializeFailed>(); }),
         .bought =
             [me](const Store::Product& bought) {
               return me ? me->ProcessPurchase(bought) : Store::Handling::Pending;
             },
         .refused = later(me.get(), [me](const std::string&, const std::string& why) {
           me->OnPurchaseFailed(why);
         })});
  }

  // Several rows may share a product of the store; the first one stands for them.
  static std::vector<Store::Product> Catalogue() {
    const bool apple = Config::DistributionPlatform() == Distribution::AppleAppStore;
    std::vector<Store::Product> products;
    std::set<std::string> used{""};
    for (TypeRow& row : TypeSelect::Select("iaps")->where("active", "=", 1)) {
      if (apple && row.getFloat("price_usd") > 99.99f) continue;  // more than that store sells
      std::string storeId = row.getString(apple ? "itunes_package" : "play_package");
      if (used.insert(storeId).second)
        products.push_back({.id = std::to_string(row.id()), .storeId = storeId});
    }
    return products;
  }
};

// The player is at the till, for as long as he likes.
class PublishingIAP::StateBuying : public StateOf<PublishingIAP> {
  void enter() override {
    logStep("onStateBuyingEnter");
    m()->buyer().onTranscationBegan();
    const int typeId = m()->_order.typeId;
    if (UsesStore()) return Services::Get<Store>().buy(std::to_string(typeId));
    switch (Config::DistributionPlatform()) {
      case Distribution::Kongregate:
        PublishingReceiver::KongregatePaymentListener =
            later(this, [this](const Map& data) { kongCallback(data); });
        return Services::Get<WebPage>().call("buy", {Value(typeId)});
      case Distribution::FacebookCanvas:
        return Services::Get<SocialNetwork>().pay(
            Config::Address("clients/Facebook/iap.php?p=" + std::to_string(typeId)),
            later(this, [this](const Map& result) { facebookCallback(result); }));
      default:
        return m()->paid(R"({"Store":"fake","TransactionID":"DEV::)" +
                         std::to_string(ServerTime::Now()) +
                         R"(","Payload":{ "this" : "is a fake receipt" }})");
    }
  }

  // Leaving this state is what ends the page's listener.
  void kongCallback(const Map& data) {
    if (data["success"].toInt() != 1) return m()->failed("Kongregate Error", "kongregate");
    m()->paid(Digest::Base64(Json::Write(data)));
  }

  void facebookCallback(const Map& result) {
    if (result.has("error_code") ||
        (result["status"] != "completed" && result["status"] != "initiated"))
      return m()->failed("Transaction Error", "facebook");
    if (result["status"] == "completed") return m()->paid(Digest::Base64(Json::Write(result)));
    m()->OnPurchaseFailed(Store::Deferred);
  }
};

// --- Buying ---

PublishingIAP& PublishingIAP::Singleton() {
  if (!_Singleton) {
    _Singleton = std::make_shared<PublishingIAP>();
    _Singleton->toState<StateInitializing>();
  }
  return **_Singleton;
}

// A desktop has the local store, unless developers want everything at once and without questions.
bool PublishingIAP::UsesStore() {
  if (Config::DistributionPlatform() != Distribution::Dev) return Config::IsPhone();
  return !SettingHelpers::settingBool("dev_skip_store");
}

std::optional<Store::Product> PublishingIAP::ForSale(int typeId) {
  auto product =
      UsesStore() ? Services::Get<Store>().product(std::to_string(typeId)) : std::nullopt;
  return product && product->available ? product : std::nullopt;
}

void PublishingIAP::Purchase(int typeId, IIAPDelegate& purchaseDelegate, Map purchaseData) {
  Singleton().purchase(
      {.typeId = typeId, .buyer = purchaseDelegate, .data = std::move(purchaseData)});
}

// Refuses at once what cannot begin, each case with an answer of its own.
void PublishingIAP::purchase(Order order) {
  logStep("1", {{"iap_id", order.typeId}});
  IIAPDelegate& asking = *order.buyer;
  auto refuse = [&](const char* step, void (IIAPDelegate::*answer)()) {
    logStep(step);
    (asking.*answer)();
  };
  if (state<StateInitializing>())
    return refuse("onNotInitialized", &IIAPDelegate::onNotInitialized);
  if (state<StateInitializeFailed>())
    return refuse("onFailedToInitialize", &IIAPDelegate::onFailedToInitialize);
  if (!state<StateReady>()) {
    const char* busy = state<StateBuying>()      ? "StateBuying"
                       : state<StateRestoring>() ? "StateRestoring"
                                                 : "StateServerProcessing";
    logStep("onTranscationAlreadyInProgress", {{"Current State", busy}});
    return asking.onTranscationAlreadyInProgress();
  }
  if (UsesStore()) {
    auto product = Services::Get<Store>().product(std::to_string(order.typeId));
    if (!product) return refuse("onInvalidProduct", &IIAPDelegate::onInvalidProduct);
    if (!product->available)
      return refuse("onProductNotAvailable", &IIAPDelegate::onProductNotAvailable);
  }
  _order = std::move(order);
  toState<StateBuying>();
}

PublishingIAP::IIAPDelegate& PublishingIAP::buyer() {
  static IIAPDelegate nobody;
  return _order.buyer ? *_order.buyer : nobody;
}

// The store calls for what the player has just bought and, also at the start of the app, for what
// was never confirmed. Pending: it is confirmed when the server has seen the receipt.
Store::Handling PublishingIAP::ProcessPurchase(const Store::Product& bought) {
  logStep("onProcessPurchase");
  if (state<StateBuying>() && typeOf(bought) == _order.typeId) {
    logStep("onProcessPurchaseComplete");
    _order.receipt = bought;
    paid(bought.receipt);
  } else if (TypeSelect::Select("iaps", bought.id)) {
    _deliveries.push_back(bought);
    if (auto* ready = state<StateReady>()) ready->deliverNext();
  }
  return Store::Handling::Pending;
}

// A deferred one, waiting for a parent's consent, say, has not failed: it is delivered some day.
void PublishingIAP::OnPurchaseFailed(const std::string& reason) {
  if (!state<StateBuying>()) return;
  if (reason != Store::Deferred) return failed(reason, reason);
  buyer().onTransactionPending();
  end();
}

void PublishingIAP::paid(const std::string& payload) {
  buyer().onTranscationSuccess();
  toState<StateServerProcessing>()->send(payload, false);
}

void PublishingIAP::failed(const std::string& reason, const std::string& reported) {
  ServerBase::ErrorLog("Transaction Error", -1, {{"Reason", reported}, {"typeId", _order.typeId}});
  buyer().onTransactionFailed(reason);
  end();
}

// The order is forgotten, so that a later delivery is not taken for this buyer's.
void PublishingIAP::end() {
  buyer().onTranscationEnd();
  _order = {};
  toState<StateReady>();
}

void PublishingIAP::RestoreIOS(std::function<void(bool)> callback) {
  if (Singleton().state<StateReady>() && UsesStore())
    Singleton().toState<StateRestoring>()->restore(std::move(callback));
  else if (callback)
    callback(false);
}
