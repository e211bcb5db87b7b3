#pragma once
#include "core/machines/MonoStateMachine.h"

class Button;
class Graphic;
class Group;
class MonoTray;
class SharedEmote;

// The sheet from which the player picks an emote, or goes to the chat.
class SharedEmotes : public MonoStateMachine {
  DESCRIBED(SharedEmotes, MonoStateMachine)
 public:
  class StateClosed;
  class StateOpen;

  static Ref<SharedEmotes> Make(Vector position, Button& emotesButton, SharedEmote& emote);

  void open();  // or closes it, when it is open
  void closeEmotes();
  void sentEmote(int id);
  void tapOpenChat();

 private:
  void make(Vector position, Button& emotesButton, SharedEmote& emote);
  void showPopup(bool open);

  Ref<Node> _popup, _tail, _chatButton;  // the tail points to the button
  Ref<Group> _group;
  Ref<Graphic> _closeButton;  // takes the taps beside the sheet
  Ref<MonoTray> _grid;
  Ref<Button> _emotesButton;
  Ref<SharedEmote> _emote;  // the player's own bubble
};
