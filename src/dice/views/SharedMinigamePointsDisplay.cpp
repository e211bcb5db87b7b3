/*
 * Plays the points of a word from the dice to the counter. Make() builds the view and starts
 * appear(), and after a pause fly() turns the text into a star and sends it off; land() then
 * removes the view and updates the panel. The panel changes only on landing, so that the counter
 * moves when the star arrives. animateOut() shrinks the view where it is and lands in the same
 * way.
 */
#include "dice/views/SharedMinigamePointsDisplay.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "dice/rules/Minigame.h"
#include "dice/rules/MinigameManager.h"
#include "dice/views/SharedMinigameBoard.h"
#include "dice/views/SharedMinigameSelection.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/ui/Text.h"
#include "presentation/flights/ABAnimation.h"

using PointsFlight = SharedMinigamePointsDisplay;

// Two full turns and 15 degrees more, added to the angle the node has.
static Tween whirl(Ref<Node> node, float seconds) {
  return Tween::Turn(node, {0, 0, -735}, seconds, Spin::Add);
}

void PointsFlight::describe(Class<PointsFlight>& c) {
  c.field("_pointsText", &PointsFlight::_pointsText);
  c.field("_star", &PointsFlight::_star).field("_text", &PointsFlight::_text);
  c.operation("animateOut", &PointsFlight::animateOut);
}

Ref<PointsFlight> PointsFlight::Make(int points, int scoreId, Vector startPos, Vector endPos,
                                     float duration) {
  // Needs a game in progress with its board already made, as both are used without a test.
  Minigame& game = *Context::Get<MinigameManager>()->minigame();
  // Made in its place, like a die: it has a canvas of its own,
  // to pass over the dice that the next word lifts.
  const auto shape = FactoryHelpers::ResourceLoad<Template>("shared/sharedMinigamePointsDisplay");
  Ref<PointsFlight> flight = shape->make(&game.board()->canvas())->get<PointsFlight>();
  flight->_panel = game.sharedSelection();
  flight->_scoreId = scoreId;
  flight->_pointsText->setText(localized(Localization::NUM_POINTS, {points}));
  flight->appear(startPos, duration);
  // The text rests for half a second once it has grown: with a duration of 1 the flight begins
  // after 1.5 seconds.
  flight->after(duration + 0.5f, [flight, endPos] { flight->fly(endPos); });
  return flight;
}

void PointsFlight::appear(Vector startPos, float duration) {
  node().setAnchored(startPos);
  _star->hide();
  _star->setScale(0.001f);
  _text->setScale(0.001f);
  Tween::Scale(_text, 1, duration).ease(Ease::InOutQuad);
  whirl(_text, duration);
  // by() makes this a step and not a target: up by 64 and sideways towards the middle. A start at
  // x = -200 drifts to -136, one at 200 to 136.
  Tween::LocalMove(node(), {startPos.x < 0 ? 64.0f : -64.0f, 64}, duration).by();
}

void PointsFlight::fly(Vector endPos) {
  constexpr float seconds = 0.75f;
  _star->show();
  // The text shrinks while the star grows, both whirling alike, so that one seems to become the
  // other.
  Sequence flight;
  flight.append(Tween::Scale(_text, 0.001f, seconds)).join(whirl(_text, seconds));
  flight.join(Tween::Scale(_star, 1, seconds)).join(whirl(_star, seconds));
  flight.call(later(this, [this] { _text->hide(); }));
  ABAnimation::Anim_ArcUp(flight, _star, endPos, seconds)
      .join(whirl(_star, seconds))
      .join(Tween::Scale(_star, 0.25f, seconds))
      .then(later(this, [this] { land(); }));
}

void PointsFlight::animateOut() {
  // Goes through land() as well, so the score is brought up to date without a flight.
  Tween::Scale(node(), 0.001f, 0.5f).then(later(this, [this] { land(); }));
}

void PointsFlight::land() {
  destroy(node());
  if (!_panel) return;
  _panel->updateScore(_scoreId);
  _panel->updateProgress(_scoreId);
}
