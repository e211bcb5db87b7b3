/*
 * Declares the panel that accompanies the dice. It reports one thing, the wish to turn the board;
 * all else comes in through its methods.
 */
#pragma once
#include <string>

#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class Button;
class Group;
class Image;
class MinigameRewardManager;
class PolishingTextTween;
class Text;

// All around the dice: the word so far, the time, the score and the button that turns the board.
class SharedMinigameSelection : public Component {
  DESCRIBED(SharedMinigameSelection, Component)
 public:
  // Raised by tapRotate() with the button already locked. The panel does not unlock it by itself:
  // enableRotation() has to be called when the turn is over.
  Event<> onRotateBoard;

  static Ref<SharedMinigameSelection> Make();
  void make();
  void populateRewards(MinigameRewardManager& scoreManager);
  void animateOut(Action callback = {});
  void dispose() { destroy(node()); }

  void setTimerProgress(float timerFill, Action callback);
  void startTimer(float time, Action callback);

  void updateDisplay(const std::string& text);
  void clearDisplayFailed();
  void clearDisplaySuccess();
  // Stops a running shake too, since updateDisplay() does.
  void clearDisplayText() { updateDisplay(""); }

  Ref<Node> scoreReceiver() const { return _scoreReceiver; }
  void updateScore(int scoreId);
  void updateProgress(int scoreId);

  void tapRotate();
  void enableRotation();

 private:
  void shake(Tween (*move)(Ref<Node>, float to, float seconds));

  Ref<Node> _display, _scoreReceiver, _emitters;
  Ref<Text> _displayText;
  Ref<Image> _timer, _progress;
  Ref<PolishingTextTween> _score;
  Ref<Button> _rotationButton;
  Ref<Group> _group;
  // Empty until populateRewards(); the score and the progress are read from it.
  Ref<MinigameRewardManager> _scoreManager;
  // Kept so that a new word can stop the shake of the last one.
  Tween _shaking;
};
