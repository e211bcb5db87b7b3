/*
 * Drives the tabs of the chat rooms and passes data to the chat's lines. process ties a tab to its
 * room type, picks the counter and leaves the tab inactive; after that setActive and turnOnAlert
 * decide whether the counter area shows. A tap hands the tab's room to the SharedChatClient above
 * it.
 */
#include "social/chat/ChatChicklets.h"

#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "social/chat/SharedChatClient.h"

void ChickletChatClientRoom::describe(Class<ChickletChatClientRoom>& c) {
  using T = ChickletChatClientRoom;
  c.field("_counterArea", &T::_counterArea).field("_counterDefault", &T::_counterDefault);
  c.field("_counterAlliance", &T::_counterAlliance).field("_counterGame", &T::_counterGame);
  c.operation("tapActive", &T::tapActive).operation("tapInactive", &T::tapInactive);
  c.states<StateActive, StateInactive>();
}

Held<TieInDataSource> ChickletChatClientRoom::process(Held<TieInDataSource> source) {
  _chatTypeRow = source->type();
  source->set("display_name", _chatTypeRow->getString("name"));
  const int type = _chatTypeRow->id();
  _counterDefault->show(type == SharedChatClient::GlobalRoom);
  _counterAlliance->show(type == SharedChatClient::ClubRoom);
  // Any type that is neither the global room nor the club's gets the game counter, so exactly one
  // of the three shows.
  _counterGame->show(type != SharedChatClient::GlobalRoom && type != SharedChatClient::ClubRoom);
  setActive(false);
  return source;
}

Held<SocketManager::ChatRoom> ChickletChatClientRoom::chatRoom() const {
  // The result is null if "chat_room" holds an object of another class.
  return std::dynamic_pointer_cast<SocketManager::ChatRoom>(
      (*lastDataSource())["chat_room"].object());
}

void ChickletChatClientRoom::setActive(bool active) {
  if (active) {
    toState<StateActive>();
    _counterArea->hide();
  } else {
    // Leaving a room doesn't bring the counter back; it stays hidden until turnOnAlert.
    toState<StateInactive>();
  }
}

void ChickletChatClientRoom::turnOnAlert() {
  if (state<StateInactive>()) _counterArea->show();
}

void ChickletChatClientRoom::tapInactive() {
  node().above<SharedChatClient>()->toChatRoom(chatRoom());
}

void ChickletChatMessage::describe(Class<ChickletChatMessage>&) {}

void ChickletChatMessage::setMessage(Held<TieInDataSource> source) {
  node().need<TieInDispatcher>().dispatch(std::move(source));
}
