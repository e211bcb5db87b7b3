/*
 * Pages through the achievements of one group and chooses the state that fits the page on display.
 * Data arrives in process(), which on its first call loads the group and opens at the next
 * unclaimed achievement. Arrows, outside calls and the end of a claim go through turnTo(), which
 * has the dispatcher run again, so texts, arrows and state are worked out in one place. The sorted
 * list and the page index are shared by all of this; an index equal to the list's size stands for
 * the closing page.
 */
#include "economy/achievements/ChickletAchievementGroup.h"

#include <algorithm>

#include "base/Numbers.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/achievements/AchievementClaimer.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "server/commands/ServerBase.h"
#include "social/people/Refusal.h"

using GroupRow = ChickletAchievementGroup;

void GroupRow::describe(Class<GroupRow>& c) {
  c.field("_blink", &GroupRow::_blink);
  c.field("_buttonLeft", &GroupRow::_buttonLeft).field("_buttonRight", &GroupRow::_buttonRight);
  c.operation("tapLeft", &GroupRow::tapLeft).operation("tapRight", &GroupRow::tapRight);
  c.operation("tapClaim", &GroupRow::tapClaim);
  c.states<StateHistoric, StateInProgress, StateClaimReady, StateClaiming, StateFuture,
           StateGroupComplete>();
}

// An achievement that is not in the list gives _all.size(). In a finished group of 4, the empty
// answer of NextAchievementInGroup() thus becomes page 4, the closing one after pages 0 to 3.
size_t GroupRow::pageOf(const Held<TypeRow>& achievement) const {
  return size_t(std::ranges::find(_all, achievement) - _all.begin());
}

Held<TieInDataSource> GroupRow::process(Held<TieInDataSource> d) {
  // Only the first call picks a page. Later ones keep _index, or every redispatch would throw the
  // player back to the next unclaimed achievement.
  if (!_group) {
    _group = d->type();
    _all = TypeSelect::Select("achievements")
               ->where("group", "=", _group->id())
               ->sort("group_sequence");
    // Needs _all to be filled, since pageOf() searches it.
    _index = pageOf(AchievementClaimer::NextAchievementInGroup(_group->id()));
  }
  setUpdateDatasource(*d);
  return d;
}

// The texts of the page, and the state that goes with it.
void GroupRow::setUpdateDatasource(TieInDataSource& d) {
  // Asked anew each time, because a claim moves it on.
  const size_t next = pageOf(AchievementClaimer::NextAchievementInGroup(_group->id()));
  for (const Ref<Button>& arrow : {_buttonLeft, _buttonRight}) arrow->node().show(_all.size() > 1);
  _buttonLeft->setInteractable(_index > 0);
  // Leads to the closing page only when everything is claimed. On page 3 of 0 to 3 the first test
  // fails (3 + 1 < 4), and the second holds only if next is 4.
  _buttonRight->setInteractable(_index + 1 < _all.size() || _index < next);
  d.set("achProgress", 1).set("achProgressText", "");
  // The last page has it as its title.
  d.set("groupName", _index < _all.size() ? _group->getString("name") : "");
  // Has to return before _all[_index] below, which has no element for this page.
  if (_index == _all.size()) {
    d.set("achName", _group->getString("name"));
    d.set("achDescription", localized(Localization::CATEGORY_COMPLETE));
    toState<StateGroupComplete>();
    return;
  }
  const TypeRow& shown = *_all[_index];
  d.set("achName", shown.getString("name")).set("achDescription", shown.getString("description"));
  if (AchievementClaimer::IsClaimed(shown.id()))
    toState<StateHistoric>();
  else if (_index != next)
    toState<StateFuture>();
  else
    showProgress(d, *shown.getOML("requires"));
}

void GroupRow::showProgress(TieInDataSource& d, const OstrandML& goal) {
  d.set("achProgress", goal.progressPercentHuman());
  d.set("achProgressText",
        Numbers::Grouped(goal.progressHuman()) + "/" + Numbers::Grouped(goal.targetHuman()));
  if (goal.canAfford())
    toState<StateClaimReady>();
  else
    toState<StateInProgress>();
}

void GroupRow::turnTo(size_t index) {
  _index = std::min(index, _all.size());
  node().need<TieInDispatcher>().redispatch();
}

void GroupRow::showAchievement(int typeId, bool flash) {
  // An achievement of another group leaves the page as it is.
  if (size_t page = pageOf(TypeSelect::Select("achievements", typeId)); page < _all.size())
    turnTo(page);
  if (flash) _blink->show();
}

void GroupRow::tapClaim() {
  // While a claim is with the server the state is StateClaiming, so a second tap ends here.
  if (!state<StateClaimReady>()) return;
  toState<StateClaiming>();
  // Kept by id, as the player may turn the page before the reply comes.
  const int claimed = _all[_index]->id();
  ServerBase::AchievementClaim(claimed,
                               later(this, [this, claimed](const Held<ServerRequest>& reply) {
                                 // The same page again: this works out the state afresh and so
                                 // leaves StateClaiming, after a refusal too.
                                 turnTo(_index);
                                 // Achievements are claimed without a tap, too; the page shows when
                                 // that was faster.
                                 if (!AchievementClaimer::IsClaimed(claimed)) toldOfRefusal(reply);
                               }));
}
