/*
 * Fills a dialog with the items of one category that would cover a given cost, and closes it once
 * that cost can be paid. make lists the items, sets up the counters and the sale button, and then
 * watches for changes: a closed dialog and the reply to CurrencySync lead to the same check.
 * ResolveML learns only of the closing and looks at the balance itself.
 */
#include "economy/shop/ModalQuickBuy.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/ads/AdPlayer.h"
#include "economy/sales/ModalSaleMainQueue.h"
#include "economy/sales/SalePackages.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"

void ModalQuickBuy::describe(Class<ModalQuickBuy>& c) {
  c.field("cd1", &ModalQuickBuy::_cd1)
      .field("cd2", &ModalQuickBuy::_cd2)
      .field("grid", &ModalQuickBuy::_grid);
  c.field("qbText", &ModalQuickBuy::_qbText).field("titleText", &ModalQuickBuy::_titleText);
  c.field("_saleButton", &ModalQuickBuy::_saleButton)
      .operation("tapDailySale", &ModalQuickBuy::tapDailySale);
}

Ref<ModalQuickBuy> ModalQuickBuy::Make(int category, Held<OstrandML> toResolve) {
  auto dialog = openDialog<ModalQuickBuy>("modal/modalQuickBuy");
  dialog->make(category, std::move(toResolve));
  return dialog;
}

// Only what brings enough in one purchase is offered.
void ModalQuickBuy::make(int category, Held<OstrandML> toResolve) {
  const Held<TypeRow> categoryType = TypeSelect::Select("shop_categories", category);
  _titleText->setText(localized("Buy {0}", {categoryType->getString("name")}));
  _qbText->setText(categoryType->getString("qb_text"));

  const Held<TypeTable> items =
      TypeSelect::Select("shop_items")->where("category_id", "=", category);
  // active_qb is asked for besides active, so an item can be on sale in the full shop and still be
  // left out here.
  for (TypeRow& item : items->where("active", "=", 1)->where("active_qb", "=", 1)) {
    if (item["pricing"] == "AdView" && AdPlayer::InBrowser()) continue;
    if (toResolve->wouldBeResolvedBy(*item.getOML("payout")))
      _grid->addDefaultChicklet(
          std::make_shared<TieInDataSource>(Held<TypeRow>(item.shared_from_this())));
  }

  // A place without a currency is removed, not left empty.
  auto count = [](SharedItemSwapper& place, const Held<TypeRow>& currency) {
    if (currency)
      place.run({std::to_string(currency->id())});
    else
      destroy(place.node());
  };
  // Found from the currency's side, by the same quick_buy_category that ResolveML reads to choose
  // the category.
  count(*_cd1,
        TypeSelect::Select("currencies")->where("quick_buy_category", "=", category)->first());
  count(*_cd2, TypeSelect::Select("currencies", categoryType->getInt("qb_cd_2")));

  Ref<SalePackages> sales = Context::Get<SalePackages>();  // only the main screen has them
  // An offer that has yet to start does not bring up the button.
  _saleButton->show(sales && !sales->activeSalePackages().empty());

  // What is missing may also come from an advertisement or an offer, or has been bought on another
  // device.
  const Action lookAgain = later(this, [this, toResolve] {
    // By the time this runs, the dialog may be closing or have another one on top. It is then left
    // alone, and the next dialog to close brings the check again.
    if (!closing() && OpenModals().back() == this && toResolve->canAfford()) close();
  });
  // One frame later: the next dialog may follow the one that closes, and show more of what has come.
  OnModalClose->listen(this, [lookAgain](MonoModal&) { nextFrame(lookAgain); });
  ServerBase::CurrencySync([lookAgain](const auto&) { lookAgain(); });
}

void ModalQuickBuy::tapDailySale() { ModalSaleMainQueue::Make(); }
