/*
 * Turns the reply to a command into what the player reads. Both forms of toldOfRefusal() end in
 * the first, which shows its sentence through showOutcome(), so a refusal waits for the end of a
 * match just as a success does.
 */
#include "social/people/Refusal.h"

#include "core/dialogs/ModalMessage.h"
#include "data/texts/Localization.h"
#include "main_screen/arrival/MainQueue.h"
#include "presentation/counters/Uncollected.h"
#include "server/socket/SocketManager.h"

void showOutcome(const ServerRequest& reply, Action show, const Held<OstrandML>& gift) {
  if (reply.givenInMatch()) return show();
  // The queued action holds this too, so it lasts until the queue lets go of that action.
  auto held = gift ? std::make_shared<Uncollected>(gift) : nullptr;
  MainQueue::Reveal([show = std::move(show), held] { show(); });
}

bool toldOfRefusal(const Held<ServerRequest>& reply, bool alreadyCollected, std::string otherwise) {
  if (reply->code() == 1) return false;
  // This goes before any reason the caller has given.
  if (alreadyCollected) otherwise = localized("You have already collected this.");
  if (otherwise.empty()) otherwise = localized("There was an error please try again");
  showOutcome(*reply, [otherwise] { ModalMessage::Sorry(otherwise); });
  return true;
}

bool toldOfRefusal(const Held<ServerRequest>& reply, const std::map<int, std::string>& reasons) {
  const auto reason = reasons.find(reply->code());
  // A code without a sentence passes "", which becomes the general one.
  return toldOfRefusal(reply, false, reason == reasons.end() ? "" : reason->second);
}

std::function<void(const Held<ServerRequest>&)> afterLetter(const std::string& to,
                                                            const std::string& outcome) {
  return [to, outcome](const Held<ServerRequest>& reply) {
    if (toldOfRefusal(reply)) return;
    SocketManager::P2PSendMessage(to, "MSG");
    showOutcome(*reply, [outcome] { ModalMessage::Make(outcome); });
  };
}

std::map<int, std::string> whyGiftsStay() {
  constexpr int enoughForToday = -2;
  return {{enoughForToday, localized("You have given away enough of these for today.")}};
}
