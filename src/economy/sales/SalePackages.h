#pragma once
#include <memory>
#include <vector>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class ServerRequest;

// The offers that the server makes to this player for a time. A module of the main screen; what it
// has fetched outlasts the screen.
class SalePackages : public Component {
  DESCRIBED(SalePackages, Component)
 public:
  class Sale;
  class SalePackagePurchase;
  class SalePackageClaim;
  using SaleList = std::vector<Held<Sale>>;

  // A component that buys a sale. It gets exactly one answer, unless it is gone by then.
  class IBuySalePackageDelegate {
   public:
    virtual ~IBuySalePackageDelegate() = default;
    virtual void onSaleExpired() = 0;
    virtual void onMaxBuys() = 0;
    virtual void onSuccess() = 0;
    virtual void onFail() = 0;
    virtual void onPending() { onFail(); }  // the store delivers it some other time
    virtual void onCannotAffordOML(Held<OstrandML> cost) = 0;
  };

  Event<Sale&> onSaleAdded;

  // Gives salePackages() as soon as they are known.
  void getPackages(std::function<void(const SaleList&)> callback);
  // Drops what is bought out, over or not visible.
  SaleList salePackages();
  SaleList activeSalePackages();  // those that have started
  SaleList activeSalePackagesSorted();
  Held<Sale> nextEnding();
  void addSale(Held<Sale> sale);
  void removeSale(const Sale& sale);
  static int saleSorter(const Sale& x, const Sale& y);

  void buy(int id, IBuySalePackageDelegate& caller);
  static bool hasRecoverablePackage();  // one was paid for and has not been delivered

  // And if so, tells the server that they are shown now.
  static bool CanDisplaySalePackages(bool postGame);
  static Held<Sale> SortForFeatureSale();
  static Held<Sale> SortForAnchorSale();

  void create() override;

 private:
  static bool isOld();  // what was fetched
  void fetch();
  void afterFetch(const ServerRequest& reply);
  void doneWaiting();
  static Held<Sale> Find(int id);
  static SaleList BestFirst();

  static inline Global<SaleList> Sales;
  static inline Global<Held<Sale>> NextEnding;
  static inline Global<int64_t> LastCheck{0};
  static inline Global<std::weak_ptr<User>> FetchedFor;
  static inline Global<bool> FirstGame{false};

  bool _waitingForPackages = true;
  std::vector<std::function<void(const SaleList&)>> _waitCallbacks;
};

// One offer, as the server defines it.
class SalePackages::Sale : public Object {
 public:
  explicit Sale(Map fields) : definition(std::move(fields)) {}

  int id() const { return whole("id"); }
  int priority() const { return whole("priority"); }
  int theme() const { return whole("theme"); }
  int claimCount() const { return whole("claim_count"); }
  int claimFrequency() const { return whole("claim_frequency"); }

  int64_t startTime() const { return definition["start_time"].toLong().value_or(0); }
  int64_t endTime() const { return definition["end_time"].toLong().value_or(0); }  // -1: never
  bool ends() const { return endTime() != -1; }
  int64_t timeLeft() const;  // -1 when it never ends
  bool alreadyStarted() const;
  bool expired() const { return ends() && timeLeft() <= 0; }
  bool boughtOut() const;

  bool forMoney() const { return definition["pricing"] == "IAP"; }
  int costId() const { return whole("cost"); }  // in table "iaps"
  Held<OstrandML> cost() const;                 // when it is not sold for money
  float price() const;                          // in dollars
  float discount() const;                       // in whole percent
  std::string iapPrice() const;                 // as the store writes it
  std::string value() const;                    // "$19.99"
  std::string valueUSD() const { return value() + " USD"; }
  Held<OstrandML> payout() const;
  Held<OstrandML> visibleReq() const;
  Held<TieInDataSource> dataSource() const;

  void buy(IBuySalePackageDelegate& caller) const;

  const Map definition;

 private:
  int whole(std::string_view key) const { return definition[key].toInt().value_or(0); }
};

// Claims, one after the other, what is due of packages that pay out over time. Making one starts
// it.
class SalePackages::SalePackageClaim {
 public:
  using Show = std::function<void(const Held<ServerRequest>& reply, Action goOn)>;
  SalePackageClaim(Show payoutAndContinue, Action callback);

 private:
  void next();

  Show _payoutAndContinue;
  Action _callback;
  std::vector<int> _due;  // the last one first
};
