#include "match_screen/challenges/ModalP2PChallenge.h"

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"

void ModalP2PChallenge::describe(Class<ModalP2PChallenge>& c) {
  using T = ModalP2PChallenge;
  c.field("_incomingText", &T::_incomingText).field("_avatar", &T::_avatar);
  c.operation("tapAccept", &T::tapAccept).operation("tapReject", &T::tapReject);
  c.states<StateSending, StateWaiting, StateIncomingLoading, StateIncoming>();
}

Ref<ModalP2PChallenge> ModalP2PChallenge::Open(Held<User> who) {
  auto dialog = openDialog<ModalP2PChallenge>("modal/modalP2PChallenge");
  dialog->_who = std::move(who);
  SocketManager::OnP2PMessage->listen(dialog.get(), [dialog](const SocketManager::P2PMessage& message) {
    if (message.fromId == dialog->_who->id() && !dialog->closing()) dialog->heard(message.cmd);
  });
  return dialog;
}

// --- The challenger ---

Ref<ModalP2PChallenge> ModalP2PChallenge::Make(Held<User> who) {
  auto dialog = Open(std::move(who));
  dialog->challenge();
  return dialog;
}

void ModalP2PChallenge::challenge() {
  constexpr float secondsToDeliver = 5;  // without a connection nothing is called back
  _avatar->run({_who->id()});
  _room = PrivateRoom::Make();
  _goodbye = "P2PCancel";
  MonoState* sending = toState<StateSending>().get();
  after(secondsToDeliver, later(sending, [this] { sent(false); }));
  SocketManager::P2PSendMessage(_who->id(), "P2P", {{"room", _room.name}, {"region", _room.region}, {"v", Version}},
                                true, later(sending, [this](const auto& reply) { sent(reply.sent() == 1); }));
}

void ModalP2PChallenge::sent(bool delivered) {
  if (closing()) return;
  if (delivered)
    toState<StateWaiting>();
  else
    endWith("Unable to challenge " + _who->name());
}

// --- The challenged ---

Ref<ModalP2PChallenge> ModalP2PChallenge::MakeIncoming(const SocketManager::P2PMessage& message) {
  auto room = PrivateRoom::Read(message.msg["room"], message.msg["region"]);
  if (!room) return nullptr;
  auto dialog = Open(message.from());
  dialog->_room = *room;
  dialog->toState<StateIncomingLoading>();
  ServerBase::GetPlayerCard(message.fromId, 0, later(dialog.get(), [dialog](const auto&) { dialog->ask(); }));
  return dialog;
}

void ModalP2PChallenge::ask() {
  if (closing()) return;
  _avatar->run({_who->id()});
  _goodbye = "P2PDecline";
  toState<StateIncoming>();
  _incomingText->setText(_who->name() + " has challenged you to a game.");
}

void ModalP2PChallenge::tapAccept() {
  if (!state<StateIncoming>() || closing()) return;
  SocketManager::P2PSendMessage(_who->id(), "P2PAccept");
  openRoom();
}

void ModalP2PChallenge::tapReject() {
  if (state<StateIncoming>()) close();
}

// --- Both ---

void ModalP2PChallenge::heard(const std::string& command) {
  if (state<StateSending>() || state<StateWaiting>()) {
    if (command == "P2PAccept") openRoom();
    if (command == "P2PDecline") endWith(_who->name() + " has declined your challenge.");
    if (command == "P2PVDecline") endWith("Cannot Challenge.\n" + _who->name() + " is on a different version.");
  } else if (command == "P2PCancel") {
    state<StateIncoming>() ? endWith(_who->name() + " cancelled the challenge.") : close();
  }
}

void ModalP2PChallenge::openRoom() {
  _goodbye.clear();
  close();
  _room.enter();
}

void ModalP2PChallenge::endWith(const std::string& message) {
  _goodbye.clear();
  close();
  ModalMessage::Sorry(message);
}

void ModalP2PChallenge::sayGoodbye() {
  if (!_goodbye.empty()) SocketManager::P2PSendMessage(_who->id(), std::exchange(_goodbye, ""));
}

void ModalP2PChallenge::close() {
  sayGoodbye();
  MonoModal::close();
}

// It also goes with its scene, when the player starts another match.
void ModalP2PChallenge::destroyed() {
  sayGoodbye();
  MonoModal::destroyed();
}
