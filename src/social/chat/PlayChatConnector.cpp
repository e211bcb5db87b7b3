#include "social/chat/PlayChatConnector.h"

#include "engine/names/Class.h"
#include "match/flow/PlayState.h"
#include "match/rooms/RoomConnectionManager.h"
#include "server/socket/SocketManager.h"
#include "social/chat/SharedChatClient.h"

void PlayChatConnector::describe(Class<PlayChatConnector>&) {}

void PlayChatConnector::start() {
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
