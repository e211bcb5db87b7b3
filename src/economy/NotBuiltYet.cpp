// Not built yet.
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "economy/ads/AdPlacement.h"
#include "economy/ads/AdWatchButton.h"
#include "economy/ads/ModalPreGameAdPlacement.h"
#include "economy/packs/ModalPackOpen.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/sales/ChickletSelectedIcon.h"
#include "economy/sales/ModalSaleMainQueue.h"
#include "economy/sales/SalePackages.h"
#include "economy/shop/CostDisplayMachine.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"

// Makes a dialog with nothing in it that closes by itself. Closing is left to after(0), so that
// the caller gets hold of the dialog first; the callback still runs, and whatever waits for the
// dialog can go on.
template <class T>
static Ref<T> passing(Action callback = {}) {
  T& dialog = Node::Make("dialog").add<T>();
  // The captured reference is bound to the component and not to a local, so it outlasts this call;
  // the callback is copied for the same reason.
  dialog.after(0, [&dialog, callback] {
    dialog.close();
    if (callback) callback();
  });
  return dialog;
}
void ModalItemsReceived::describe(Class<ModalItemsReceived>&) {}
void ModalItemsReceived::destroyed() { MonoModal::destroyed(); }
// The items are neither shown nor handed out here; only the callback is passed on.
Ref<ModalItemsReceived> ModalItemsReceived::Make(Held<OstrandML>, Action c) { return passing<ModalItemsReceived>(c); }
void ModalPackOpen::describe(Class<ModalPackOpen>&) {}
void ModalPackOpen::destroyed() { MonoModal::destroyed(); }
Ref<ModalPackOpen> ModalPackOpen::Make(int) { return passing<ModalPackOpen>(); }
void ModalSaleMainQueue::describe(Class<ModalSaleMainQueue>&) {}
Ref<ModalSaleMainQueue> ModalSaleMainQueue::Make() { return passing<ModalSaleMainQueue>(); }
void ModalPreGameAdPlacement::describe(Class<ModalPreGameAdPlacement>&) {}
Ref<ModalPreGameAdPlacement> ModalPreGameAdPlacement::Make(Ref<AdPlacement>, Action c) {
  return passing<ModalPreGameAdPlacement>(c);
}
// Reports failure before the constructor returns and ignores the other action, so the caller must
// have all that its fail action needs ready beforehand.
ResolveML::ResolveML(Held<OstrandML>, Action, Action fail) {
  if (fail) fail();
}
void CostDisplayMachine::describe(Class<CostDisplayMachine>&) {}
void CostDisplayMachine::updateCost(Held<OstrandML>) {}
void CostDisplayMachine::updateCost(int) {}
void CostDisplayMachine::updateAdView() {}
void SalePackages::describe(Class<SalePackages>&) {}
void SalePackages::create() {}
// Answers with an empty list before it returns. The callback must be set, since calling an empty
// std::function throws.
void SalePackages::getPackages(std::function<void(const SaleList&)> callback) { callback({}); }
SalePackages::SaleList SalePackages::salePackages() { return {}; }
SalePackages::SaleList SalePackages::activeSalePackages() { return {}; }
SalePackages::SaleList SalePackages::activeSalePackagesSorted() { return {}; }
bool SalePackages::hasRecoverablePackage() { return false; }
void ChickletSelectedIcon::describe(Class<ChickletSelectedIcon>&) {}
// Hands the data on unchanged, so the list shows its entries without a selection.
Held<TieInDataSource> ChickletSelectedIcon::process(Held<TieInDataSource> d) { return d; }
void ChickletSelectedIcon::setSelected(bool) {}
bool AdPlayer::IsReady() { return false; }
// The reference is empty, so callers have to test it before they use it.
Ref<AdPlacement> AdPlayer::GetPlacement(int) { return {}; }
void AdPlayer::SetTargetedAdsConsent(bool) {}
bool AdPlayer::CanWatchInterstitial(int) { return false; }
bool AdPlacement::isAvailable() { return false; }
// Neither callback is called, so whoever waits for one must ask isAvailable() first, which answers
// false.
void AdPlacement::play(AdPlayer::Callback, ServerRequest::Callback, Map) {}
void AdWatchButton::describe(Class<AdWatchButton>&) {}
// Hidden from the start, as there is no ad to watch.
void AdWatchButton::create() { node().hide(); }
