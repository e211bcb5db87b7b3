#pragma once
#include "core/machines/MonoStateMachine.h"
#include "engine/tween/Tween.h"

class BoardStatsMachine;
class ClubBoardLoader;
class Group;
class Image;

// Celebrates a cleared board and names its best words. It moves on once that is over and the player
// has asked for the next board.
class SharedBoardClearedStats : public MonoStateMachine {
  DESCRIBED(SharedBoardClearedStats, MonoStateMachine)
 public:
  class StateLoading : public MonoState {};
  class StateStats : public MonoState {};

  Event<> onNextBoard;

  static Ref<SharedBoardClearedStats> Make(ClubBoardLoader& loader);

  void onBoardLoaded();  // shows the statistics of the board that the loader holds
  void animateIn();
  void nextBoardReady() { _nextBoardButton->show(); }
  void tapNextBoard();
  void animateOut();

 private:
  void fireworks();
  void doNext();

  Ref<BoardStatsMachine> _statsMachine;
  Ref<Node> _boardArea, _glory, _nextBoardButton, _emiters;
  Ref<Image> _boardLine, _statsLine;
  Ref<Group> _scenery, _hill, _sheet, _bestPlayArea, _longestWordArea, _mostPointsArea, _yourStats;
  std::vector<Ref<Node>> _fireworks;
  Ref<ClubBoardLoader> _loader;
  Tween _seq;
  int _treads = 2;
};
