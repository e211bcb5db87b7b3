/*
 * Sends a bonus code to the server and shows the payout or the reason for a refusal. tapSubmit
 * goes through the static ApplyCode and AfterApply, which need no open dialog and so can serve
 * codes from elsewhere too. The reply reaches afterApply only when the player is done with the
 * outcome, and until then the dialog stays busy.
 */
#include "economy/rewards/ModalBonusCode.h"

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "engine/ui/InputField.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "social/people/Refusal.h"

void ModalBonusCode::describe(Class<ModalBonusCode>& c) {
  c.field("input", &ModalBonusCode::_input).operation("tapSubmit", &ModalBonusCode::tapSubmit);
  c.global("Make", &ModalBonusCode::Make);
}

Ref<ModalBonusCode> ModalBonusCode::Make() {
  return openDialog<ModalBonusCode>("modal/modalBonusCode");
}

void ModalBonusCode::tapSubmit() {
  // Keeps a second tap from sending the code again while the first is under way.
  if (_busy) return;
  if (_input->text().empty()) {
    ModalMessage::Sorry(localized(Localization::BONUS_CODE_ENTER));
    return;
  }
  setBusy(true);
  ApplyCode(_input->text(),
            later(this, [this](const Held<ServerRequest>& reply) { afterApply(reply); }));
}

// A code that was refused can be corrected.
void ModalBonusCode::afterApply(const Held<ServerRequest>& reply) {
  setBusy(false);
  if (reply->code() == 1) close();
}

void ModalBonusCode::setBusy(bool busy) {
  _busy = busy;
  node().need<Group>().interactable = !busy;
}

// The comma expression registers ApplyCode with the platform code during static initialization;
// the bool exists only to make that assignment run.
static const bool appliesCodes =
    (PlatformHelpers::ApplyBonusCode = ModalBonusCode::ApplyCode, true);

void ModalBonusCode::ApplyCode(const std::string& code, ServerRequest::Callback callback) {
  ServerBase::BonusCode(code, [callback](const auto& reply) { AfterApply(reply, callback); });
}

// By the codes of the reply.
static const char* whyRefused(int code) {
  // Both -3 and -4 read as expired, -5 as already claimed, and other codes as invalid.
  if (code == -3 || code == -4) return Localization::BONUS_CODE_EXPIRED;
  return code == -5 ? Localization::BONUS_CODE_CLAIMED : Localization::BONUS_CODE_INVALID;
}

void ModalBonusCode::AfterApply(const Held<ServerRequest>& reply,
                                ServerRequest::Callback callback) {
  Action seen = [reply, callback] {
    if (callback) callback(reply);
  };
  const Held<OstrandML> payout = OstrandML::Make(reply->field("payout"));
  auto tell = [payout, seen, code = reply->code()] {
    // Either way seen waits for the player: it runs after the items are claimed or when the
    // message closes.
    if (code == 1)
      ModalItemsReceived::Make(payout, seen);
    else
      ModalMessage::Sorry(localized(whyRefused(code)))->onClose.listen(nullptr, seen);
  };
  showOutcome(*reply, tell, payout);
}
