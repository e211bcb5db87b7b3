#pragma once
#include "core/dialogs/ModalMessage.h"
#include "server/transport/ServerRequest.h"

// For commands of whose refusal there is no more to say: true, and the player has been told, unless it succeeded.
inline bool toldOfRefusal(const Held<ServerRequest>& reply) {
  if (reply->code() == 1) return false;
  ModalMessage::Make("There was an error please try again");
  return true;
}
