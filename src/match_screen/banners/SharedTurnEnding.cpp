/*
 * Warns that a turn is running out, as a machine of four states. StateOffTurn waits for a turn to
 * begin, StateOnTurn for the time to drop under the threshold, and StateDangerZone pulses the veil
 * and rings until the turn ends or time is gained. Both running states get their news through
 * ParentState, which hands them the time left as a share of the threshold. StateOff follows once
 * the match is over and has no reactions of its own.
 */
#include "match_screen/banners/SharedTurnEnding.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "match/flow/MatchState.h"
#include "match/turns/RoundManager.h"
#include "match/turns/TurnTimeManager.h"
#include "presentation/sound/SoundPlayer.h"

class SharedTurnEnding::StateOff : public MonoState {};

class SharedTurnEnding::StateOffTurn : public MonoState {
  void enter(const Map&) override;
};

// What both states of a running turn listen to.
class SharedTurnEnding::ParentState : public MonoState {
 public:
  void enter(const Map&) override {
    Context::Get<RoundManager>()->onPostTurnEntered.listen(
        this, [this](Turn&) { toState<StateOffTurn>(); });
    // With a threshold of 10, 4 s left give a share of 0.4. The max keeps a setting of 0 from
    // dividing by zero.
    Context::Get<TurnTimeManager>()->onTimeLeftChanged.listen(this, [this](double seconds, float) {
      timeLeft(seconds / std::max(1, machine<SharedTurnEnding>()->_threshold));
    });
  }

 private:
  // At a share of exactly 1 neither state moves, so they don't toss the machine to and fro.
  virtual void timeLeft(double shareOfThreshold) = 0;
};

class SharedTurnEnding::StateDangerZone : public ParentState {
 public:
  void enter(const Map& parameters) override {
    // This override replaces the parent's enter, which must still run to set up its two listeners.
    ParentState::enter(parameters);
    _art = machine<SharedTurnEnding>()->_art;
    Tween::Fade(_art, 0.15f, 0.1f).then(later(this, [this] { pulse(); }));
  }
  void exit() override {
    // The pulse loops without end and would otherwise go on against the fade below.
    Tween::Stop(_art);
    Tween::Fade(_art, 0, 0.1f);
  }

 private:
  void pulse() {
    _tween = Tween::Fade(_art, 0, 1).ease(Ease::InOutQuad).loops(-1, Loop::Yoyo);
    _tween.eachPass(later(this, [this] { ring(); }));
  }
  // Each time the veil has faded, a little higher.
  void ring() {
    // Passes 0 and 1 give a pitch of 0.9, passes 2 and 3 give 0.95; the count goes on while the
    // bell is mute.
    const float pitch = 0.9f + 0.05f * float(_passes / 2);
    const bool hasFaded = _passes++ % 2 == 0;
    if (hasFaded && _isTimeLeft) SoundPlayer::PlaySound("sfxOutofTimeDing", 1, pitch);
  }
  void timeLeft(double share) override;

  Ref<Image> _art;
  Tween _tween;
  int _passes = 0;  // there and back are two
  bool _isTimeLeft = true;  // the end of the turn may be long on its way
};

class SharedTurnEnding::StateOnTurn : public ParentState {
  void timeLeft(double share) override {
    if (share < 1) toState<StateDangerZone>();
  }
};

void SharedTurnEnding::StateOffTurn::enter(const Map&) {
  Context::Get<MatchState>()->onPreTurn.listen(this, [this](Turn&) { toState<StateOnTurn>(); });
}

void SharedTurnEnding::StateDangerZone::timeLeft(double share) {
  if (share > 1) {  // a spell has bought time
    toState<StateOnTurn>();
    return;
  }
  _isTimeLeft = share > 0;
  // The rate is 1 at the threshold, 5.5 at half of it and 10 at zero, where the max holds it if
  // the time goes below zero.
  _tween.rate(float(10 - 9 * std::max(share, 0.0)));
}

void SharedTurnEnding::describe(Class<SharedTurnEnding>& c) {
  c.field("_art", &SharedTurnEnding::_art)
      .states<StateOff, StateOffTurn, StateOnTurn, StateDangerZone>();
}

Ref<SharedTurnEnding> SharedTurnEnding::Make() {
  auto warning = FactoryHelpers::create<SharedTurnEnding>("shared/sharedTurnEnding");
  warning->_threshold = SettingHelpers::settingInt(Setting::TurnWarningSeconds);
  return warning;
}

void SharedTurnEnding::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  auto match = Context::Get<MatchState>();
  match->onStateChanged.listen(this, [this, match](auto*, auto*) {
    if (match->over()) toState<StateOff>();
  });
  if (match->currentTurnActive())
    toState<StateOnTurn>();
  else
    toState<StateOffTurn>();
}
