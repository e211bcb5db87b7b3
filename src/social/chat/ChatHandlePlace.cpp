/*
 * In each frame, offers the chat this node's height if the node is on the screen and nothing
 * covers it.
 */
#include "social/chat/ChatHandlePlace.h"

#include "engine/names/Class.h"
#include "engine/system/Screen.h"
#include "engine/ui/Interface.h"
#include "social/chat/SharedChatClient.h"

void ChatHandlePlace::describe(Class<ChatHandlePlace>&) {}

void ChatHandlePlace::frame() {
  auto chat = SharedChatClient::Singleton();
  const Vector at = node().toScreen();
  if (!chat || !Rect{0, 0, Screen::Width, Screen::Height}.contains(at)) return;
  std::vector<Node*> under = Interface::Under(at);
  // The chat's own nodes don't count as a cover, or a handle placed here would hide its own place.
  std::erase_if(under, [&](const Node* touched) { return touched->below(chat->node()); });
  if (!under.empty() && under.front() == &node()) chat->offerHandleAt(at.y);
}
