/*
 * Shows the offers of the day in a dialog that turns through them until the player steps in.
 * make() has SaleCarousel take the sales, which calls populate() for the first one and again at
 * each change, so that theme and clock follow _sale. A purchase that succeeds ends in present(),
 * which opens the reveal and closes this dialog.
 */
#include "economy/sales/ModalSaleMainQueue.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "server/reports/AnalyticsWrapper.h"

void ModalSaleMainQueue::describe(Class<ModalSaleMainQueue>& c) {
  using Me = ModalSaleMainQueue;
  c.field("selected", &Me::_dots).field("payout", &Me::_payout).field("themes", &Me::_themes);
  c.field("discountPrice", &Me::_discountPrice).field("offText", &Me::_offText);
  c.field("priceDisplay", &Me::_priceDisplay)
      .field("timeLeft", &Me::_timeText)
      .operation("tapBuy", &Me::tapBuy);
}

Ref<ModalSaleMainQueue> ModalSaleMainQueue::Make() {
  auto dialog = openDialog<ModalSaleMainQueue>("modal/modalSaleMainQueue");
  dialog->make();
  return dialog;
}

void ModalSaleMainQueue::make() {
  AnalyticsWrapper::StoreOpened(AnalyticsWrapper::StoreType::Premium, "main_queue", "sale");
  if (!takeSales("mainQueue")) close();
}

void ModalSaleMainQueue::populate() {
  setTheme();
  showTimeLeft(*_timeText);
  SaleCarousel::populate();
}

// Title and ribbon come with the data of the theme, its scene is one of several in the template.
void ModalSaleMainQueue::setTheme() {
  const Held<TypeRow> theme = TypeSelect::Select("sale_package_themes", _sale->theme());
  // A theme without a row leaves the look of the sale before.
  if (!theme) return;
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(theme));
  for (const ThemeObjects& objects : _themes)
    objects.setActive(objects.themeId == theme->getInt("theme_index"));
}

void ModalSaleMainQueue::frame() {
  MonoModal::frame();
  showTimeLeft(*_timeText);
}

void ModalSaleMainQueue::tapBuy() {
  // Stops the turning even when SaleCarousel ignores the tap because the sale has only just
  // changed.
  _cycling = false;
  SaleCarousel::tapBuy();
}

void ModalSaleMainQueue::present(const SalePackages::Sale& bought, Action done) {
  // By now answered() has emptied _observe, so the end of this view does not resume the observers;
  // that is left to the reveal.
  SaleCarousel::present(bought, std::move(done));
  close();
}
