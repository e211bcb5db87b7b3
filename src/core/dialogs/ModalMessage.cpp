/*
 * Shows a message with one button, as good or bad news, and optionally a reward. Make and Sorry
 * choose the title and the look, make() adds the rest and dispatches it to the template, and
 * close() lets the reward fly before the base class removes the dialog.
 */
#include "core/dialogs/ModalMessage.h"

#include "core/dialogs/OpenDialog.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"

void ModalMessage::describe(Class<ModalMessage>& c) {
  c.field("_display", &ModalMessage::_display);
}

Ref<ModalMessage> ModalMessage::Make(const std::string& body, Held<OstrandML> oml, bool atobOnClose,
                                     const std::string& buttonText) {
  auto dialog = openDialog<ModalMessage>("modal/modalMessage");
  dialog->_atobOnClose = atobOnClose;
  dialog->make({{"title", localized("Good to know")}, {"news", true}, {"badNews", false}}, body,
               std::move(oml), buttonText);
  return dialog;
}

Ref<ModalMessage> ModalMessage::Sorry(const std::string& body) {
  auto dialog = openDialog<ModalMessage>("modal/modalMessage");
  dialog->make({{"title", localized("Sorry!")}, {"news", false}, {"badNews", true}}, body, {}, "");
  return dialog;
}

void ModalMessage::make(const Map& look, const std::string& body, Held<OstrandML> oml,
                        const std::string& buttonText) {
  // Without a reward its display goes, since there is nothing to fill it.
  if (!oml) destroy(_display);
  Map data = look;
  data.set("body", body);
  data.set("oml", oml);
  data.set("buttonText", buttonText.empty() ? localized(Localization::OKAY) : buttonText);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(std::move(data)));
}

void ModalMessage::close() {
  // Sent before the base class destroys the node, and only on the first call, so the items do not
  // fly twice.
  if (_atobOnClose && !closing()) node().send("doAtoB");
  MonoModal::close();
}
