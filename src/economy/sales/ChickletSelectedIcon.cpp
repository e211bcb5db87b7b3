/*
 * Serves as a dot in two kinds of row: with a carousel a tap picks the sale at its index, without
 * one it opens the mission it was filled with.
 */
#include "economy/sales/ChickletSelectedIcon.h"

#include "economy/missions/SharedMissionBadge.h"
#include "economy/sales/SaleCarousel.h"
#include "engine/names/Class.h"

void ChickletSelectedIcon::describe(Class<ChickletSelectedIcon>& c) {
  c.operation("tapSelect", &ChickletSelectedIcon::tapSelect)
      .states<StateSelected, StateUnselected>();
}

Held<TieInDataSource> ChickletSelectedIcon::process(Held<TieInDataSource> d) {
  for (const char* owner : {"mainQueue", "sharedSale"})
    if (d->hasColumn(owner))
      _carousel = dynamic_cast<SaleCarousel*>(d->getObject(owner).component());
  // This is the position in the carousel's _sales, which select() expects back.
  if (_carousel) _index = d->getInt("index");
  return d;
}

void ChickletSelectedIcon::setSelected(bool selected) {
  if (selected)
    toState<StateSelected>();
  else
    toState<StateUnselected>();
}

void ChickletSelectedIcon::tapSelect() {
  if (_carousel) return _carousel->select(_index);
  node().above<SharedMissionBadge>()->viewMission(lastDataSource()->ostrandRow());
}
