#pragma once
#include <set>
#include <vector>

#include "social/chat/SharedChatClient.h"

class ChickletChatClientRoom;

// The chat while there is a connection: its rooms, the lines of the one shown, and what is unread.
class SharedChatClient::StateConnected : public MonoState {
 public:
  void enter(const Map& parameters) override;
  void exit() override;

  void toChatRoom(const Room& room);
  void toRoomOfType(int roomTypeId);
  void panelOpened();
  void send();

 private:
  using Quote = SocketManager::Quote;
  struct Tab {
    Room room;
    Ref<ChickletChatClientRoom> view;
    Subscription quotes;
  };

  SharedChatClient& chat() const { return *machine<SharedChatClient>(); }
  void addRoom(const Room& room);
  void awaitRoomBefore();
  void removeRoom(const Room& room);
  void toFirstRoom();
  void onQuote(const Quote& quote, ChickletChatClientRoom& tab);
  void addQuote(const Quote& quote);
  void keepLines(size_t most);
  void heard(const Quote& quote);
  void refused(const std::string& room, const std::string& text);
  void giveBackUnheard();
  void redraw();
  void markSeen();

  std::vector<Tab> _tabs;  // in order of arrival
  Room _currentRoom;
  double _since = 0;  // when this connection began, by the server's clock
  size_t _chatMax = 1;
  std::set<int> _pieces;  // of the running puzzle, those that the player has twice
};
