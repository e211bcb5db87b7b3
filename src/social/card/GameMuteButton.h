#pragma once

#include "core/machines/MonoStateMachine.h"

class Player;
class Text;

// Hides the chat and the emotes of the opponent, or shows them again.
class GameMuteButton : public MonoStateMachine {
  DESCRIBED(GameMuteButton, MonoStateMachine)
 public:
  void init(Player& player);
  void tapMute();
  bool muted() const { return state<StateMuted>(); }

 private:
  struct StateMute : MonoState {};
  struct StateMuted : MonoState {};

  Ref<Text> _muteText;
  Ref<Player> _player;
};
