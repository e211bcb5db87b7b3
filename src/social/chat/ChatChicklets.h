#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"
#include "server/socket/SocketManager.h"

// The tab of a chat room. Its data is the room's row of "chat_rooms", with the room itself as
// "chat_room".
class ChickletChatClientRoom : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletChatClientRoom, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  Held<SocketManager::ChatRoom> chatRoom() const;
  const Held<TypeRow>& chatTypeRow() const { return _chatTypeRow; }

  void setActive(bool active);
  void turnOnAlert();  // unless it is the active one
  void tapActive() { tapInactive(); }
  void tapInactive();

 private:
  class StateActive : public MonoState {};
  class StateInactive : public MonoState {};

  Held<TypeRow> _chatTypeRow;
  Ref<Node> _counterArea, _counterDefault, _counterAlliance, _counterGame;
};

// One line of the chat, which shows "message". It comes from the pool and goes back there.
class ChickletChatMessage : public MonoChicklet {
  DESCRIBED(ChickletChatMessage, MonoChicklet)
 public:
  void setMessage(Held<TieInDataSource> source);
};
