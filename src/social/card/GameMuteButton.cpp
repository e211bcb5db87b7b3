/*
 * Shows whether a player is muted, as a state and a label. A tap toggles the player and runs init
 * again; the label follows the state, so the state has to change first.
 */
#include "social/card/GameMuteButton.h"

#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "match/players/Player.h"

void GameMuteButton::describe(Class<GameMuteButton>& c) {
  c.field("_muteText", &GameMuteButton::_muteText).operation("tapMute", &GameMuteButton::tapMute);
  c.states<StateMute, StateMuted>();
}

void GameMuteButton::init(Player& player) {
  _player = player;
  if (player.muted())
    toState<StateMuted>();
  else
    toState<StateMute>();
  _muteText->setText(localized(muted() ? "Unmute" : "Mute"));
}

void GameMuteButton::tapMute() {
  if (!_player) return;
  _player->toggleMuted();
  init(*_player);
}
