#include "spells/dialogs/ModalPickALetter.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

void ModalPickALetter::describe(Class<ModalPickALetter>& c) { c.field("_grid", &ModalPickALetter::_grid); }

Ref<ModalPickALetter> ModalPickALetter::Make(std::function<void(int)> callback) {
  auto dialog = FactoryHelpers::create<ModalPickALetter>("modal/modalPickALetter");
  TransformExtensions::SetCanvasLayer(dialog->node(), CanvasManager::Layer::Modal);
  dialog->_callback = std::move(callback);
  dialog->_grid->fillWith(TypeSelect::Select("letter_tiles")->where("language", "=", 1));
  return dialog;
}

void ModalPickALetter::picked(const TypeRow& row) {
  _pick = row.id();
  close();
}

void ModalPickALetter::close() {
  if (closing()) return;
  MonoModal::close();
  _callback(_pick);
}
