#pragma once
#include "core/dialogs/ModalMessage.h"
#include "data/texts/Localization.h"
#include "server/transport/ServerRequest.h"

// For commands of whose refusal there is no more to say: true, and the player has been told, unless it succeeded. The
// rows that come with a refusal tell of a gift that he has collected on another device.
inline bool toldOfRefusal(const Held<ServerRequest>& reply, bool alreadyCollected = false,
                          const std::string& otherwise = "") {
  if (reply->code() == 1) return false;
  if (alreadyCollected)
    ModalMessage::Sorry(localized("You have already collected this."));
  else
    ModalMessage::Sorry(otherwise.empty() ? localized("There was an error please try again") : otherwise);
  return true;
}
