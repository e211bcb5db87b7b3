#pragma once
#include "core/machines/MonoStateMachine.h"

class PolishingTextTween;

// The strip with the club's rank and score and the tiles on its board. While it is in, only its
// handle shows.
class ClubSlidingPanel : public MonoStateMachine {
  DESCRIBED(ClubSlidingPanel, MonoStateMachine)
 public:
  class StateIn;
  class StateOut;

  // -1 leaves a number as it is. It calls back once the tiles are counted, never while paused.
  void updateDisplay(int score, int tileCount, Action callback = {});
  void updateDisplayAndSlide(int score, int tileCount, Action callback = {});  // comes out for it
  void updateClubRank(int rank);                                               // also while paused
  void setPause(bool paused);

  void slideIn();
  void slideOut();
  void tapSlider();

  const Ref<Node>& pointsIcon() const { return _pointsIcon; }
  void shakeIcon();  // points have landed on it

  void start() override;

 private:
  void keep(int score, int tileCount);
  void update(Action callback);

  Ref<Node> _icon, _pointsIcon;
  Ref<PolishingTextTween> _clubRank, _clubScore, _tilesCount;
  bool _paused = false;
  int _score = 0, _tileCount = 0;
  float _origin = 0;
};
