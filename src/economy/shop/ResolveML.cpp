/*
 * Looks for a way to pay a cost, in a fixed order: the small shop, then a top-up paid in another
 * currency, then a refusal. Making the object runs the choice at once, and the callbacks carry on
 * with copies of it, so it needs no owner. The outcome reaches the caller through success or fail.
 */
#include "economy/shop/ResolveML.h"

#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/shop/ModalQuickBuy.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"

static const bool helpsCommands = (
    CommandForms::HelpToPay =
        [](Held<OstrandML> cost, Action success, Action fail) {
          ResolveML(std::move(cost), std::move(success), std::move(fail));
        },
    true);

// The design row of the currency that a token asks for; none for any other token.
static Held<TypeRow> currencyOf(const OstrandML& token) {
  auto* cell = dynamic_cast<const OstrandMLLeafCell*>(&token);
  // Anything but the amount of a currency gives null, which rules out both the small shop and the
  // top-up.
  if (!cell || cell->rowSet() != "currencies" || cell->column() != "amount") return {};
  return TypeSelect::Select("currencies", cell->rowKey());
}

static Held<TypeRow> onlyCurrencyOf(const OstrandML& cost) {
  return cost.tokens().size() == 1 ? currencyOf(*cost.tokens()[0]) : nullptr;
}

// Whatever it waits for holds a copy of it.
ResolveML::ResolveML(Held<OstrandML> cost, Action success, Action fail)
    : _ml(std::move(cost)), _success(std::move(success)), _fail(std::move(fail)) {
  if (openQuickBuy()) return;
  if (canDoTopUp())
    doTopUp();
  else
    noResolution();
}

bool ResolveML::openQuickBuy() const {
  const Held<TypeRow> currency = onlyCurrencyOf(*_ml);
  const int category = currency ? currency->getInt("quick_buy_category") : 0;
  // 0 stands for no small shop: the cost is not a single currency, or its currency names no
  // category.
  if (category == 0) return false;
  AnalyticsWrapper::StoreOpened(AnalyticsWrapper::StoreType::Premium,
                                "resolver_" + std::to_string(currency->id()), "quick_buy");
  ModalQuickBuy::Make(category, _ml)->onClose.listen(nullptr, [me = *this] {
    me.closedQuickBuy();
  });
  return true;
}

void ResolveML::closedQuickBuy() const {
  // The balance decides, not whether something was bought, for the dialog also closes when the
  // means came from elsewhere.
  if (_ml->canAfford())
    success();
  else
    fail();
}

// Only when each currency that is asked for has a price in another one.
bool ResolveML::canDoTopUp() {
  for (const Held<OstrandML>& token : _ml->tokens()) {
    const Held<TypeRow> currency = currencyOf(*token);
    if (!currency || !currency->has("top_up_cost") ||
        currency->getOML("top_up_cost")->tokens().empty())
      return false;
    // Tokens of the same currency add up: 30 and 20 become one entry of 50.
    _topUpMap[currency->id()] += int(token->target());
  }
  return true;
}

void ResolveML::doTopUp() {
  _topUpTotalCost = OstrandML::Make("[]");
  // The map is emptied while its old content is walked, so that it ends up with only the amounts
  // to be bought.
  for (auto [currency, amount] : std::exchange(_topUpMap, {})) {
    // With 100 asked for and 60 owned, FillGap leaves 40 to buy; with 120 owned it gives -20, and
    // the currency is skipped.
    if (Rules == TopUpRules::FillGap) amount -= Game::Me->amountOf(currency);
    if (amount < 1) continue;
    _topUpMap[currency] = amount;
    _topUpTotalCost->merge(
        *TypeSelect::Select("currencies", currency)->getOML("top_up_cost", amount));
  }
  const Held<TypeRow> paying = onlyCurrencyOf(*_topUpTotalCost);
  // Several paying currencies cannot be named in the one placeholder, so a general phrase takes
  // their place.
  const std::string name = paying ? paying->getString("name") : localized("other currencies");
  ModalConfirm::Make(
      localized(Localization::ACTION_CANNOT_AFFORD_ALT, {name}), _topUpTotalCost,
      [me = *this] { me.topUpConfirm(); }, _fail);
}

// What pays for the missing currency may itself have to be bought first.
void ResolveML::topUpConfirm() const {
  // Asked again whenever the nested ResolveML succeeds, as its success leads back to this method.
  if (_topUpTotalCost->canAfford())
    ServerBase::CurrencyTopUp(
        _topUpMap, [me = *this](const Held<ServerRequest>& reply) { me.afterTopUp(reply); });
  else
    ResolveML(
        _topUpTotalCost, [me = *this] { me.topUpConfirm(); }, _fail);
}

void ResolveML::afterTopUp(const Held<ServerRequest>& reply) const {
  if (reply->code() == 1)
    success();
  else
    fail();
}

void ResolveML::noResolution() const {
  ModalMessage::Sorry(localized(Localization::ACTION_CANNOT_AFFORD));
  // Runs at once, without waiting for the message to be closed.
  fail();
}

void ResolveML::success() const {
  if (_success) _success();
}

void ResolveML::fail() const {
  if (_fail) _fail();
}
