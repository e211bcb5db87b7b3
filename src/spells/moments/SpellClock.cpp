/*
 * Shows the alarm clock for time added, set or stolen. Each Show function has Make() build a clock
 * at scale 0, chains the steps from appear(), showText() and tilt() in its own order, and ends
 * with leave(), which moves the clock out and destroys it. If the turn ends sooner, the listener
 * from Make() shrinks and destroys it instead.
 */
#include "spells/moments/SpellClock.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Context.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "match/turns/RoundManager.h"
#include "presentation/sound/SoundPlayer.h"

// One full turn in degrees, so a hand or text ends at the angle it started from.
static constexpr float forwards = 360, backwards = -360;

void SpellClock::describe(Class<SpellClock>& c) {
  c.field("_hand", &SpellClock::_hand)
      .field("_text", &SpellClock::_text)
      .field("_sparks", &SpellClock::_sparks);
}

void SpellClock::ShowAdded(int seconds) {
  auto clock = Make("3D/extraTime", "+" + std::to_string(seconds));
  Sequence shown = clock->appear(0.8f, backwards);
  // The text comes after the hand has turned, and the tilt just before leaving; ShowDuration()
  // tilts first and then shows the number.
  shown.append(clock->showText(backwards)).wait(1.75f).append(clock->tilt()).wait(0.1f);
  clock->leave(shown, Tween::MoveY(clock->node(), -30, 1));
}

void SpellClock::ShowDuration(int seconds) {
  auto clock = Make("3D/crunchTime", std::to_string(seconds));
  Sequence shown = clock->appear(0.8f, backwards);
  shown.wait(0.1f).append(clock->tilt()).append(clock->showText(backwards)).wait(1.3f);
  clock->leave(shown, Tween::MoveY(clock->node(), -30, 1));
}

void SpellClock::ShowStolen(int seconds, bool gainOnTheLeft) {
  for (bool gain : {true, false}) {
    // With gainOnTheLeft true, the gain gets side -1 and the loss 1; with false they swap.
    // Spell_StealTime passes whether the caster plays here, so the caster's own device shows the
    // gain on the left.
    float side = gain == gainOnTheLeft ? -1 : 1, spin = gain ? forwards : backwards;
    auto clock = Make(gain ? "3D/extraTime" : "3D/crunchTime",
                      (gain ? "+" : "-") + std::to_string(seconds), 2 * side);
    Sequence shown = clock->appear(0.4f, spin);
    shown.append(clock->showText(spin)).wait(1.3f).append(clock->tilt()).wait(0.1f);
    // Each clock starts at 2 * side and leaves towards its own side, so the two do not cross.
    clock->leave(shown, Tween::LocalMoveX(clock->node(), 30 * side, 3));
  }
}

Ref<SpellClock> SpellClock::Make(const std::string& path, const std::string& seconds, float x) {
  auto clock = FactoryHelpers::create<SpellClock>(path);
  clock->node().setPosition({x, 0, 0});
  clock->node().setScale(0);
  clock->_text->setText(seconds + "<size=12>s</size>");
  // The text has its own scale of 0, so it stays hidden while the clock grows and until showText()
  // runs.
  clock->_text->node().setScale(0);
  // The word is to be read, and the next turn to be seen.
  Context::Get<RoundManager>()->onPostTurnEntered.listen(clock.get(), [clock](Turn&) {
    Tween::Scale(clock->node(), 0, 0.25f).then([clock] {
      // leave() may have destroyed the clock during the quarter second of shrinking, so it is
      // checked again.
      if (clock) destroy(clock->node());
    });
  });
  return clock;
}

Sequence SpellClock::appear(float scale, float spin) {
  return Sequence()
      .wait(2.5f)
      .append(Tween::Scale(node(), scale, 0.3f).ease(Ease::OutBack))
      .call(later(this,
                  [this] {
                    _sparks->play();
                    SoundPlayer::PlaySound("sfxOutofTimeDing");
                  }))
      .wait(0.1f)
      .append(Tween::Turn(_hand, {0, 0, spin}, 1, Spin::Add));
}

Sequence SpellClock::showText(float spin) {
  return Sequence()
      .append(Tween::Turn(_text->node(), {0, 0, spin}, 1, Spin::Add))
      .join(Tween::Scale(_text->node(), 1, 0.5f).ease(Ease::OutBack));
}

Tween SpellClock::tilt() { return Tween::Turn(node(), {0, 0, 10}, 0.3f); }

void SpellClock::leave(Sequence shown, Tween exit) {
  shown.append(exit.ease(Ease::OutCirc)).then(later(this, [this] { destroy(node()); }));
}
