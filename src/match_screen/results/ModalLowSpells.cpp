/*
 * Tells whether spells or hints run low, and shows the dialog that offers more. Make stores the
 * callbacks and make picks the first state, then keeps the buttons up to date as rows change. The
 * dialog ends either through tapContinue, which plays, or through close, which reports a
 * dismissal; both do nothing once it is closing.
 */
#include "match_screen/results/ModalLowSpells.h"

#include "core/dialogs/OpenDialog.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "economy/ads/AdWatchButton.h"
#include "economy/packs/ModalPackOpen.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/rewards/ObserverPause.h"
#include "engine/names/Class.h"

// Serves spells and hints alike: 2 is low, 3 is not.
static constexpr int enoughForAMatch = 3;

void ModalLowSpells::describe(Class<ModalLowSpells>& c) {
  using T = ModalLowSpells;
  c.field("_buttonSpellContinue", &T::_buttonSpellContinue)
      .field("_buttonSpellContinue2", &T::_buttonSpellContinue2);
  c.field("_buttonInspireContinue", &T::_buttonInspireContinue);
  c.field("_buttonInspireContinue2", &T::_buttonInspireContinue2);
  c.field("_offers", &T::_offers);
  c.operation("tapContinue", &T::tapContinue).states<StateSpells, StateInspire>();
}

bool ModalLowSpells::LowOnSpells() {
  // All kinds are added up, so two of one spell and one of another are enough.
  return Game::Me->getRowSet("spells").sum("amount") < enoughForAMatch;
}

bool ModalLowSpells::LowOnInspire() {
  return Game::Me->amountOf(Currency::Hints) < enoughForAMatch;
}

bool ModalLowSpells::PlayerIsNew() {
  constexpr int firstMatches = 7;  // two of them with a tutor
  // A player with 0 to 6 plays is new, and IsDue is then false whatever he has left.
  return Game::Me->statistic("plays") < firstMatches;
}

bool ModalLowSpells::IsDue() { return !PlayerIsNew() && (LowOnInspire() || LowOnSpells()); }

Ref<ModalLowSpells> ModalLowSpells::Make(std::function<void()> playCallback,
                                         std::function<void()> dismissed) {
  auto dialog = openDialog<ModalLowSpells>("modal/modalLowSpells");
  dialog->_dismissed = std::move(dismissed);
  dialog->make(std::move(playCallback));
  return dialog;
}

void ModalLowSpells::make(std::function<void()> playCallback) {
  _playCallback = std::move(playCallback);
  showButtons();
  for (const char* rows : {"spells", "currencies"})
    Game::Me->getRowSet(rows).onUpdate.listen(this, [this](OstrandRow&) { showButtons(); });
  for (const Ref<AdWatchButton>& offer : _offers)
    offer->onMLPayout.listen(this, [this](const Held<OstrandML>& gift) { reveal(gift); });
  // Hints go first when both are low. Make does not ask IsDue, so the spells state also serves a
  // player who is low on neither.
  if (LowOnInspire())
    toState<StateInspire>();
  else
    toState<StateSpells>();
}

void ModalLowSpells::showButtons() {
  // The conditions of each pair are opposites, so one button of the two is shown, and a payout
  // that lifts the amount from 2 to 3 swaps them.
  _buttonSpellContinue->show(LowOnSpells());
  _buttonSpellContinue2->show(!LowOnSpells());
  _buttonInspireContinue->show(LowOnInspire());
  _buttonInspireContinue2->show(!LowOnInspire());
}

// A spell comes in a pack. After a match nobody else opens it in time for the next one, and the
// main screen would open it a second time.
void ModalLowSpells::reveal(const Held<OstrandML>& gift) {
  // The state decides, not the gift: the spells state opens the packs and does not look at what
  // was passed in.
  if (state<StateInspire>())
    ModalItemsReceived::Make(gift);
  else
    ModalPackOpen::Make(ModalPackOpen::Everything)->onClose.listen(nullptr, pauseObservers());
}

void ModalLowSpells::tapContinue() {
  if (closing()) return;
  if (_playCallback) _playCallback();
  // Calls the base directly, since the override would run _dismissed as well.
  MonoModal::close();
}

void ModalLowSpells::close() {
  if (closing()) return;
  MonoModal::close();
  if (_dismissed) _dismissed();
}
