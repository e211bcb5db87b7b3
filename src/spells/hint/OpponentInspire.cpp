/*
 * Lights and darkens the lamp and passes on taps on its icon. setActive() changes the state;
 * entering StateActive starts an endless glow and bobbing, and leaving it brings both to rest.
 * light() does what the two have in common.
 */
#include "spells/hint/OpponentInspire.h"

#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Collider.h"
#include "engine/ui/Input.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/TouchEvent.h"
#include "match_screen/racks/SharedOpponentArea.h"

// Empty because StateActive::exit() already puts the lamp out.
class OpponentInspire::StateDisabled : public MonoState {};

class OpponentInspire::StateActive : public MonoState {
  static constexpr float restingHeight = 1.1f;

  void enter(const Map&) override {
    OpponentInspire& lamp = light(true);
    // A stopped tween can leave the glow and the height anywhere, so both are set to their start
    // before the loops begin.
    lamp.glow->setAlpha(0);
    node().setPosition({node().position().x, restingHeight});
    Tween::Fade(lamp.glow, 1, 1).loops(-1, Loop::Yoyo);
    Tween::LocalMoveY(node(), restingHeight + 0.1f, 1).loops(-1, Loop::Yoyo);
  }
  void exit() override {
    Tween::Fade(light(false).glow, 0, 0.5f);
    Tween::LocalMoveY(node(), restingHeight, 0.25f);
  }
  OpponentInspire& light(bool on) {
    OpponentInspire& lamp = *machine<OpponentInspire>();
    // The loops never end by themselves, and a closing fade may still be running; both would work
    // against the tweens started next.
    Tween::Stop(&node());
    Tween::Stop(lamp.glow);
    Tween::Fade(lamp.image, on ? 1 : 0, 0.5f);
    lamp.emmiters->show(on);
    lamp.hitCollider->enabled = on;
    return lamp;
  }
};

void OpponentInspire::describe(Class<OpponentInspire>& c) {
  c.field("hitCollider", &OpponentInspire::hitCollider)
      .field("emmiters", &OpponentInspire::emmiters);
  c.field("image", &OpponentInspire::image).field("glow", &OpponentInspire::glow);
  c.states<StateDisabled, StateActive>();
}

void OpponentInspire::setActive(bool active) {
  // Asking for the present condition again does not restart the animation.
  if (active == bool(state<StateActive>())) return;
  if (active)
    toState<StateActive>();
  else
    toState<StateDisabled>();
}

void InspirationIcon::describe(Class<InspirationIcon>&) {}

bool InspirationIcon::touch(const TouchEvent& event) {
  if (event.kind == TouchEvent::Click) {
    node().above<SharedOpponentArea>()->inpsireIconTapped();
    Input::Tapped();
  }
  // The press is claimed along with the click, though only the click does something.
  return event.kind == TouchEvent::Down || event.kind == TouchEvent::Click;
}
