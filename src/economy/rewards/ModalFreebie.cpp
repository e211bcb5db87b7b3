#include "economy/rewards/ModalFreebie.h"

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "data/expressions/MLDisplay.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "server/commands/Server.h"

void ModalFreebie::describe(Class<ModalFreebie>& c) {
  c.field("mlDisplay", &ModalFreebie::_mlDisplay).operation("tapClaim", &ModalFreebie::tapClaim);
}

Ref<ModalFreebie> ModalFreebie::Make(const std::vector<int>& freebies) {
  auto dialog = openDialog<ModalFreebie>("modal/modalFreebie");
  dialog->make(freebies);
  return dialog;
}

void ModalFreebie::make(const std::vector<int>& freebies) {
  Held<OstrandML> payout = OstrandML::Make("[]");
  for (int id : freebies) payout->merge(*TypeSelect::Select("freebies", id)->getOML("payout"));
  _mlDisplay->show(payout);
  Server::FreebiesClaim(later(this, [this](const Held<ServerRequest>& reply) { afterClaim(reply); }));
}

void ModalFreebie::afterClaim(const Held<ServerRequest>& reply) {
  _granted = reply->code() == 1;
  if (_granted) return leave();
  node().hide();
  auto message = ModalMessage::Make("This gift could not be delivered. Please try again later.");
  message->onModalClose.listen(this, [this] { close(); });
}

void ModalFreebie::tapClaim() {
  _tapped = true;
  leave();
}

// Nothing flies before the server has given it.
void ModalFreebie::leave() {
  if (!_granted || !_tapped || closing()) return;
  _mlDisplay->aToB();
  close();
}
