#include "match_screen/challenges/ModalP2PChallenge.h"

#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/texts/Localization.h"
#include "economy/rewards/ObserverPause.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Text.h"
#include "match/flow/PlayState.h"
#include "server/commands/ServerBase.h"
#include "social/people/Presence.h"
#include "social/people/Relation.h"

static Global<Ref<ModalMessage>> lastWithdrawn;  // by a stranger

void ModalP2PChallenge::describe(Class<ModalP2PChallenge>& c) {
  using T = ModalP2PChallenge;
  c.field("_incomingText", &T::_incomingText).field("_avatar", &T::_avatar);
  c.operation("tapAccept", &T::tapAccept).operation("tapReject", &T::tapReject);
  c.states<StateSending, StateWaiting, StateIncomingLoading, StateIncoming>();
}

Ref<ModalP2PChallenge> ModalP2PChallenge::Open(Held<User> who) {
  auto dialog = openDialog<ModalP2PChallenge>("modal/modalP2PChallenge");
  dialog->_who = std::move(who);
  SocketManager::OnP2PMessage->listen(
      dialog.get(), [dialog](const SocketManager::P2PMessage& message) {
        if (message.fromId == dialog->_who->id() && !dialog->closing()) dialog->heard(message);
      });
  return dialog;
}

std::vector<ModalP2PChallenge*> ModalP2PChallenge::With(const User& who) {
  std::vector<ModalP2PChallenge*> dialogs = Scene::All<ModalP2PChallenge>();
  std::erase_if(dialogs,
                [&](auto* dialog) { return dialog->closing() || dialog->_who->id() != who.id(); });
  return dialogs;
}

// Without a connection nothing is called back, so after some seconds it counts as lost. It may
// arrive all the same.
void ModalP2PChallenge::deliver(const std::string& command, Map fields,
                                std::function<void(bool)> delivered) {
  constexpr float secondsToDeliver = 5;
  auto once = [this, delivered, over = std::make_shared<bool>()](bool arrived) {
    if (!std::exchange(*over, true) && !closing()) delivered(arrived);
  };
  after(secondsToDeliver, [once] { once(false); });
  SocketManager::P2PSendMessage(_who->id(), command, std::move(fields), true,
                                later(this, [this, once](const auto& reply) {
                                  if (reply.sent() != 1) Presence::Missed(*_who);
                                  once(reply.sent() == 1);
                                }));
}

// --- The challenger ---

Ref<ModalP2PChallenge> ModalP2PChallenge::Make(Held<User> who) {
  auto dialog = Open(std::move(who));
  dialog->challenge();
  return dialog;
}

void ModalP2PChallenge::challenge() {
  _avatar->run({_who->id()});
  _room = PrivateRoom::Make();
  shareRoom();
  _goodbye = PrivateRoom::Farewell;
  toState<StateSending>();
  deliver("P2P", {{"room", _room.name}, {"region", _room.region}, {"v", Version}},
          [this](bool arrived) {
            if (arrived && state<StateSending>()) toState<StateWaiting>();
            if (!arrived) endWith(localized("Unable to challenge {0}", {_who->name()}));
          });
}

// --- The challenged ---

Ref<ModalP2PChallenge> ModalP2PChallenge::MakeIncoming(const SocketManager::P2PMessage& message) {
  auto room = PrivateRoom::Read(message.msg["room"], message.msg["region"]);
  if (!room) return nullptr;
  for (ModalP2PChallenge* former : With(*message.from())) {
    if (former->isMine()) continue;
    former->_goodbye.clear();  // he has made a new room since
    former->close();
  }
  auto dialog = Open(message.from());
  // Else what he has won would open over the question. Who leaves for the match sees it afterwards.
  dialog->onClose.listen(nullptr, [goOn = pauseObservers()] { nextFrame(goOn); });
  dialog->_room = *room;
  dialog->shareRoom();
  dialog->toState<StateIncomingLoading>();
  ServerBase::GetPlayerCard(message.fromId, 0,
                            later(dialog.get(), [dialog](const auto&) { dialog->ask(); }));
  return dialog;
}

// Two who challenge each other may both accept. Of their rooms both devices take the same.
void ModalP2PChallenge::shareRoom() {
  for (ModalP2PChallenge* mine : With(*_who)) {
    if (mine->_room.name < _room.name)
      _room = mine->_room;
    else
      mine->_room = _room;
  }
}

void ModalP2PChallenge::ask() {
  if (closing()) return;
  _avatar->run({_who->id()});
  _goodbye = "P2PDecline";
  toState<StateIncoming>();
  _incomingText->setText(localized("{0} has challenged you to a game.", {_who->name()}));
}

void ModalP2PChallenge::tapAccept() {
  if (!state<StateIncoming>() || closing()) return;
  // The other player may think better of it meanwhile.
  if (auto question = PlayState::AskBeforeAnother(later(this, [this] { accept(); })))
    onClose.listen(question.get(), [question] { question->close(); });
}

void ModalP2PChallenge::accept() {
  if (closing() || std::exchange(_accepted, true)) return;
  deliver("P2PAccept", {}, [this](bool arrived) {
    if (arrived)
      openRoom();
    else
      endWith(localized("Other player has left."));
  });
}

void ModalP2PChallenge::tapReject() {
  if (state<StateIncoming>()) close();
}

// --- Both ---

void ModalP2PChallenge::heard(const SocketManager::P2PMessage& message) {
  const std::string& command = message.cmd;
  if (isMine()) {
    if (command == "P2PAccept") return openRoom();
    // Otherwise he was spared the question: he plays, or is taught.
    if (command == "P2PDecline")
      refusedWith(message.msg["byHand"] == 1 ? "{0} has declined your challenge."
                                             : "{0} cannot play right now.");
    if (command == "P2PVDecline") refusedWith("Cannot Challenge.\n{0} is on a different version.");
  } else if (command == PrivateRoom::Farewell || command == Answered) {
    if (command != Answered && state<StateIncoming>()) return withdrawn();
    _goodbye.clear();
    close();
  }
}

// Whoever comes back to his device reads of each friend that he has given up, but of all others
// only of the last, or strangers could leave him any number of messages.
void ModalP2PChallenge::withdrawn() {
  const auto message = refusedWith("{0} cancelled the challenge.");
  if (Relation::With(_who->id()) == Relation::Friend) return;
  if (lastWithdrawn) lastWithdrawn->close();
  lastWithdrawn = message;
}

Ref<ModalMessage> ModalP2PChallenge::refusedWith(std::string_view message) {
  _goodbye.clear();  // he knows
  return endWith(localized(message, {_who->name()}));
}

void ModalP2PChallenge::openRoom() {
  for (ModalP2PChallenge* dialog : With(*_who)) dialog->_goodbye.clear();
  // All others hear at once that he plays.
  for (ModalP2PChallenge* dialog : Scene::All<ModalP2PChallenge>()) dialog->sayGoodbye();
  CloseModalsOfType<ModalP2PChallenge>();
  _room.enter(_who->id());
}

Ref<ModalMessage> ModalP2PChallenge::endWith(const std::string& message) {
  sayGoodbye();
  close();
  return ModalMessage::Sorry(message);
}

// The server spares the player for a while whom he has declined himself.
void ModalP2PChallenge::sayGoodbye(bool byHand) {
  if (!_goodbye.empty())
    SocketManager::P2PSendMessage(_who->id(), std::exchange(_goodbye, ""),
                                  {{"byHand", int(byHand)}});
}

void ModalP2PChallenge::close() {
  sayGoodbye(true);
  MonoModal::close();
}

// It also goes with its scene, when the player starts another match.
void ModalP2PChallenge::destroyed() {
  sayGoodbye();
  MonoModal::destroyed();
}
