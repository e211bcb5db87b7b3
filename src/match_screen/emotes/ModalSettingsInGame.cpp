/*
 * Runs the settings dialog of a match. Make opens it and sets both toggles from the current mute
 * settings, and later changes go straight back to the players of sound and music. Surrender takes
 * a longer way: a question first, then confirmSurrender, which either leaves the room or waits for
 * a turn in which the match can be given up.
 */
#include "match_screen/emotes/ModalSettingsInGame.h"

#include <algorithm>

#include "core/dialogs/OpenDialog.h"
#include "core/root/Context.h"
#include "core/widgets/ToggleStateButton.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "match/events/SocketQueue.h"
#include "match/flow/MatchState.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/rooms/RoomMatchMaker.h"
#include "presentation/sound/MusicPlayer.h"
#include "presentation/sound/SoundPlayer.h"

void ModalSettingsInGame::describe(Class<ModalSettingsInGame>& c) {
  c.field("_buttonMusic", &ModalSettingsInGame::_buttonMusic)
      .field("_buttonSound", &ModalSettingsInGame::_buttonSound);
  c.operation("tapSurrender", &ModalSettingsInGame::tapSurrender);
}

Ref<ModalSettingsInGame> ModalSettingsInGame::Make() {
  auto dialog = openDialog<ModalSettingsInGame>("modal/modalSettingsInGame");
  dialog->make();
  return dialog;
}

void ModalSettingsInGame::make() {
  // The toggles say "on" where the players say "mute", hence the negation here and in the two
  // handlers.
  _buttonSound->setToggleState(!SoundPlayer::Mute());
  _buttonMusic->setToggleState(!MusicPlayer::Mute());
  _buttonSound->onToggleStateChanged.listen(this, [this](bool on, auto*) { toggleSound(on); });
  _buttonMusic->onToggleStateChanged.listen(this, [this](bool on, auto*) { toggleMusic(on); });
}

void ModalSettingsInGame::toggleSound(bool on) { SoundPlayer::SetMute(!on); }
void ModalSettingsInGame::toggleMusic(bool on) { MusicPlayer::SetMute(!on); }

void ModalSettingsInGame::tapSurrender() {
  PlayState::AskToGiveUp(later(this, [this] { confirmSurrender(); }), localized("Play on"));
}

// A match can only be left during a turn. The wish outlives the dialog.
static void surrenderInATurn() {
  auto match = Context::Get<MatchState>();
  const auto& players = Context::Get<LocalPlayerManager>()->players();
  const bool isPlayedOut = std::ranges::all_of(players, &Player::hasPlayedLastTurn);
  if (match->over() || isPlayedOut) return;  // the points decide now
  // Tries again each frame until there is a turn. The checks above run anew each time, so a match
  // that ends meanwhile is not surrendered. The wait is tied to the match, since the dialog is
  // closed by then.
  if (!match->currentTurn()) return nextFrame(later(match.get(), surrenderInATurn));
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::Surrender, {}, false);
  match->skipToPostGame(MatchState::PostGameReason::ISurrendered);
}

void ModalSettingsInGame::confirmSurrender() {
  close();
  const auto match = Context::Get<MatchState>();
  if (match->over()) return;
  // Without a line the opening may never come to a turn.
  const bool isOpening = !match->preGameDone();
  // With no actors in the room during the opening, waiting for a turn could last forever, so the
  // room is left instead.
  if (isOpening && !Context::Get<RoomConnectionManager>()->actors())
    Context::Get<RoomMatchMaker>()->leave();
  else
    surrenderInATurn();
}
