#pragma once
#include <functional>
#include <string>
#include <vector>

#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"
#include "match_screen/challenges/PrivateRoom.h"
#include "server/socket/SocketManager.h"

class ModalMessage;
class SharedItemSwapper;
class Text;

// One player challenges another: the dialog of both. When the other accepts, both enter the same
// private room.
class ModalP2PChallenge : public MonoModal {
  DESCRIBED(ModalP2PChallenge, MonoModal)
 public:
  static constexpr const char* Version = "1.1.3";  // of the exchange; both sides must have the same
  // By the server, in the challenger's name: the player has answered on another device.
  static constexpr const char* Answered = "P2PAnswered";

  static Ref<ModalP2PChallenge> Make(Held<User> who);
  // None when the message is malformed.
  static Ref<ModalP2PChallenge> MakeIncoming(const SocketManager::P2PMessage& message);
  void tapAccept();
  void tapReject();
  void close() override;  // declines or withdraws what is still open
  void destroyed() override;

 private:
  struct StateSending : MonoState {};
  struct StateWaiting : MonoState {};
  struct StateIncomingLoading : MonoState {};  // until it is known who that is
  struct StateIncoming : MonoState {};

  static Ref<ModalP2PChallenge> Open(Held<User> who);            // and listens to him
  static std::vector<ModalP2PChallenge*> With(const User& who);  // those that are open
  bool isMine() const { return state<StateSending>() || state<StateWaiting>(); }
  void deliver(const std::string& command, Map fields, std::function<void(bool)> delivered);
  void challenge();
  void shareRoom();  // with an open dialog of the other direction
  void ask();
  void accept();
  void heard(const SocketManager::P2PMessage& message);
  void openRoom();
  void sayGoodbye(bool byHand = false);
  void withdrawn();
  Ref<ModalMessage> refusedWith(std::string_view message);  // {0} is the other player's name
  Ref<ModalMessage> endWith(const std::string& message);

  Ref<Text> _incomingText;
  Ref<SharedItemSwapper> _avatar;
  Held<User> _who;
  PrivateRoom _room;
  std::string _goodbye;  // what the other player is told when the dialog goes now
  bool _accepted = false;
};
