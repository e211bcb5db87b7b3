/*
 * Lets the player choose a letter and reports the outcome through a callback on closing, whether
 * or not one was tapped.
 */
#include "spells/dialogs/ModalPickALetter.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

void ModalPickALetter::describe(Class<ModalPickALetter>& c) {
  c.field("_grid", &ModalPickALetter::_grid);
}

Ref<ModalPickALetter> ModalPickALetter::Make(std::function<void(int)> callback) {
  auto dialog = openDialog<ModalPickALetter>("modal/modalPickALetter");
  dialog->_callback = std::move(callback);
  dialog->_grid->fillWith(TypeSelect::Select("letter_tiles")->where("language", "=", 1));
  return dialog;
}

void ModalPickALetter::picked(const TypeRow& row) {
  // Must be set before close(), which passes it on. Closing in another way leaves NoPick.
  _pick = row.id();
  close();
}

void ModalPickALetter::close() {
  // A second call during the closing must not run the callback again.
  if (closing()) return;
  MonoModal::close();
  _callback(_pick);
}
