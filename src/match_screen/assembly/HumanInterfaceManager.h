#pragma once
#include <vector>

#include "engine/scene/Component.h"

class SharedBackground;
class SharedGameBoard;
class SharedOpponentArea;
class SharedPlayerArea;
class SharedPlayerUI;
class SharedPointsEarnedAlert;
class SharedScoreboard;
class SharedTurnEnding;

// Builds and owns the views of a match, hands on the taps of its controls, and shuffles or recalls
// a rack.
class HumanInterfaceManager : public Component {
  DESCRIBED(HumanInterfaceManager, Component)
 public:
  Event<> onTapEndTurn, onTapInsire, onVisualsCreated;

  void createEverything();  // once, when both players are known; shows the match as it stands
  // None before that.
  SharedBackground* background() const { return _background.get(); }
  SharedScoreboard* scoreboard() const { return _scoreboard.get(); }
  SharedGameBoard* board() const { return _board.get(); }
  SharedPlayerUI* playerUI() const { return _playerUI.get(); }
  SharedPointsEarnedAlert* pointsEarnedAlert() const { return _pointsEanredAlert.get(); }

  void tapInspire() { onTapInsire(); }
  void tapEndTurn() { onTapEndTurn(); }
  void tapShuffle();  // recalls while own tiles lie on the board
  // A player's id, then for each slot a tile's id or -1. What names anything but tiles in that
  // player's hand is ignored.
  void applyShuffle(const std::vector<int>& moveData);
  void disallowShuffle() { ++_disallowShuffle; }
  void allowShuffle() { --_disallowShuffle; }  // once for each of those

  void setTimeLeftPercent(float share);

  void destroyed() override;

 private:
  bool shuffleRefused() const;

  Ref<SharedBackground> _background;
  Ref<SharedScoreboard> _scoreboard;
  Ref<SharedGameBoard> _board;
  Ref<SharedPlayerArea> _playerArea;
  Ref<SharedOpponentArea> _themArea;
  Ref<SharedTurnEnding> _turnEnding;
  Ref<SharedPlayerUI> _playerUI;
  Ref<SharedPointsEarnedAlert> _pointsEanredAlert;
  int _disallowShuffle = 0;
};
