#pragma once
#include "core/helpers/Countdown.h"
#include "economy/sales/SalePackages.h"

class Text;

// What all views of a sale have in common: the tap that buys it, and what they say to each answer.
// Mixed into a component.
class SaleBuyer : public SalePackages::IBuySalePackageDelegate {
 public:
  ~SaleBuyer() override;

  // Each view overrides it: a template can call only what a component declares itself.
  virtual void tapBuy();

  void onSaleExpired() override;
  void onMaxBuys() override;
  void onSuccess() override;
  void onFail() override;
  void onPending() override { answered()(); }
  void onCannotAffordOML(Held<OstrandML> cost) override;

 protected:
  virtual void present(const SalePackages::Sale& bought, Action done);
  virtual void offerIsGone() {}  // what the view shows can't be bought any more
  std::string priceText() const;
  std::string discountText() const;
  void showTimeLeft(Text& text);

  Held<SalePackages::Sale> _sale;  // the one that is shown

 private:
  void buy(Held<SalePackages::Sale> sale);
  Action answered();              // gives what lets the main screen present rewards again
  void refused(const char* why);  // one of the texts of Localization

  Held<SalePackages::Sale> _buying;
  Action _observe;
  Countdown _countdown;
};
