/*
 * Slides the club's strip in and out and counts its numbers up to date. Scores and tile counts are
 * first stored by keep and then shown by update, so numbers that arrive during a pause are not
 * lost. updateDisplay shows them where the strip is, while updateDisplayAndSlide goes through
 * StateOut, which calls update when the slide is done. The two states do the moving, between
 * _origin and one width to the left.
 */
#include "club_board/panel/ClubSlidingPanel.h"

#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/motion/Jolt.h"

class ClubSlidingPanel::StateIn : public MonoState {
  void enter(const Map&) override {
    auto m = machine<ClubSlidingPanel>();
    Tween::AnchoredX(node(), m->_origin, 0.5f);
    Tween::Turn(m->_icon, {}, 0.25f);
  }
};

// The numbers count once the strip is out.
class ClubSlidingPanel::StateOut : public MonoState {
 public:
  // This may be called after enter: _counted is read when the sequence ends, half a second of
  // sliding and half a second of waiting later.
  void with(Action counted) { _counted = std::move(counted); }

 private:
  void enter(const Map&) override {
    auto m = machine<ClubSlidingPanel>();
    Tween::Turn(m->_icon, {0, 0, 180}, 0.25f);
    auto isOut = later(this, [this, m] { m->update(_counted); });
    Sequence().append(Tween::AnchoredX(node(), -node().width(), 0.5f)).wait(0.5f).then(isOut);
  }

  Action _counted;
};

void ClubSlidingPanel::describe(Class<ClubSlidingPanel>& c) {
  using P = ClubSlidingPanel;
  c.field("_icon", &P::_icon).field("_pointsIcon", &P::_pointsIcon);
  c.field("_clubRank", &P::_clubRank)
      .field("_clubScore", &P::_clubScore)
      .field("_tilesCount", &P::_tilesCount);
  c.operation("tapSlider", &P::tapSlider)
      .operation("slideIn", &P::slideIn)
      .operation("slideOut", &P::slideOut);
  c.states<StateIn, StateOut>();
}

void ClubSlidingPanel::start() {
  // The resting place must be read before StateIn is entered, as that state moves the strip to it.
  _origin = node().anchored().x;
  toState<StateIn>();
}

void ClubSlidingPanel::keep(int score, int tileCount) {
  // Zero is a real number here, so -1 marks the one to leave alone: keep(120, -1) stores a score
  // of 120 and does not touch the tile count.
  if (score != -1) _score = score;
  if (tileCount != -1) _tileCount = tileCount;
}

void ClubSlidingPanel::updateDisplay(int score, int tileCount, Action callback) {
  keep(score, tileCount);
  update(std::move(callback));
}

void ClubSlidingPanel::updateDisplayAndSlide(int score, int tileCount, Action callback) {
  keep(score, tileCount);
  // This has to be asked before the change of state, after which the strip would count as out. A
  // strip that was out already stays out afterwards.
  const bool goesBack = !state<StateOut>();
  toState<StateOut>()->with(later(this, [=, this] {
    if (callback) callback();
    if (goesBack) slideIn();
  }));
}

void ClubSlidingPanel::update(Action callback) {
  if (_paused) return;
  _clubScore->setValue(_score);
  // The callback goes with the tile counter alone, so that two counters do not call it twice.
  _tilesCount->setValue(_tileCount, PolishingTextTween::AnimationMode::Default,
                        std::move(callback));
}

void ClubSlidingPanel::updateClubRank(int rank) { _clubRank->setValue(rank); }

void ClubSlidingPanel::setPause(bool paused) {
  _paused = paused;
  // On resuming, this shows what was stored in the meantime; on pausing, update returns at once.
  update({});
}

void ClubSlidingPanel::slideIn() {
  // Calls for a side the strip is already on do nothing, so its tween is not started again.
  if (state<StateOut>()) toState<StateIn>();
}

void ClubSlidingPanel::slideOut() {
  if (state<StateIn>()) toState<StateOut>();
}

void ClubSlidingPanel::tapSlider() {
  if (state<StateOut>())
    slideIn();
  else
    slideOut();
}

void ClubSlidingPanel::shakeIcon() { Jolt::Give(*_pointsIcon, 1); }
