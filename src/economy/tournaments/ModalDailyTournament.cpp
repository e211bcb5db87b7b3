/*
 * Runs two requests side by side: one for the player's tier, which ends the loading state, and one
 * for a day's leaders, which fills the grid. The arrows ask for another day through loadLeaders()
 * and leave the tier as it is. frame() compares the current tournament with the one in _today and
 * starts both requests afresh when it has changed, which also brings the list back to offset 0.
 */
#include "economy/tournaments/ModalDailyTournament.h"

#include "base/Dates.h"
#include "base/Numbers.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "economy/tournaments/ModalAllTiers.h"
#include "economy/tournaments/TierReport.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"

void ModalDailyTournament::describe(Class<ModalDailyTournament>& c) {
  using T = ModalDailyTournament;
  c.field("grid", &T::_grid)
      .field("buttonLeft", &T::_buttonLeft)
      .field("buttonRight", &T::_buttonRight);
  c.field("text", &T::_text)
      .field("iconPoints", &T::_iconPoints)
      .states<StateLoading, StateLoaded>();
  c.operation("tapLeft", &T::tapLeft)
      .operation("tapRight", &T::tapRight)
      .operation("tapViewTier", &T::tapViewTier);
}

Ref<ModalDailyTournament> ModalDailyTournament::Make() {
  auto dialog = openDialog<ModalDailyTournament>("modal/modalDailyTournament");
  dialog->make();
  return dialog;
}

void ModalDailyTournament::make() {
  // frame() compares with this. Were it not renewed here, every frame after a change would start
  // both requests again.
  _today = EventSync::Current(EventSync::Tournament);
  loadLeaders(0);
  toState<StateLoading>();
  TierReport::Ask(false, later(this, [this](const TierReport& report) { showTier(report); }));
}

// At midnight the next one begins.
void ModalDailyTournament::frame() {
  MonoModal::frame();
  const auto now = EventSync::Current(EventSync::Tournament);
  // When there is no current tournament, the dialog keeps what it shows.
  if (now && now != _today) make();
}

// Without a tier the player has not played today, or the server would not tell.
void ModalDailyTournament::showTier(const TierReport& report) {
  const TierReport::Tier *mine = report.mine(), *next = report.next();
  std::string nextTierText =
      mine ? localized("Top tier reached!") : localized("Play a match to take part!");
  // A next tier replaces whichever text was chosen above. With 1,200 points and a next tier
  // entered at 1,500, the text asks for 300.
  if (next)
    nextTierText = localized("{0} to {1}!", {Numbers::Grouped(next->enterScore - report.score),
                                             next->row->getString("name")});
  toState<StateLoaded>();
  _iconPoints->show(next != nullptr);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"tierIcon", mine ? mine->row->getString("sprite") : ""},
          {"myTierName", mine ? mine->row->getString("name") : localized("No tier yet")},
          {"nextTierText", nextTierText}}));
}

// Left goes further into the past: from offset 0 it asks for 1, and tapRight() comes back to 0.
void ModalDailyTournament::tapLeft() { loadLeaders(_offset + 1); }
void ModalDailyTournament::tapRight() { loadLeaders(_offset - 1); }
void ModalDailyTournament::tapViewTier() { ModalAllTiers::Make(); }

void ModalDailyTournament::loadLeaders(int offset) {
  constexpr int amount = 30;
  _offset = offset;
  _grid->clear();
  _grid->setFilling(true);
  // Both stay off until showLeaders() sets them by the reply, so that a tap cannot start another
  // request while this one is under way.
  _buttonLeft->setInteractable(false);
  _buttonRight->setInteractable(false);
  auto loaded =
      later(this, [this](const Held<ServerRequest>& reply) { showLeaders(reply->parsed()); });
  ServerBase::EventLeadersByType(TierReport::DailyTournament, loaded, offset, amount, true, false);
}

void ModalDailyTournament::showLeaders(const Map& list) {
  // A day that the server would not tell still leads back to today.
  const bool told = list.has("scores");
  // An id of -1 means that there is no tournament on that side.
  _buttonLeft->setInteractable(told && list["prev_event_id"] != -1);
  _buttonRight->setInteractable(told ? list["next_event_id"] != -1 : _offset > 0);
  if (_offset == 0)
    _text->setText(localized("Today's Leaders"));
  else if (told)
    _text->setText(Dates::Local(list["endTime"].toDouble().value_or(0), DateForm::Short));

  // Who is not among the leaders stands below them, with his true rank.
  List leaders = list["scores"].list();
  // A missing "in_top" gives an empty optional, which is not equal to 0, so no row is added then.
  if (list["in_top"].toInt() == 0 && list["me"].isMap()) leaders.push_back(list["me"]);
  _grid->fillWith(leaders);
  _grid->setFilling(false);
  // Puts the content back to its origin; otherwise the new list would show at the place to which
  // the last one was scrolled.
  _grid->node().above<Scroll>()->content->setAnchored({});
}
