/*
 * Shows one offer at a time out of those that takeSales finds for "sharedSale". Make creates the
 * view and fills it through make, which also decides on the arrows and so runs again when an offer
 * is gone. An arrow goes through turn to applySelect, and populate writes the selected offer,
 * _sale at _index, into the fields.
 */
#include "economy/sales/SharedDailySale.h"

#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoTray.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

void SharedDailySale::describe(Class<SharedDailySale>& c) {
  using Me = SharedDailySale;
  c.field("payout", &Me::_payout)
      .field("priceDisplay", &Me::_priceDisplay)
      .field("timeText", &Me::_timeText);
  c.field("discountPrice", &Me::_worth).field("discountPercent", &Me::_discountPercent);
  c.field("navigationText", &Me::_navigationText).field("selectedIcons", &Me::_dots);
  c.field("leftButton", &Me::_leftButton)
      .field("rightButton", &Me::_rightButton)
      .global("Make", &Me::Make);
  c.operation("tapLeft", &Me::tapLeft)
      .operation("tapRight", &Me::tapRight)
      .operation("tapBuy", &Me::tapBuy);
}

Ref<SharedDailySale> SharedDailySale::Make() {
  auto view = FactoryHelpers::create<SharedDailySale>("shared/sharedDailySale");
  view->make();
  return view;
}

void SharedDailySale::make() {
  _cycling = false;
  node().show(takeSales("sharedSale"));
  _leftButton->show(_sales.size() > 1);
  _rightButton->show(_sales.size() > 1);
}

void SharedDailySale::turn(int by) {
  // Adding the size keeps the sum from going negative at the first offer: with three offers, index
  // 0 and by -1 give (0 - 1 + 3) % 3 = 2, the last one. The list must not be empty, as its size is
  // the divisor.
  applySelect((_index + by + int(_sales.size())) % int(_sales.size()));
}

void SharedDailySale::populate() {
  selectDot();
  _payout->show(_sale->payout());
  _priceDisplay->setText(priceText());
  if (_worth) _worth->setText(_sale->value());
  _discountPercent->setText(discountText());
  // _index counts from 0, the text from 1.
  _navigationText->setText(localized(Localization::SALE_DEAL, {_index + 1, int(_sales.size())}));
}

void SharedDailySale::present(const SalePackages::Sale& bought, Action done) {
  ModalMessage::Make(localized("You Received"), bought.payout())
      ->onClose.listen(nullptr, std::move(done));
}
