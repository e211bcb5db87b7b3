/*
 * Draws the submit button and keeps its look in step with the turns. Match events choose a state,
 * the state hands a look to show, and paint combines that look with the finger and with
 * SharedPlayerUI::AllowSubmit. During a locally controlled turn the button swaps between usable
 * and ready as the placed tiles become valid or invalid. A click goes up to the SharedPlayerUI
 * above it, whatever the button looks like.
 */
#include "match_screen/controls/PlayButton.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"
#include "match/flow/MatchState.h"
#include "match/players/Player.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/controls/SharedPlayerUI.h"

class PlayButton::ParentState : public MonoState {
 public:
  // An empty look has both flags false, so a state that does not override this shows the disabled
  // picture.
  void enter(const Map&) override { machine<PlayButton>()->show({}); }
};
class PlayButton::StateNoTurn : public ParentState {};
class PlayButton::StateUncontrolledTurn : public ParentState {};

class PlayButton::StateControlledReady : public ParentState {
 public:
  void enter(const Map&) override;
};

class PlayButton::StateControlledTurn : public ParentState {
 public:
  void enter(const Map&) override {
    machine<PlayButton>()->show({.usable = true});
    // The state itself is the listener here, not the button, because the event matters only while
    // this state lasts.
    Context::Get<LocalTurnManager>()->onValidTilePlacement.listen(this, [this](const auto& words) {
      if (words.isValidMove()) toState<StateControlledReady>();
    });
  }
};

// Defined down here because the two controlled states lead to each other, and toState needs the
// complete type of its target.
void PlayButton::StateControlledReady::enter(const Map&) {
  machine<PlayButton>()->show({.usable = true, .ready = true});
  Context::Get<LocalTurnManager>()->onInvalidTilePlacement.listen(
      this, [this] { toState<StateControlledTurn>(); });
}

void PlayButton::describe(Class<PlayButton>& c) {
  c.field("_glow", &PlayButton::_glow).field("_downGlow", &PlayButton::_downGlow);
  c.field("_up", &PlayButton::_up)
      .field("_down", &PlayButton::_down)
      .field("_disabled", &PlayButton::_disabled);
  c.field("_text", &PlayButton::_text);
  c.states<StateNoTurn, StateUncontrolledTurn, StateControlledTurn, StateControlledReady>();
}

void PlayButton::create() {
  MonoStateMachine::create();
  toState<StateNoTurn>();
}

void PlayButton::start() {
  auto turns = Context::Get<LocalTurnManager>();
  Context::Get<MatchState>()->onPreTurn.listen(this, [this](Turn& turn) {
    if (turn.player().isLocallyControlled())
      toState<StateControlledTurn>();
    else
      toState<StateUncontrolledTurn>();
  });
  Context::Get<RoundManager>()->onPostTurnEntered.listen(this,
                                                         [this](Turn&) { toState<StateNoTurn>(); });
  // A submitted turn disables the button at once, without waiting for the round manager to enter
  // the phase after the turn.
  turns->onTurnSubmited.listen(this, [this] { toState<StateNoTurn>(); });
  // If a turn is already running when the button starts, its onPreTurn has passed unheard, so the
  // state is made up for here.
  if (turns->currentTurnActive()) toState<StateControlledTurn>();
}

// Scripts change that in the middle of a turn.
void PlayButton::frame() {
  MonoStateMachine::frame();
  // Compared in each frame, but painted only on a change; repainting every time would restart the
  // fades over and over.
  if (_allowed == *SharedPlayerUI::AllowSubmit) return;
  _allowed = *SharedPlayerUI::AllowSubmit;
  paint(0.2f);
}

bool PlayButton::touch(const TouchEvent& event) {
  switch (event.kind) {
    case TouchEvent::Down:
    case TouchEvent::Up:
      _pressed = event.kind == TouchEvent::Down;
      // The glow follows the finger almost at once, while a change of state or permission lets it
      // fade for 0.2 seconds.
      paint(0.01f);
      return true;
    case TouchEvent::Click:
      // Heard as a tap; what looks dead stays silent.
      if (_look.usable && _allowed) Input::Tapped();
      // Called even when the button looks disabled. tapSubmit checks AllowSubmit itself, so only
      // the sound depends on the look here.
      node().above<SharedPlayerUI>()->tapSubmit();
      return true;
    default:
      return false;
  }
}

void PlayButton::show(Look look) {
  _look = look;
  paint(0.2f);
}

// One picture lies over the other. Each fades from where it is: turns can change within one fade.
void PlayButton::paint(float glowSeconds) {
  auto fade = [](const auto& art, bool shown, float seconds) {
    // The old fade has to end first, or two tweens would pull the same picture towards different
    // values.
    Tween::Stop(art);
    Tween::Fade(art, shown ? 1 : 0, seconds);
  };
  // One of _disabled, _up and _down is shown at a time. Usable, ready and pressed gives _down with
  // _downGlow and the text; take the permission away and only _disabled remains.
  const bool usable = _look.usable && _allowed, ready = _look.ready && _allowed;
  fade(_disabled, !usable, 0.1f);
  fade(_up, usable && !_pressed, 0.1f);
  fade(_down, usable && _pressed, 0.1f);
  fade(_glow, ready && !_pressed, glowSeconds);
  fade(_downGlow, ready && _pressed, glowSeconds);
  fade(_text, usable, 0.1f);
  // The text sits at 15 while the button is up and drops to 0 with a press, even on a disabled
  // button.
  Tween::LocalMoveY(_text->node(), _pressed ? 0 : 15, 0.1f);
}
