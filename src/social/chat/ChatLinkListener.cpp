/*
 * Turns a tap on a link in the text into a dialog: a piece link opens the gift dialog, any other
 * is taken as a user id.
 */
#include "social/chat/ChatLinkListener.h"

#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"
#include "social/card/ModalGiftQuickPick.h"
#include "social/card/ModalPlayerCard.h"
#include "social/chat/ChatMarkup.h"

void ChatLinkListener::describe(Class<ChatLinkListener>& c) {
  c.field("_chatText", &ChatLinkListener::_chatText);
}

bool ChatLinkListener::touch(const TouchEvent& event) {
  if (event.kind != TouchEvent::Down && event.kind != TouchEvent::Click) return false;
  const std::string link = _chatText->linkAt(event.at);
  // A press on a link is claimed but opens nothing yet; the click does that. Away from links both
  // are left to others.
  if (link.empty() || event.kind == TouchEvent::Down) return !link.empty();
  if (auto piece = ChatMarkup::PieceOf(link); !piece)
    ModalPlayerCard::Make(link, false);
  else if (!Scene::First<ModalGiftQuickPick>())
    ModalGiftQuickPick::Make(piece->userId, piece->index);
  return true;
}
