/*
 * Counts the shop items that an advertisement can buy now and shows the number on a badge. The
 * node stays hidden until the ad player is ready; then each placement is listened to, and an
 * update recounts everything.
 */
#include "economy/ads/AvailableAdsCounter.h"

#include "data/tables/TypeSelect.h"
#include "economy/ads/AdPlacement.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Text.h"

void AvailableAdsCounter::describe(Class<AvailableAdsCounter>& c) {
  c.field("_countDisplay", &AvailableAdsCounter::_countDisplay);
}

// Items sharing a placement yield it once each, so the badge counts items, not placements.
static std::vector<Ref<AdPlacement>> placementsOfShop() {
  std::vector<Ref<AdPlacement>> placements;
  for (TypeRow& item : TypeSelect::Select("shop_items")->where("pricing", "=", "AdView"))
    if (auto placement = AdPlayer::GetPlacement(item.getInt("ad_placement")))
      placements.push_back(placement);
  return placements;
}

void AvailableAdsCounter::create() {
  node().hide();
  AdPlayer::WhenReady(this, [this] { adsLoaded(); });
}

void AvailableAdsCounter::adsLoaded() {
  for (const auto& placement : placementsOfShop())
    placement->onUpdateAvailable.listen(this, [this] { checkAvailability(); });
  // Without this first count the badge would wait for an update.
  checkAvailability();
}

void AvailableAdsCounter::checkAvailability() {
  int available = 0;
  for (const auto& placement : placementsOfShop()) available += placement->isAvailable();
  _countDisplay->setText(std::to_string(available));
  node().show(available > 0);
}
