#include "social/people/Refusal.h"

#include "core/dialogs/ModalMessage.h"
#include "data/texts/Localization.h"
#include "main_screen/arrival/MainQueue.h"

void showOutcome(const ServerRequest& reply, Action show) {
  if (reply.givenInMatch())
    show();
  else
    MainQueue::Reveal(std::move(show));
}

bool toldOfRefusal(const Held<ServerRequest>& reply, bool alreadyCollected, std::string otherwise) {
  if (reply->code() == 1) return false;
  if (alreadyCollected) otherwise = localized("You have already collected this.");
  if (otherwise.empty()) otherwise = localized("There was an error please try again");
  showOutcome(*reply, [otherwise] { ModalMessage::Sorry(otherwise); });
  return true;
}

bool toldOfRefusal(const Held<ServerRequest>& reply, const std::map<int, std::string>& reasons) {
  const auto reason = reasons.find(reply->code());
  return toldOfRefusal(reply, false, reason == reasons.end() ? "" : reason->second);
}
