#include "economy/sales/SaleBuyer.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/rewards/ObserverPause.h"
#include "economy/shop/ResolveML.h"
#include "engine/scene/App.h"
#include "engine/ui/Text.h"
#include "server/reports/AnalyticsWrapper.h"

// A view that goes in the middle of a purchase gets no answer.
SaleBuyer::~SaleBuyer() {
  if (_observe) nextFrame(_observe);
}

void SaleBuyer::tapBuy() { buy(_sale); }

// One at a time: until the answer has come, further taps do nothing.
void SaleBuyer::buy(Held<SalePackages::Sale> sale) {
  if (_observe || !sale) return;
  _buying = sale;
  _observe = pauseObservers();
  AnalyticsWrapper::StoreItemClick(AnalyticsWrapper::StoreType::Premium,
                                   std::to_string(sale->costId()));
  sale->buy(*this);
}

Action SaleBuyer::answered() { return std::exchange(_observe, {}); }

void SaleBuyer::refused(const char* why) {
  answered()();
  ModalMessage::Sorry(localized(why));
}

void SaleBuyer::onSaleExpired() {
  refused(Localization::SALE_HAS_EXPIRED);
  offerIsGone();
}

void SaleBuyer::onMaxBuys() {
  refused(Localization::BUY_LIMIT);
  offerIsGone();
}

// The refusal tells what another device has bought or spent.
void SaleBuyer::onFail() {
  if (_buying->boughtOut()) return onMaxBuys();
  const bool tooDear = !_buying->forMoney() && !_buying->cost()->canAfford();
  refused(tooDear ? Localization::ACTION_CANNOT_AFFORD : Localization::PURCHASE_FAIL);
}

void SaleBuyer::onCannotAffordOML(Held<OstrandML> cost) {
  answered()();
  // When that has brought what is missing, the purchase begins again.
  ResolveML(std::move(cost),
            later(dynamic_cast<Object*>(this), [this, sale = _buying] { buy(sale); }));
}

void SaleBuyer::onSuccess() {
  AnalyticsWrapper::ItemAcquired(AnalyticsWrapper::StoreType::Premium, "daily_sale", 1,
                                 std::to_string(_buying->costId()));
  present(*_buying, answered());
}

void SaleBuyer::present(const SalePackages::Sale& bought, Action done) {
  ModalItemsReceived::Make(bought.payout(), std::move(done));
}

std::string SaleBuyer::priceText() const {
  if (_sale->forMoney()) return _sale->iapPrice();
  std::string text;
  for (const Held<OstrandML>& token : _sale->cost()->tokens()) {
    if (!text.empty()) text += " + ";
    text += Numbers::Grouped(token->target()) + " " +
            static_cast<OstrandMLLeaf&>(*token).typeValue("name");
  }
  return text;
}

std::string SaleBuyer::discountText() const {
  return localized("{0}%", {Numbers::Fixed(_sale->discount())});
}

// The text lies beside its clock; both go for an offer that stays.
void SaleBuyer::showTimeLeft(Text& text) {
  if (!_sale) return;
  text.node().parent()->show(_sale->ends());
  _countdown.show(text, std::max<int64_t>(0, _sale->timeLeft()), 4);
}
