#pragma once
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class PolishingTextTween;
class Turn;

// Pops up with the points of each turn, the grander the more they are.
class SharedPointsEarnedAlert : public Component {
  DESCRIBED(SharedPointsEarnedAlert, Component)
 public:
  static Ref<SharedPointsEarnedAlert> Make();
  void start() override;

 private:
  void playersReady();
  void pointsEarned(const Turn& turn);

  Ref<Node> _style1, _style2, _style3, _container;
  Ref<PolishingTextTween> _points1, _points2, _points3;
  Tween _popUp;
};
