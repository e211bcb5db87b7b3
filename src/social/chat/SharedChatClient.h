#pragma once
#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"
#include "server/socket/SocketManager.h"

class Button;
class InputField;
class MonoTray;

// The chat: a panel over every screen, with one tab for each room that the socket has joined. There
// is one for the whole run. Without it the static operations do nothing but post.
class SharedChatClient : public MonoStateMachine {
  DESCRIBED(SharedChatClient, MonoStateMachine)
 public:
  using MessageType = SocketManager::MessageType;
  using Room = Held<SocketManager::ChatRoom>;
  enum RoomType { GlobalRoom = 1, ClubRoom = 2, MatchRoom = 3 };  // rows of "chat_rooms"

  static Ref<SharedChatClient> Make();
  static Ref<SharedChatClient> Singleton() { return _Singleton; }
  static void InjectMessage(MessageType messageType, int roomTypeId, const std::string& body,
                            bool openToTab);
  static void OpenToTab(int roomTypeId);
  static void HideSingleton();  // neither seen nor touched
  static void ShowSingleton();

  bool visible() const;  // the panel is in, or on its way
  void tapTab();
  void tapSend();
  void toChatRoom(const Room& room);
  void offerHandleAt(float screenY);  // for one frame; see ChatHandlePlace

  void frame() override;
  void resized() override;

 private:
  class StateNotConnected : public MonoState {};
  class StateConnecting : public MonoState {};
  class StateConnected;
  class StateHidden;
  class StateVisible;
  struct Line {
    std::string player, room, text;
    double time;  // the server's, when it was sent; 0 once it has refused it
  };

  void make();
  void follow(SocketManager::ConnectionStateType connection);
  void openToTab(int roomTypeId);
  void toggle();  // shows or hides the panel
  void slide(bool in);
  Node& indicator(int roomTypeId) const;
  void hideIndicators();

  static inline Global<Ref<SharedChatClient>> _Singleton;

  Ref<Node> _container, _panel;  // what slides, and all of that but the handle
  Ref<MonoStateMachine> _buttonTab;
  Ref<InputField> _textInput;
  Ref<Button> _buttonSend;
  Ref<MonoTray> _body, _channels;
  Ref<Node> _globalIndicator, _allianceIndicator, _gameIndicator;
  bool _handleOffered = false;
  std::string _roomBefore;     // shown when the connection broke, and not yet back
  std::vector<Line> _unheard;  // own ones that the server has not given back yet
};
