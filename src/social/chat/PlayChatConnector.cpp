/*
 * Joins the chat room of the match and shuts the chat panel when it would be in the way. Joining
 * needs both the room's name and a connection, which may come in either order, so join() is tried
 * at both events and does nothing until it has the two. A connection that comes back joins again
 * by the same path.
 */
#include "social/chat/PlayChatConnector.h"

#include "engine/names/Class.h"
#include "match/flow/MatchState.h"
#include "match/flow/PlayState.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/turns/LocalTurnManager.h"
#include "server/socket/SocketManager.h"
#include "social/chat/SharedChatClient.h"

void PlayChatConnector::describe(Class<PlayChatConnector>&) {}

// On a phone it covers the clock and all that is to be seen.
static void closeChat() {
  const auto chat = SharedChatClient::Singleton();
  if (chat && chat->visible()) chat->tapTab();
}

void PlayChatConnector::start() {
  node().need<LocalTurnManager>().onPreTurn.listen(this, closeChat);
  auto& match = node().need<MatchState>();
  // wasOver lives on inside the listener, so only the first change to a finished match closes the
  // chat, and later ones leave a reopened panel alone.
  match.onStateChanged.listen(this, [&match, wasOver = false](auto*, auto*) mutable {
    if (match.over() && !std::exchange(wasOver, true)) closeChat();
  });
  SocketManager::OnConnectionStateChanged->listen(this, [this](auto) { join(); });
  node().need<PlayState>().onRoomJoined.listen(this, [this](bool success) {
    if (!success) return;
    _chatRoomName = node().need<RoomConnectionManager>().roomName();
    join();
  });
}

void PlayChatConnector::join() const {
  if (!_chatRoomName.empty() &&
      SocketManager::ConnectionState() == SocketManager::ConnectionStateType::Connected)
    SocketManager::ChatRoomJoin(SharedChatClient::MatchRoom, _chatRoomName);
}

void PlayChatConnector::destroyed() {
  SocketManager::ChatRoomDepart(SharedChatClient::MatchRoom, _chatRoomName);
}
