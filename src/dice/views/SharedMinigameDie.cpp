/*
 * Shows one die and moves it in two layers. The outer node is thrown in, kept upright and taken
 * away, while the inner _container is lifted and tilted by the two states, so that a selection
 * does not disturb the place of the die. setLocalPosition() has to be called before animateIn(),
 * which aims at that point.
 */
#include "dice/views/SharedMinigameDie.h"

#include "base/Random.h"
#include "core/assets/FactoryHelpers.h"
#include "dice/rules/MinigameDie.h"
#include "dice/views/SharedMinigameBoard.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/text/Theme.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"

static float between(float from, float to) { return float(Random::App().real(from, to)); }
static Vector anyAngles(float from, float to) {
  return {between(from, to), between(from, to), between(from, to)};
}

// What both states share: dress() sets the canvas and the colour of the letter, and hands back the
// container, ready for new tweens.
struct SharedMinigameDie::ParentState : MonoState {
  // The line runs over resting dice and under lifted ones,
  // which are drawn on a canvas of their own.
  Ref<Node> dress(bool lifted) {
    Ref<SharedMinigameDie> m = machine<SharedMinigameDie>();
    m->_container->need<Canvas>().enabled = lifted;
    m->_letterText->setColour(Theme::App().colour(lifted ? "ink_on_marigold" : "ink"));
    // The other state may have left a tween running, and the two would pull the container both
    // ways when a die is picked and dropped quickly.
    Tween::Stop(m->_container);
    return m->_container;
  }
};

struct SharedMinigameDie::StateIdle : ParentState {
  void enter(const Map&) override {
    Ref<Node> container = dress(false);
    // The die comes down first and straightens afterwards, half a second in all.
    Sequence()
        .append(Tween::LocalMoveZ(container, 0, 0.25f))
        .append(Tween::Turn(container, {}, 0.25f));
  }
};

struct SharedMinigameDie::StateSelected : ParentState {
  void enter(const Map&) override {
    Ref<Node> container = dress(true);
    // The size and the side are drawn separately, so the tilt is never close to flat: a draw of 12
    // gives 12 or -12 degrees, but nothing between -7 and 7.
    float tilt = between(7, 20);
    if (between(0, 1) > 0.5f) tilt = -tilt;
    // Lift and tilt share the first quarter of a second; then the die slowly rights itself while
    // it stays lifted.
    Sequence()
        .append(Tween::LocalMoveZ(container, -1, 0.25f))
        .join(Tween::Turn(container, {0, 0, tilt}, 0.25f))
        .append(Tween::Turn(container, {}, 2.5f).ease(Ease::OutCirc));
  }
};

void SharedMinigameDie::describe(Class<SharedMinigameDie>& c) {
  c.field("_letterText", &SharedMinigameDie::_letterText)
      .field("_container", &SharedMinigameDie::_container);
  c.states<StateIdle, StateSelected>();
}

// Made in its place: without a canvas above it, its own would fit it to the screen.
Ref<SharedMinigameDie> SharedMinigameDie::Make(MinigameDie& die, Node& dieHolder) {
  Ref<SharedMinigameDie> view = FactoryHelpers::ResourceLoad<Template>("shared/sharedMinigameDie")
                                    ->make(&dieHolder)
                                    ->get<SharedMinigameDie>();
  view->_die = die;
  // Enters the idle state at once, so that the canvas and the colour of the letter are settled
  // before the die is first used.
  view->clearSelected();
  return view;
}

void SharedMinigameDie::setLetter(const std::string& newLetter) { _letterText->setText(newLetter); }
void SharedMinigameDie::setSelected() { toState<StateSelected>(); }
void SharedMinigameDie::clearSelected() { toState<StateIdle>(); }

void SharedMinigameDie::rotating(bool upright) {
  _rotating = upright;
  node().setWorldAngles({});  // the last step of a turn comes after this frame's own
}

void SharedMinigameDie::frame() {
  MonoStateMachine::frame();
  // World angles, not local ones: with the tray turned by 40 degrees the die still stands at 0 on
  // the screen.
  if (_rotating) node().setWorldAngles({});
}

void SharedMinigameDie::animateIn() {
  // The throw starts 8 to the side of where the die stands, with a random height and depth. Each
  // axis has a tween of its own below, so that only the depth bounces.
  node().setPosition(node().position() + Vector{8, between(-5, 5), between(-10, -5)});
  Tween::LocalMoveY(node(), _localPosition.y, 1).ease(Ease::Linear);
  Tween::LocalMoveX(node(), _localPosition.x, 1).ease(Ease::Linear);
  Tween::LocalMoveZ(node(), 0, 1).ease(Ease::OutBounce);
  node().setAngles(anyAngles(0, 360));
  // Half a second of tumbling and 0.65 of settling end at 1.15 seconds, just after the one-second
  // flight.
  Sequence()
      .append(Tween::Turn(node(), anyAngles(-360, 0), 0.5f))
      .append(Tween::Turn(node(), {}, 0.65f).ease(Ease::OutBack))
      .then(later(this, [this] {
        node().setWorldAngles({});
      }));  // the board may have been turned meanwhile
}

void SharedMinigameDie::animateOut() {
  constexpr float seconds = SharedMinigameBoard::AnimateOutDuration;
  // The die destroys itself when the sequence ends, so the caller has nothing to clean up and
  // should not count on it afterwards.
  Sequence()
      .append(Tween::Scale(node(), 0, seconds))
      .join(Tween::Turn(node(), anyAngles(-360, 0), seconds / 2))
      .append(Tween::Turn(node(), anyAngles(-360, 0), seconds / 2))
      .then(later(this, [this] { dispose(); }));
}
