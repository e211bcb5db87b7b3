/*
 * Animates one prize above the dice by scaling its first child, and shrinks the whole node at the
 * end.
 */
#include "dice/views/ChickletMinigamePrize.h"

#include "data/expressions/MLDisplay.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"

void ChickletMinigamePrize::describe(Class<ChickletMinigamePrize>& c) {
  c.field("_display", &ChickletMinigamePrize::_display)
      .operation("animateOut", &ChickletMinigamePrize::animateOut);
}

void ChickletMinigamePrize::animateSpecial() {
  node().child(0)->setScale({1.5f, 1.5f, 1});
  // Swings between 1.5 and 1.65 without end, until animateUnlock stops it.
  Tween::Scale(node().child(0), 1.65f, 1).loops(-1, Loop::Yoyo);
}

void ChickletMinigamePrize::animateUnlock() {
  Tween::Stop(node().child(0));  // the largest would pulse on
  Tween::Scale(node().child(0), 2, 0.5f);
}

void ChickletMinigamePrize::animateOut() {
  // Shrinks only after the display has called back.
  _display->aToB(later(this, [this] { Tween::Scale(node(), 0, 0.25f); }));
}
