/*
 * Searches for clubs and lists what the server finds. Make() starts a search at once with what the
 * input holds, so the list fills before the player has typed; later taps take the same path
 * through tapSearch() and showResults().
 */
#include "social/clubs/ModalAllianceSearch.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "engine/names/Class.h"
#include "engine/ui/InputField.h"
#include "server/commands/ServerBase.h"
#include "social/clubs/ModalAllianceCreate.h"

void ModalAllianceSearch::describe(Class<ModalAllianceSearch>& c) {
  using T = ModalAllianceSearch;
  c.field("_tray", &T::_tray).field("_input", &T::_input).operation("tapSearch", &T::tapSearch);
  // Two operation names lead to the same method.
  c.operation("tapCreate", &T::tapCreate).operation("tapCreateClub", &T::tapCreate);
}

Ref<ModalAllianceSearch> ModalAllianceSearch::Make() {
  auto dialog = openDialog<ModalAllianceSearch>("modal/modalAllianceSearch");
  dialog->tapSearch();
  return dialog;
}

void ModalAllianceSearch::tapSearch() {
  // Marks the tray as busy until showResults() takes the mark away.
  _tray->setFilling(true);
  ServerBase::AllianceSearch(_input->text(), later(this, [this](const auto& reply) {
                               showResults(reply->field("results").list());
                             }));
}

void ModalAllianceSearch::showResults(const List& results) {
  _tray->clear();
  // Brings the list back to its start, so that new results do not appear at the old scroll
  // position.
  _tray->chicklets().setAnchored({});
  _tray->fillWith(results);
  _tray->setFilling(false);
}

void ModalAllianceSearch::tapCreate() {
  close();
  ModalAllianceCreate::Make();
}
