#include "economy/shop/ChickletShopItem.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoTray.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/ads/AdPlacement.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/shop/CostDisplayMachine.h"
#include "economy/shop/ModalQuickBuy.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"

using Paid = AnalyticsWrapper::StoreType;

void ChickletShopItem::describe(Class<ChickletShopItem>& c) {
  c.field("amount", &ChickletShopItem::_amount)
      .field("costDisplay", &ChickletShopItem::_costDisplay)
      .field("_picture", &ChickletShopItem::_picture);
  c.field("rarityTray", &ChickletShopItem::_rarityTray)
      .operation("tapBuy", &ChickletShopItem::tapBuy);
  c.states<StateIcon, StateML>();
}

// --- What it shows ---

static Held<OstrandMLLeafCell> firstCell(const OstrandML& expression) {
  const auto tokens = expression.tokens();
  return tokens.empty() ? nullptr : std::dynamic_pointer_cast<OstrandMLLeafCell>(tokens[0]);
}

// The row of "spell_packs" when it is a pack that is sold; or none.
static Held<TypeRow> packIn(const OstrandML& payout) {
  const auto cell = firstCell(payout);
  return cell && cell->rowSet() == "spell_packs" ? TypeSelect::Select("spell_packs", cell->rowKey())
                                                 : nullptr;
}

bool ChickletShopItem::pricedIn(const char* pricing) const {
  return (*_type)["pricing"] == pricing;
}

// Packs have a show of their own when they are opened.
bool ChickletShopItem::sellsSpells() const {
  constexpr int spellCategory = 3;
  return _type->getInt("category_id") == spellCategory;
}

Held<OstrandML> ChickletShopItem::payout() const {
  return (pricedIn("AdView") && _adPlacement ? _adPlacement : _type)->getOML("payout");
}

Held<TieInDataSource> ChickletShopItem::process(Held<TieInDataSource> d) {
  _type = d->type();
  _adPlacement = TypeSelect::Select("ad_placements", _type->getInt("ad_placement"));
  if (!_type->getOML("req_ml")->canAfford()) destroy(node());
  showPicture();
  showRarities();
  _amount->show(!sellsSpells());

  const Held<OstrandML> goods = payout();
  if (!pricedIn("AdView") && _type->getString("sprite").empty()) {
    toState<StateML>();
  } else {
    d->set("amount",
           goods->tokens().size() == 1 ? "x" + Numbers::Grouped(int64_t(goods->target())) : "");
    toState<StateIcon>();
  }
  d->set("flagged", !_type->getString("flag").empty());

  if (pricedIn("OML")) _costDisplay->updateCost(_type->getOML("cost"));
  if (pricedIn("IAP")) _costDisplay->updateCost(_type->getInt("cost"));
  if (pricedIn("AdView")) {
    node().hide();
    if (_adPlacement) AdPlayer::WhenReady(this, [this] { setupAdPlacement(); });
  }
  return d;
}

// The smallest step shows the currency itself, which is smaller than every pile of it.
void ChickletShopItem::showPicture() {
  constexpr float single = 136.0f / 176;
  if (_type->getString("sprite").starts_with("icons/currency/")) _picture->setScale(single);
}

// Of a pack: how many spells of each rarity are in it.
void ChickletShopItem::showRarities() {
  const Held<TypeRow> pack = packIn(*payout());
  _rarityTray->node().show(bool(pack));
  if (!pack) return;
  List drops = pack->getJsonList("drop_data").list();
  std::erase_if(drops, [](const Value& drop) { return drop["amount"].toInt() == 0; });
  _rarityTray->fillWith(drops);
}

void ChickletShopItem::tapBuy() {
  if (_pause || _watching) return;
  if (pricedIn("AdView")) return watch();
  AnalyticsWrapper::StoreItemClick(pricedIn("IAP") ? Paid::Premium : Paid::Soft,
                                   _type->getString("id"));
  if (pricedIn("IAP"))
    PublishingIAP::Purchase(_type->getInt("cost"), *this);
  else
    buyForCurrency();
}

// --- For currencies ---

void ChickletShopItem::buyForCurrency() {
  const Held<OstrandML> cost = _type->getOML("cost");
  if (!cost->canAfford()) {
    ResolveML(cost, later(this, [this] { tapBuy(); }));
    return;
  }
  _pause = ServerRequest::ProcessResponsesPause(10);
  ServerBase::ShopBuy(_type->id(),
                      [me = Ref(this), release = _pause](const Held<ServerRequest>& reply) {
                        if (me)
                          me->afterMLBuy(reply);
                        else
                          release();
                      });
}

void ChickletShopItem::afterMLBuy(const Held<ServerRequest>& reply) {
  if (reply->code() != 1) return onServerFailed(reply);
  if (sellsSpells()) {
    release();
    return reportBuy();
  }
  if (const auto price = firstCell(*_type->getOML("cost")))
    AnalyticsWrapper::ItemSpent(Paid::Premium, "shop", float(price->target()), price->rowKey());
  AnalyticsWrapper::ItemAcquired(Paid::Soft, "store", 1, _type->getString("id"));
  reveal();
}

// --- For money ---

// Not from the tap on: the player may take longer at the store than replies are held.
void ChickletShopItem::onServerProcessingBegan() {
  _pause = ServerRequest::ProcessResponsesPause(10);
}

void ChickletShopItem::onServerSuccess(const Held<ServerRequest>&) {
  AnalyticsWrapper::ItemAcquired(Paid::Premium, "store", 1, _type->getString("id"));
  reveal();
}

void ChickletShopItem::onServerFailed(const Held<ServerRequest>&) {
  release();  // the refusal tells what another device has spent
  const bool tooDear = pricedIn("OML") && !_type->getOML("cost")->canAfford();
  ModalMessage::Sorry(
      localized(tooDear ? Localization::ACTION_CANNOT_AFFORD : Localization::PURCHASE_FAIL));
}

void ChickletShopItem::onTransactionFailed(const std::string&) {
  ModalMessage::Sorry(localized("Transaction failed, please try again."));
}

// --- For an advertisement ---

void ChickletShopItem::setupAdPlacement() {
  _ap = AdPlayer::GetPlacement(_adPlacement->id());
  if (!_ap) return;
  _adAvailable = _ap->onAdAvailable.add(this, [this] { onVideoAvailable(true); });
  onVideoAvailable(_ap->isAvailable());
}

void ChickletShopItem::onVideoAvailable(bool available) {
  if (available == node().ownShown()) return;
  node().show(available);
  if (!available) return;
  AnalyticsWrapper::AdOffer(true, AnalyticsWrapper::Network::None, _adPlacement->getString("id"));
  _costDisplay->updateAdView();
}

// The reward is shown also when the player has gone on to a match by then.
void ChickletShopItem::watch() {
  _watching = true;
  auto afterReward = [goods = payout()](const Held<ServerRequest>& reply) {
    if (reply->code() == 1 && !packIn(*goods)) ModalItemsReceived::Deliver(*reply, goods);
  };
  _ap->play(later(this, [this](AdPlayer::ViewResult) { afterPlay(); }), afterReward);
}

void ChickletShopItem::afterPlay() {
  _watching = false;
  onVideoAvailable(_ap->isAvailable());  // after a whole view it rests, and then comes back
}

// --- After a purchase ---

// From here on the counters leave out only what the dialog holds, until it has landed. But what is
// bought to pay for something else is spent as soon as the dialog closes.
void ChickletShopItem::reveal() {
  if (!node().above<ModalQuickBuy>()) release();
  ModalItemsReceived::Make(payout())->onClose.listen(this, [this] {
    release();
    reportBuy();
  });
}

void ChickletShopItem::release() {
  if (_pause) std::exchange(_pause, {})();
}

// The small shop for a missing currency closes after the first purchase.
void ChickletShopItem::reportBuy() {
  if (auto* quickBuy = node().above<ModalQuickBuy>()) quickBuy->buyComplete();
}
