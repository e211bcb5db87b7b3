#include "match_screen/results/ModalLowSpells.h"

#include "core/dialogs/OpenDialog.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "engine/names/Class.h"

static constexpr int enoughForAMatch = 3, hintCurrency = 5;

void ModalLowSpells::describe(Class<ModalLowSpells>& c) {
  using T = ModalLowSpells;
  c.field("_buttonSpellContinue", &T::_buttonSpellContinue)
      .field("_buttonSpellContinue2", &T::_buttonSpellContinue2);
  c.field("_buttonInspireContinue", &T::_buttonInspireContinue);
  c.field("_buttonInspireContinue2", &T::_buttonInspireContinue2);
  c.operation("tapContinue", &T::tapContinue).states<StateSpells, StateInspire>();
}

bool ModalLowSpells::LowOnSpells() {
  return Game::Me->getRowSet("spells").sum("amount") < enoughForAMatch;
}

bool ModalLowSpells::LowOnInspire() { return Game::Me->amountOf(hintCurrency) < enoughForAMatch; }

bool ModalLowSpells::PlayerIsNew() {
  constexpr int firstMatches = 7;  // two of them with a tutor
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
  if (LowOnInspire())
    toState<StateInspire>();
  else
    toState<StateSpells>();
}

void ModalLowSpells::showButtons() {
  _buttonSpellContinue->show(LowOnSpells());
  _buttonSpellContinue2->show(!LowOnSpells());
  _buttonInspireContinue->show(LowOnInspire());
  _buttonInspireContinue2->show(!LowOnInspire());
}

void ModalLowSpells::tapContinue() {
  if (closing()) return;
  if (_playCallback) _playCallback();
  MonoModal::close();
}

void ModalLowSpells::close() {
  if (closing()) return;
  MonoModal::close();
  if (_dismissed) _dismissed();
}
