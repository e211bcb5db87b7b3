/*
 * Runs the panel around the dice: the word, the time, the score with its progress, and the button
 * that turns the board. It keeps no score itself but asks the reward manager, so populateRewards()
 * must come before updateScore() and updateProgress(). The button is locked by each tap and waits
 * for enableRotation(), while everything else is driven by direct calls.
 */
#include "dice/views/SharedMinigameSelection.h"

#include "core/assets/FactoryHelpers.h"
#include "dice/rules/MinigameRewardManager.h"
#include "dice/views/SharedMinigameBoard.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/sound/SoundPlayer.h"

using DicePanel = SharedMinigameSelection;

void DicePanel::describe(Class<DicePanel>& c) {
  c.field("_displayText", &DicePanel::_displayText).field("_timer", &DicePanel::_timer);
  c.field("_score", &DicePanel::_score).field("_scoreReceiver", &DicePanel::_scoreReceiver);
  c.field("_progress", &DicePanel::_progress).field("_emitters", &DicePanel::_emitters);
  c.field("_rotationButton", &DicePanel::_rotationButton)
      .operation("tapRotate", &DicePanel::tapRotate);
}

Ref<DicePanel> DicePanel::Make() {
  auto panel = FactoryHelpers::create<DicePanel>("shared/sharedMinigameSelection");
  panel->make();
  return panel;
}

void DicePanel::make() {
  _group = node().need<Group>();
  Tween::Fade(_group, 0, SharedMinigameBoard::AnimateOutDuration).from();
  // Has to be set before clearDisplayText(), which moves this node back to its place.
  _display = _displayText->node();
  clearDisplayText();
  _timer->setFill(0);
  _progress->setFill(0);
  _score->setValue(0);
  _rotationButton->setInteractable(false);  // until there are dice to turn
}

void DicePanel::populateRewards(MinigameRewardManager& scoreManager) {
  _scoreManager = scoreManager;
}

void DicePanel::animateOut(Action callback) {
  // The panel removes itself once it has faded, after the caller's callback has had its turn.
  Tween::Fade(_group, 0, SharedMinigameBoard::AnimateOutDuration)
      .then(std::move(callback))
      .then(later(this, [this] { dispose(); }));
}

// --- The time ---

void DicePanel::setTimerProgress(float timerFill, Action callback) {
  Tween::Fill(_timer, timerFill, 0.5f).then(std::move(callback));
}

void DicePanel::startTimer(float time, Action callback) {
  // The tween is the clock itself: the callback comes when the bar is empty. It runs evenly, so a
  // full bar with 60 seconds is half empty after 30.
  Tween::Fill(_timer, 0, time).ease(Ease::Linear).then(std::move(callback));
}

// --- The word ---

void DicePanel::updateDisplay(const std::string& text) {
  _shaking.stop();  // or its end would wipe a word that has begun meanwhile
  // A shake that is cut short may leave the word up to 32 off its place.
  _display->setAnchored({});
  _displayText->setText(text);
}

// The caller chooses the axis: a failed word shakes sideways, a good one up and down. The three
// moves take 0.3 seconds, and the word stays readable until they end.
void DicePanel::shake(Tween (*move)(Ref<Node>, float to, float seconds)) {
  _shaking = Sequence()
                 .append(move(_display, -32, 0.075f))
                 .append(move(_display, 32, 0.15f))
                 .append(move(_display, 0, 0.075f).ease(Ease::OutBack))
                 .then(later(this, [this] { clearDisplayText(); }));
}

void DicePanel::clearDisplayFailed() {
  SoundPlayer::PlaySound("sfxClubTileBuzzer");
  shake(Tween::LocalMoveX);
}

void DicePanel::clearDisplaySuccess() {
  SoundPlayer::PlaySound("sfxClubWordPlay");
  shake(Tween::LocalMoveY);
}

// --- The score ---

void DicePanel::updateScore(int scoreId) {
  _emitters->show();
  for (Particles* sparks : _emitters->allBelow<Particles>()) sparks->play();
  SoundPlayer::PlaySound("sfxPointsScored");
  // The value is looked up on landing under the id that came with the points, not carried along by
  // them.
  _score->setValue(_scoreManager->getScoreAtId(scoreId));
}

void DicePanel::updateProgress(int scoreId) {
  Tween::Fill(_progress, _scoreManager->getProgressAtId(scoreId), 0.5f);
}

// --- Turning the board ---

void DicePanel::tapRotate() {
  // Locked before the event goes out, so that a second tap cannot start another turn, and a
  // listener that enables the button at once is not overruled.
  _rotationButton->setInteractable(false);
  onRotateBoard();
}

void DicePanel::enableRotation() { _rotationButton->setInteractable(true); }
