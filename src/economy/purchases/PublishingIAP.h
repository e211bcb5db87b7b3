#pragma once
#include <deque>
#include <optional>

#include "base/Global.h"
#include "core/machines/StateMachine.h"
#include "data/Forward.h"
#include "services/Store.h"

class ServerRequest;

// Sells the rows of table "iaps" for real money, one purchase at a time. The server checks the
// receipt and grants the goods; only then does the store hear that they have arrived, so that it
// delivers again what got lost on the way. Where there is no store, the receipt is kept until then.
class PublishingIAP : public StateMachine {
 public:
  class StateInitializing;
  class StateInitializeFailed;
  class StateReady;
  class StateBuying;
  class StateServerProcessing;
  class StateRestoring;
  enum class PriceType { Charged, Value };

  // An Object that buys; once it is gone the purchase goes on without it. Either one of the first
  // five tells that nothing was begun, or onTranscationBegan comes first and onTranscationEnd last.
  class IIAPDelegate {
   public:
    virtual ~IIAPDelegate() = default;
    virtual void onFailedToInitialize() {}
    virtual void onInvalidProduct() {}
    virtual void onNotInitialized() {}
    virtual void onProductNotAvailable() {}
    virtual void onTranscationAlreadyInProgress() {}

    virtual void onTranscationBegan() {}
    virtual void onTransactionPending() {}
    virtual void onTransactionFailed(const std::string& /*reason*/) {}
    virtual void onTranscationSuccess() {}
    virtual void onServerProcessingBegan() {}
    virtual void onServerSuccess(const Held<ServerRequest>& /*reply*/) {}
    virtual void onServerFailed(const Held<ServerRequest>& /*reply*/) {}
    virtual void onTranscationEnd() {}

    virtual int saleId() const { return 0; }  // of the sale package that it buys
  };

  // One was delivered without a buyer.
  static inline Global<Event<const Held<ServerRequest>&>> OnPurchaseRestored;

  static PublishingIAP& Singleton();
  static void Initialize() { Singleton(); }
  // The purchase data travel to the server as further fields.
  static void Purchase(int typeId, IIAPDelegate& purchaseDelegate, Map purchaseData = {});
  static void RestoreIOS(std::function<void(bool restored)> callback);

  static std::string FormattedPrice(int typeId, PriceType priceType);
  static std::string LocalizedValue(int typeId, float valueUSD);  // dollars in the store's currency
  static int DiscountPercent(int typeId);
  static float LocalCurrencyPrice(int typeId);

 private:
  // The purchase that is under way.
  struct Order {
    int typeId = 0;
    Ref<IIAPDelegate> buyer = {};
    Map data = {};
    std::optional<Store::Product> receipt = {};  // of the store
  };

  static bool UsesStore();
  static std::optional<Store::Product> ForSale(int typeId);

  void purchase(Order order);
  IIAPDelegate& buyer();
  Store::Handling ProcessPurchase(const Store::Product& bought);
  void OnPurchaseFailed(const std::string& reason);
  void paid(const std::string& payload);
  void failed(const std::string& reason, const std::string& reported);
  void end();

  static inline Global<std::shared_ptr<PublishingIAP>> _Singleton;

  Order _order;
  std::deque<Store::Product> _deliveries;  // that nobody is buying now; they wait their turn
};
