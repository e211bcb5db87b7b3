/*
 * Fills a question dialog with a text, an optional cost and two answers. Make and Warn differ in
 * their template and in what they leave empty; both go through make(), which wraps the callbacks
 * and hands texts, cost and callbacks to the template in one dispatched data source. Cancelling
 * has two ways, the template's button and a tap beside the dialog, and both run the same callback.
 */
#include "core/dialogs/ModalConfirm.h"

#include "core/dialogs/ModalBlocker.h"
#include "core/dialogs/OpenDialog.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"

void ModalConfirm::describe(Class<ModalConfirm>& c) {
  c.field("_costHolder", &ModalConfirm::_costHolder);
}

Ref<ModalConfirm> ModalConfirm::Make(const std::string& body, Held<OstrandML> cost,
                                     Action callbackOkay, Action callbackCancel,
                                     const std::string& textOkay, const std::string& textCancel,
                                     bool aToBOnOkay) {
  auto dialog = openDialog<ModalConfirm>("modal/modalConfirm");
  dialog->make(body, std::move(cost), std::move(callbackOkay), std::move(callbackCancel), textOkay,
               textCancel, aToBOnOkay);
  return dialog;
}

Ref<ModalConfirm> ModalConfirm::Warn(const std::string& body, const std::string& textOkay,
                                     Action callbackOkay, const std::string& textCancel) {
  auto dialog = openDialog<ModalConfirm>("modal/modalWarning");
  dialog->make(body, {}, std::move(callbackOkay), {}, textOkay, textCancel, false);
  return dialog;
}

void ModalConfirm::make(const std::string& body, Held<OstrandML> cost, Action callbackOkay,
                        Action callbackCancel, const std::string& textOkay,
                        const std::string& textCancel, bool aToBOnOkay) {
  // doAtoB is sent first, so the items start from a dialog that callbackOkay has not touched yet.
  Action okay = [dialog = Ref<Node>(node()), callbackOkay = std::move(callbackOkay), aToBOnOkay] {
    if (aToBOnOkay && dialog) dialog->send("doAtoB");
    if (callbackOkay) callbackOkay();
  };
  // The template and the blocker's button both receive this callback, so a missing one becomes one
  // that does nothing.
  if (!callbackCancel) callbackCancel = [] {};
  auto* blocker = node().get<ModalBlocker>();
  // A dialog without a blocker, or whose blocker has no button, just has no cancel beside it.
  if (auto* beside = blocker ? blocker->blocker()->get<Button>() : nullptr)
    _besides = beside->clicked.add(this, callbackCancel);

  if (!cost) destroy(_costHolder);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"body", body},
          {"cost", cost},
          {"textOkay", textOkay.empty() ? localized(Localization::OKAY) : textOkay},
          {"textCancel", textCancel.empty() ? localized(Localization::CANCEL) : textCancel},
          {"callbackOkay", okay},
          {"callbackCancel", callbackCancel}}));
}
