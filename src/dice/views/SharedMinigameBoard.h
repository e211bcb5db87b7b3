/*
 * Declares the board's view, which is to be had from Make(), as make() is private. The movements
 * that take a callback return at once and call it when they are over.
 */
#pragma once
#include <functional>
#include <vector>

#include "data/Forward.h"
#include "engine/scene/Node.h"

class ChickletMinigamePrize;
class Graphic;
class MonoTray;
class SharedMinigameSelection;

// The whole screen of the dice game: the tray, the prizes and the result.
class SharedMinigameBoard : public Component {
  DESCRIBED(SharedMinigameBoard, Component)
 public:
  // In seconds. The dice and the panel around them use it too, so that they fade and shrink in
  // step with the board.
  static constexpr float AnimateOutDuration = 1;

  static Ref<SharedMinigameBoard> Make();

  void populateRewards(const std::vector<Held<TypeRow>>& rewards);
  void unlockReward(size_t index);
  void rotateBoard(std::function<void()> callback);
  void animateRewardText(std::function<void()> callback, bool win);
  void animateOut(std::function<void()> callback);
  void dispose() { destroy(node()); }

  Node& canvas() const { return *_canvas; }
  Node& dieHolder() const { return *_dieHolder; }
  Ref<SharedMinigameSelection> boardUI() const { return _boardUI; }

 private:
  void make();

  Ref<Node> _canvas, _dieHolder, _emitters, _resultText;
  std::vector<Ref<Graphic>> _boardImages;
  Ref<MonoTray> _rewardsTray;
  Ref<SharedMinigameSelection> _boardUI;
  // Degrees that each rotateBoard() adds; the described field can set another value.
  float _nextRotation = 90;
  // In the order of the rewards, so that unlockReward() can take a plain index.
  std::vector<Ref<ChickletMinigamePrize>> _minigamePrizes;
};
