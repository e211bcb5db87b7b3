/*
 * Keeps one side of the scoreboard in step with its player. The constructor subscribes to the
 * player's events and catches up with what has already happened. From then on turnBegan and
 * onPostTurnBegan open and close a turn, and between them the placement events switch the line in
 * the middle, which both sides share. Earned points are only stored until animate shows them.
 */
#include "match_screen/controls/SideController.h"

#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/effects/Particles.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "match/players/Player.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/sound/SoundPlayer.h"

using SideController = SharedScoreboard::SideController;

static int currentRound() { return Context::Get<RoundManager>()->currentRound(); }

// In a rejoined match some rounds are over already, and a turn may be running.
SideController::SideController(SharedScoreboard& scoreBoard, Player& player, Parts parts)
    : _scoreBoard(scoreBoard), _player(player), _parts(std::move(parts)), _total(player.points()) {
  player.onTurnBegan.listen(this, [this] { turnBegan(); });
  player.onPostTurnBegan.listen(this, [this] { onPostTurnBegan(); });
  // Only noted here: the display keeps the old number until animate is called.
  player.onPointsEarned.listen(this, [this](Turn&, int total) { _total = total; });
  _parts.name->setText(player.who()->name());
  if (_parts.name->preferredSize().x > _parts.name->node().width()) makeRoomForName();
  _parts.points->setValue(_total, PolishingTextTween::AnimationMode::Never);
  // Player ids follow the order of turns. In round 3, over is 2. If turn 1 is running, player 0
  // gets three markers, all done, and player 1 gets three with two done. During turn 0, player 1
  // would still have two markers, both done.
  const auto rounds = Context::Get<RoundManager>();
  const int turn = rounds->currentTurn(), over = currentRound() - 1;
  const bool isDone = turn > player.playerId() ||
                      (turn == player.playerId() && rounds->postTurnEntered());  // it is being shown
  markRounds(over + (turn >= player.playerId()), over + isDone);
  // The event for a turn that is already running has passed, so its work is made up for here.
  if (player.isMyTurn() && !isDone) turnBegan();
}

// A long name has the whole width of the plate, and the rest stands below it.
void SideController::makeRoomForName() {
  Node& plate = *_parts.name->node().parent();
  // Each child of "forLongName" bears the name of a part of the plate and lends it its position
  // and size, so the names must match.
  for (const Node* place : plate.find("forLongName")->children()) {
    Node& part = *plate.find(place->name);
    part.setAnchored(place->anchored());
    part.setSizeDelta(place->sizeDelta());
  }
}

// With begun 3 and done 2, the first three markers are shown and the first two of them carry the
// "done" sign.
void SideController::markRounds(int begun, int done) {
  int round = 0;
  for (const Ref<Node>& marker : _parts.rounds) {
    marker->show(round < begun);
    marker->find("done")->show(round++ < done);
  }
}

void SideController::turnBegan() {
  markRounds(currentRound(), currentRound() - 1);
  tellWhoPlays();
  showLine(1, 0, 0, 0.01f);
  Tween::Fade(_parts.glowBox, 1, 0.25f);
  _parts.glow->play();
  if (!_player->isLocallyControlled()) {
    _scoreBoard.toState<StateUncontrolledTurn>();
    return;
  }
  auto turns = Context::Get<LocalTurnManager>();
  // Only a local player's tiles are previewed. Both subscriptions last until onPostTurnBegan, or
  // tiles moved in the opponent's turn would overwrite the line.
  _valid =
      turns->onValidTilePlacement.add(this, [this](const auto& words) { onValidPlacement(words); });
  _invalid = turns->onInvalidTilePlacement.add(this, [this] { onInvalidPlacement(); });
  _scoreBoard.toState<StateControlledTurn>();
}

void SideController::tellWhoPlays() {
  _scoreBoard._playerPlaying->setText(
      localized(_isAway ? "{0}\nis away" : "{0}\nPlaying", {_player->who()->name()}));
}

void SideController::showAway(bool away) {
  const Node& plate = *_parts.name->node().parent();
  plate.find("rounds")->show(!away);
  plate.find("away")->show(away);
  _isAway = away;
  // The line in the middle belongs to whoever has the turn, so the other side leaves it alone.
  if (_player->isMyTurn()) tellWhoPlays();
}

void SideController::onPostTurnBegan() {
  _scoreBoard.toState<StateNoOnesTurn>();
  markRounds(currentRound(), currentRound());
  showLine(0, 0, 0, 0.1f);
  Tween::Fade(_parts.glowBox, 0, 0.25f);
  _parts.glow->stop();
  _valid.end();
  _invalid.end();
}

void SideController::onValidPlacement(const TurnValidation::WordCollection& words) {
  // Words alone are not enough: if the move as a whole does not count, the line goes back to the
  // player's name.
  if (words.isValidMove())
    showLine(0, 1, words.points(), 0.1f);
  else
    onInvalidPlacement();
}

void SideController::onInvalidPlacement() { showLine(1, 0, 0, 0.1f); }

// The first two values are opacities of texts that share one place, so callers pass 1 for one of
// them at most.
void SideController::showLine(float playing, float pending, int points, float seconds) {
  Tween::Fade(_scoreBoard._playerPlaying, playing, seconds);
  Tween::Fade(_scoreBoard._pendingPoints->node().above<Group>(), pending, seconds);
  _scoreBoard._pendingPoints->setValue(points);
}

void SideController::animate() {
  _parts.points->setValue(_total);
  SoundPlayer::PlaySound("sfxPointsScored");
}
