#include "economy/rewards/ModalFreebie.h"

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/MLDisplay.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "presentation/counters/Uncollected.h"
#include "server/commands/Server.h"
#include "server/transport/ServerTime.h"

void ModalFreebie::describe(Class<ModalFreebie>& c) {
  c.field("mlDisplay", &ModalFreebie::_mlDisplay).operation("tapClaim", &ModalFreebie::tapClaim);
}

// The server decides the same way when it is claimed.
std::vector<int> ModalFreebie::Due() {
  std::vector<int> due;
  for (TypeRow& freebie : TypeSelect::Select("freebies")->where("active", "=", 1)) {
    auto mine = Game::Me->getRowSet("freebies").get(freebie.id());
    const int64_t last = mine ? mine->getLong("last") : 0;
    if (last < ServerTime::Now() - freebie.getInt("freq") && freebie.getOML("req")->canAfford())
      due.push_back(freebie.id());
  }
  return due;
}

Ref<ModalFreebie> ModalFreebie::Make(const std::vector<int>& freebies) {
  auto dialog = openDialog<ModalFreebie>("modal/modalFreebie");
  dialog->make(freebies);
  return dialog;
}

// It is claimed at once, so that a gift that was shown is never lost.
void ModalFreebie::make(const std::vector<int>& freebies) {
  _payout = OstrandML::Make("[]");
  for (int id : freebies) _payout->merge(*TypeSelect::Select("freebies", id)->getOML("payout"));
  _mlDisplay->show(_payout);
  Server::FreebiesClaim(
      later(this, [this](const Held<ServerRequest>& reply) { afterClaim(reply); }));
}

void ModalFreebie::afterClaim(const Held<ServerRequest>& reply) {
  if (reply->code() == 1) {
    _granted = std::make_shared<Uncollected>(_payout);
    return collect();
  }
  const bool collectedElsewhere = Due().empty();  // the rows that came with the refusal tell it
  auto message = ModalMessage::Sorry(
      collectedElsewhere ? localized("You have already collected this.")
                         : localized("This gift could not be delivered. Please try again later."));
  message->onClose.listen(this, [this] { close(); });  // before this one could show again
}

void ModalFreebie::tapClaim() {
  _tapped = true;
  collect();
}

// Nothing flies before the server has given it.
void ModalFreebie::collect() {
  if (!_granted || !_tapped || closing()) return;
  _mlDisplay->aToB([granted = _granted] { granted->collect(); });
  close();
}
