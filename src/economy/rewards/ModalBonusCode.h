#pragma once
#include "core/dialogs/MonoModal.h"
#include "server/transport/ServerRequest.h"

class InputField;

// Lets the player type a bonus code.
class ModalBonusCode : public MonoModal {
  DESCRIBED(ModalBonusCode, MonoModal)
 public:
  static Ref<ModalBonusCode> Make();
  // Redeems a code from any source and shows what came of it. The callback runs when the player has
  // seen that.
  static void ApplyCode(const std::string& code, ServerRequest::Callback callback = {});
  static void AfterApply(const Held<ServerRequest>& reply, ServerRequest::Callback callback);

  void tapSubmit();

 private:
  void afterApply(const Held<ServerRequest>& reply);
  void setBusy(bool busy);

  Ref<InputField> _input;
  bool _busy = false;
};
