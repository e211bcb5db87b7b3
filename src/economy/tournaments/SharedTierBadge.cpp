/*
 * Fills itself: start() enters the loading state and asks for the tier report, and the reply sets
 * the icon and starts the ring moving before the ready state is entered.
 */
#include "economy/tournaments/SharedTierBadge.h"

#include "core/assets/FactoryHelpers.h"
#include "data/tables/TypeRow.h"
#include "economy/tournaments/TierReport.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"

void SharedTierBadge::describe(Class<SharedTierBadge>& c) {
  c.field("tierIcon", &SharedTierBadge::_tierIcon)
      .field("progressMask", &SharedTierBadge::_progressMask);
  c.states<StateLoading, StateReady>();
}

Ref<SharedTierBadge> SharedTierBadge::Make() {
  return FactoryHelpers::create<SharedTierBadge>("shared/sharedTierBadge");
}

void SharedTierBadge::start() {
  toState<StateLoading>();
  TierReport::Ask(false, later(this, [this](const TierReport& report) { show(report); }));
}

// A full ring for who has reached the top, or has no tier yet.
void SharedTierBadge::show(const TierReport& report) {
  // Stays 1 unless there is a way to measure. In a tier from 1,000 to 1,500, a score of 1,200
  // gives 200 / 500 = 0.4. Requiring the exit to lie above the entry also keeps the divisor from
  // being zero.
  float fill = 1;
  const TierReport::Tier* mine = report.mine();
  _tierIcon->setSprite(mine ? mine->row->getSprite("sprite")
                            : Sprite::Find("icons/rank/cup_ribbon"));
  if (mine && report.next() && mine->exitScore > mine->enterScore)
    fill = float(report.score - mine->enterScore) / float(mine->exitScore - mine->enterScore);
  Tween::Fill(_progressMask, fill, 0.5f);
  toState<StateReady>();
}
