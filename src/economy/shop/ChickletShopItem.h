/*
 * Declares a shop tile whose row picks one of three ways to pay, and which hears through
 * IIAPDelegate how a store purchase goes. process has to run first, since it sets _type, which the
 * later calls read. A purchase that the server has answered ends in reveal, in reportBuy or in an
 * error message.
 */
#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"
#include "economy/ads/AdPlayer.h"
#include "economy/purchases/PublishingIAP.h"

class CostDisplayMachine;
class MonoTray;

// One row of "shop_items", sold for currencies, for real money or for watching an advertisement.
class ChickletShopItem : public MonoChicklet,
                         public IDispatchInterceptor,
                         public PublishingIAP::IIAPDelegate {
  DESCRIBED(ChickletShopItem, MonoChicklet)
 public:
  class ParentState : public MonoState {};
  class StateIcon : public ParentState {};
  class StateML : public ParentState {};

  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  void tapBuy();

 private:
  bool pricedIn(const char* pricing) const;
  bool sellsSpells() const;
  Held<OstrandML> payout() const;
  void showPicture();
  void showRarities();

  void buyForCurrency();
  void afterMLBuy(const Held<ServerRequest>& reply);

  void onServerProcessingBegan() override;
  void onServerSuccess(const Held<ServerRequest>& reply) override;
  void onServerFailed(const Held<ServerRequest>& reply) override;
  void onTransactionFailed(const std::string& reason) override;

  void setupAdPlacement();
  void onVideoAvailable(bool available);
  void watch();
  void afterPlay();

  void reveal();
  void release();
  void reportBuy();

  Ref<Node> _amount, _picture;
  Ref<CostDisplayMachine> _costDisplay;
  Ref<MonoTray> _rarityTray;
  // _adPlacement may be null; payout then falls back to _type.
  Held<TypeRow> _type, _adPlacement;
  Ref<AdPlacement> _ap;
  Subscription _adAvailable;
  // release empties it before calling it, so a second release does nothing. While it is set,
  // tapBuy ignores taps.
  Action _pause;  // set while the server has the word
  // True from watch to afterPlay, so that a second tap starts no other view.
  bool _watching = false;
};
