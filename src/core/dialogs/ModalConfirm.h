#pragma once
#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"

// Asks a question, and may show what the answer costs.
class ModalConfirm : public MonoModal {
  DESCRIBED(ModalConfirm, MonoModal)
 public:
  // Missing texts are "Okay" and "Cancel" in the player's language. With aToBOnOkay the items of
  // the cost fly to their counters before callbackOkay runs. The template closes the dialog on both
  // buttons; a tap beside it means cancel.
  static Ref<ModalConfirm> Make(const std::string& body, Held<OstrandML> cost = {},
                                Action callbackOkay = {}, Action callbackCancel = {},
                                const std::string& textOkay = "",
                                const std::string& textCancel = "", bool aToBOnOkay = false);
  // Before something is lost: the button that does it is red and names it, as "Leave".
  static Ref<ModalConfirm> Warn(const std::string& body, const std::string& textOkay,
                                Action callbackOkay, const std::string& textCancel = "");
  void make(const std::string& body, Held<OstrandML> cost, Action callbackOkay,
            Action callbackCancel, const std::string& textOkay, const std::string& textCancel,
            bool aToBOnOkay);

 private:
  Ref<Node> _costHolder;
  Subscription _besides;
};
