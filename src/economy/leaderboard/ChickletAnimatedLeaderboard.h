/*
 * Declares a leaderboard row whose score and rank can be animated separately, and whose icon is
 * available to callers for effects.
 */
#pragma once
#include "core/lists/MonoChicklet.h"

class PolishingTextTween;

// A row of the animated leaderboard.
class ChickletAnimatedLeaderboard : public MonoChicklet {
  DESCRIBED(ChickletAnimatedLeaderboard, MonoChicklet)
 public:
  void animateScore(double value);
  void animateRank(int value);
  void shakeIcon();
  Ref<Node> pointsIcon() const { return _pointsIcon; }

 private:
  Ref<PolishingTextTween> _rank, _score;
  Ref<Node> _pointsIcon;
};
