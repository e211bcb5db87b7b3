#pragma once
#include "core/dialogs/ModalMessage.h"
#include "server/transport/ServerRequest.h"

// For commands of whose refusal there is no more to say: true, and the player has been told, unless it succeeded. The
// rows that come with a refusal tell of a gift that he has collected on another device.
inline bool toldOfRefusal(const Held<ServerRequest>& reply, bool alreadyCollected = false,
                          const char* otherwise = "There was an error please try again") {
  if (reply->code() == 1) return false;
  ModalMessage::Sorry(alreadyCollected ? "You have already collected this." : otherwise);
  return true;
}
