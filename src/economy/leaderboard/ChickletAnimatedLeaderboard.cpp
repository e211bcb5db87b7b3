/*
 * Passes the climb animation's requests to the parts of one row: score and rank go to their text
 * tweens, and the icon gets a jolt. All three references must be set beforehand.
 */
#include "economy/leaderboard/ChickletAnimatedLeaderboard.h"

#include "engine/names/Class.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/motion/Jolt.h"

void ChickletAnimatedLeaderboard::describe(Class<ChickletAnimatedLeaderboard>& c) {
  using T = ChickletAnimatedLeaderboard;
  c.field("rank", &T::_rank).field("score", &T::_score).field("pointsIcon", &T::_pointsIcon);
}

void ChickletAnimatedLeaderboard::animateScore(double value) { _score->setValue(value); }
void ChickletAnimatedLeaderboard::animateRank(int value) { _rank->setValue(value); }
void ChickletAnimatedLeaderboard::shakeIcon() { Jolt::Give(*_pointsIcon, 1); }
