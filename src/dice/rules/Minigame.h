/*
 * Ties the parts of one dice game together: the game holds the views, the dice, and the helpers
 * for selection, words and rewards. The helpers keep a reference back to it and reach one another
 * through its accessors: a finished selection goes to the word manager, and a good word on to the
 * reward manager, which scores it.
 */
#pragma once
#include <deque>
#include <functional>

#include "base/Event.h"
#include "base/Vector.h"
#include "dice/rules/MinigameDie.h"
#include "dice/rules/MinigameRewardManager.h"
#include "dice/rules/MinigameSelection.h"
#include "dice/rules/MinigameWordManager.h"

class MinigameManager;
class SharedMinigameBoard;
class SharedMinigameLine;
class SharedMinigameSelection;

// One word search against the clock on 4 x 4 dice,
// from the screen before it to the claim of its prizes.
class Minigame : public Object {
 public:
  Minigame(MinigameManager& manager, std::function<void()> callback);

  bool game() const { return _game; }  // the clock runs
  const std::deque<MinigameDie>& dice() const { return _dice; }
  Ref<SharedMinigameBoard> board() const { return _sharedBoard; }
  Ref<SharedMinigameSelection> sharedSelection() const { return _sharedSelection; }
  Ref<SharedMinigameLine> line() const { return _line; }
  MinigameSelection& selection() { return _selection; }
  MinigameWordManager& wordManager() { return _wordManager; }
  MinigameRewardManager& rewardManager() { return _rewardManager; }

  // All take points of the world.
  Vector toCanvas(Vector position) const;
  void addLinePoint(Vector position);
  void setLine(Vector position);
  void clearLine();

 private:
  void startGame();
  void createObjects();
  void populateCells();
  void rotate();
  void afterRotateBoard();
  void setDiceAutoRotate(bool upright);
  void afterGame();
  void animateOut();
  void done();
  void leave();

  Ref<MinigameManager> _manager;
  // Emptied by leave() when it runs.
  std::function<void()> _callback;
  Ref<SharedMinigameBoard> _sharedBoard;
  Ref<SharedMinigameSelection> _sharedSelection;
  Ref<SharedMinigameLine> _line;
  // The selection holds plain pointers to these dice; a deque does not move its elements when one
  // is appended.
  std::deque<MinigameDie> _dice;  // row by row
  MinigameSelection _selection{*this};
  MinigameWordManager _wordManager{*this};
  // Its constructor calls board(), so _sharedBoard must be declared, and thus set, before it.
  MinigameRewardManager _rewardManager{*this};
  Subscription _rotateTapped;
  float _minigameTime = 0;
  bool _game = false;
};
