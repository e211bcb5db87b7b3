/*
 * Switches between waiting for offers and showing them. start enters StateLoading, whose callback
 * leads to populateSales; populate then enters StateReady and fills in the selected offer. When
 * the time of that offer is up, frame goes back to StateLoading and the round begins again.
 */
#include "economy/sales/SharedDailySaleShop.h"

#include "core/assets/FactoryHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/system/Screen.h"
#include "engine/ui/Text.h"
#include "main_screen/shell/Panel.h"

// The offers may still be on their way when the shop opens.
class SharedDailySaleShop::StateLoading : public MonoStateMachine::MonoState {
  void enter(const Map&) override {
    // Without a SalePackages in the context nothing is asked for, and the machine stays in this
    // state.
    if (Ref<SalePackages> packages = Context::Get<SalePackages>())
      packages->getPackages(later(
          this, [this](const auto&) { node().above<SharedDailySaleShop>()->populateSales(); }));
  }
};

void SharedDailySaleShop::describe(Class<SharedDailySaleShop>& c) {
  using Me = SharedDailySaleShop;
  c.field("payout", &Me::_payout)
      .field("priceDisplay", &Me::_priceDisplay)
      .field("timeText", &Me::_timeText);
  c.field("discountPrice", &Me::_discountPrice)
      .field("offText", &Me::_offText)
      .field("selectedIcons", &Me::_dots);
  c.field("stateMachine", &Me::_stateMachine)
      .operation("tapBuy", &Me::tapBuy)
      .global("Make", &Me::Make);
}

Ref<SharedDailySaleShop> SharedDailySaleShop::Make() {
  return FactoryHelpers::create<SharedDailySaleShop>("shared/sharedDailySaleShop");
}

void SharedDailySaleShop::start() { _stateMachine->toState<StateLoading>(); }

// The next round takes the place of an offer whose time is up.
void SharedDailySaleShop::frame() {
  showTimeLeft(*_timeText);
  // The state check makes an expired offer ask only once: while the answer is awaited, _sale may
  // still be the expired one.
  if (_sale && _sale->expired() && _stateMachine->state<StateReady>()) offerIsGone();
}

void SharedDailySaleShop::offerIsGone() { _stateMachine->toState<StateLoading>(); }

void SharedDailySaleShop::populateSales() { node().show(takeSales("sharedSale")); }

void SharedDailySaleShop::populate() {
  _stateMachine->toState<StateReady>();
  // A theme without a row is skipped, and the offer is still filled in.
  if (Held<TypeRow> theme = TypeSelect::Select("sale_package_themes", _sale->theme()))
    node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(theme));
  SaleCarousel::populate();
}

// It may have been scrolled away, or another panel is shown.
bool SharedDailySaleShop::watched() const {
  const Vector place = _stateMachine->node().toScreen();
  const Panel* panel = _stateMachine->node().above<Panel>();
  // A point on the very edge counts as outside, and so does a machine with no Panel above it.
  return place.x > 0 && place.x < Screen::Width && place.y > 0 && place.y < Screen::Height &&
         panel && panel->focused();
}

void SharedDailySaleShop::present(const SalePackages::Sale& bought, Action done) {
  SaleCarousel::present(bought, std::move(done));
  // An offer that can be bought again stays; one that is bought out makes the list be taken anew.
  if (bought.boughtOut()) populateSales();
}
