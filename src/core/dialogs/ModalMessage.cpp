#include "core/dialogs/ModalMessage.h"

#include "core/dialogs/OpenDialog.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "engine/names/Class.h"

void ModalMessage::describe(Class<ModalMessage>& c) { c.field("_display", &ModalMessage::_display); }

Ref<ModalMessage> ModalMessage::Make(const std::string& body, Held<OstrandML> oml, bool atobOnClose,
                                     const std::string& buttonText) {
  auto dialog = openDialog<ModalMessage>("modal/modalMessage");
  dialog->make(body, std::move(oml), atobOnClose, buttonText);
  return dialog;
}

void ModalMessage::make(const std::string& body, Held<OstrandML> oml, bool atobOnClose, const std::string& buttonText) {
  _atobOnClose = atobOnClose;
  if (!oml) destroy(_display);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"body", body}, {"oml", oml}, {"buttonText", buttonText.empty() ? "Okay" : buttonText}}));
}

void ModalMessage::close() {
  if (_atobOnClose && !closing()) node().send("doAtoB");
  MonoModal::close();
}
