/*
 * Runs one timed word game as a chain of callbacks. The screen before the game calls startGame,
 * then the timer bar is set and createObjects throws in the dice, turns on touch and starts the
 * clock. When time is up, afterGame claims the prizes, and the way leads over the reward text,
 * animateOut and done to leave, which hands control back to the caller. Each of these steps waits
 * for the callback of the one before, so a view that never calls back would halt the game there.
 * Without earned time startGame goes straight to leave.
 */
#include "dice/rules/Minigame.h"

#include "core/helpers/RandomHelpers.h"
#include "core/root/Context.h"
#include "dice/rules/MinigameManager.h"
#include "dice/views/MinigameTouchManager.h"
#include "dice/views/SharedMinigameBoard.h"
#include "dice/views/SharedMinigameDie.h"
#include "dice/views/SharedMinigameLine.h"
#include "dice/views/SharedMinigameSelection.h"
#include "dice/views/SharedPreMinigame.h"

// Each row is one die with six faces. Faces are strings since "QU" puts two letters on one of
// them. They point to literals, so the dice can keep views of them.
static constexpr std::array<MinigameDie::Sides, 16> allDice{{
    {"S", "R", "E", "L", "A", "C"},
    {"D", "P", "A", "C", "E", "M"},
    {"QU", "B", "A", "O", "J", "M"},
    {"D", "U", "T", "O", "K", "N"},
    {"O", "M", "H", "R", "S", "A"},
    {"E", "I", "F", "E", "H", "Y"},
    {"B", "R", "I", "F", "O", "X"},
    {"R", "L", "U", "W", "I", "G"},
    {"N", "S", "O", "W", "E", "D"},
    {"Y", "L", "I", "B", "A", "T"},
    {"T", "N", "I", "G", "E", "V"},
    {"T", "A", "C", "I", "T", "O"},
    {"P", "S", "U", "T", "E", "L"},
    {"E", "P", "I", "S", "H", "N"},
    {"Y", "K", "U", "L", "E", "G"},
    {"N", "Z", "E", "V", "A", "D"},
}};

Minigame::Minigame(MinigameManager& manager, std::function<void()> callback)
    : _manager(manager),
      _callback(std::move(callback)),
      _sharedBoard(SharedMinigameBoard::Make()),
      _sharedSelection(_sharedBoard->boardUI()) {
  _sharedSelection->make();
  _sharedSelection->populateRewards(_rewardManager);
  _line = SharedMinigameLine::Make(_sharedBoard->canvas());
  SharedPreMinigame::Make(later(this, [this] { startGame(); }), _sharedBoard->canvas());
}

// --- The beginning ---

void Minigame::startGame() {
  _minigameTime = _manager->minigameTime();
  if (_minigameTime <= 0) return leave();
  // With 20 of 60 seconds earned the bar is set to a third; the dice come once it has called back.
  _sharedSelection->setTimerProgress(_minigameTime / _manager->totalTime(),
                                     later(this, [this] { createObjects(); }));
}

void Minigame::createObjects() {
  _rotateTapped = _sharedSelection->onRotateBoard.add(this, [this] { rotate(); });
  _sharedSelection->enableRotation();
  populateCells();
  Context::Get<MinigameTouchManager>()->activate(*this);
  _sharedSelection->startTimer(_minigameTime, later(this, [this] { afterGame(); }));
  _game = true;
}

void Minigame::populateCells() {
  // A copy, as the constant table cannot be shuffled. Place 6 becomes row 1, column 2.
  auto cells = allDice;
  RandomHelpers::Shuffle(cells);
  for (int place = 0; place < 16; ++place)
    _dice.emplace_back(_sharedBoard->dieHolder(), place / 4, place % 4, cells[size_t(place)]);
}

// --- While the clock runs ---

void Minigame::rotate() {
  _sharedBoard->rotateBoard(later(this, [this] { afterRotateBoard(); }));
  setDiceAutoRotate(true);
}

void Minigame::afterRotateBoard() {
  _sharedSelection->enableRotation();
  setDiceAutoRotate(false);
}

void Minigame::setDiceAutoRotate(bool upright) {
  for (MinigameDie& die : _dice) die.sharedDie()->rotating(upright);
}

Vector Minigame::toCanvas(Vector position) const {
  Vector local = _sharedBoard->canvas().toLocal(position);
  return {local.x, local.y};
}

void Minigame::addLinePoint(Vector position) { _line->addPoint(toCanvas(position)); }
void Minigame::setLine(Vector position) { _line->updateLineEnd(toCanvas(position)); }
void Minigame::clearLine() { _line->clear(); }

// --- The end ---

void Minigame::afterGame() {
  // First, since the word under the finger still counts.
  Context::Get<MinigameTouchManager>()->deactivate();
  // From here on tryAddLetter takes no more dice.
  _game = false;
  _rotateTapped.end();
  rewardManager().claim();  // now, since the phone may end the app while the result is shown
  _sharedBoard->animateRewardText(later(this, [this] { animateOut(); }), rewardManager().winning());
}

void Minigame::animateOut() {
  _sharedSelection->animateOut();
  for (MinigameDie& die : _dice) die.sharedDie()->animateOut();
  _sharedBoard->animateOut(later(this, [this] { done(); }));
}

void Minigame::done() {
  rewardManager().doRewards(later(this, [this] { leave(); }));
}

void Minigame::leave() {
  // Kept in a local, since the callback may drop this game and no member is used after it. The
  // exchange lets the callback run once at most.
  const auto board = _sharedBoard;
  if (auto callback = std::exchange(_callback, {}))
    callback();  // the next screen fades in over the board
  if (board) board->dispose();
}
