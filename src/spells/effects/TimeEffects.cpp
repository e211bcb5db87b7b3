// Spells that change the clock.
#include "core/root/Context.h"
#include "match/players/Player.h"
#include "match/turns/RoundManager.h"
#include "match/turns/TurnManager.h"
#include "spells/casting/SpellImpact.h"
#include "spells/moments/SpellClock.h"

namespace {
void lengthenRunningTurn(int seconds) {
  // Between turns turnManager() may be null, and the seconds are then dropped.
  if (TurnManager* turn = Context::Get<MatchState>()->turnManager()) turn->addTime(seconds);
}

class Spell_AddTime : public SpellImpact {
 public:
  // The name given to answer() has to be the one that begin() passes to rpc(), since the handler
  // is found by it; begin() itself changes no time.
  Spell_AddTime() { answer("addTime", &Spell_AddTime::addTime); }

 private:
  void begin() override {
    rpc("addTime");
    consume();
    done();
  }

  void addTime() {
    lengthenRunningTurn(getParameter(0));
    // The time is added in any case, but the clock is drawn only outside syncing.
    if (!syncing()) SpellClock::ShowAdded(getParameter(0));
  }
};

class Spell_StealTime : public SpellImpact {
 public:
  Spell_StealTime() { answer("stealTime", &Spell_StealTime::stealTime); }

 private:
  void begin() override {
    rpc("stealTime", {getParameter(0)});
    consume();
    done();
  }

  void stealTime(int amount) {
    // The amount travels with the message and must equal the spell's own parameter, which is
    // checked before either player's time is touched.
    require(amount == getParameter(0), "seconds");
    lengthenRunningTurn(amount);
    // With a parameter of 10 the running turn gains 10 and the opponent gets a penalty of 10.
    opponent().timePenalty(amount);
    if (!syncing()) SpellClock::ShowStolen(amount, caster().isLocallyControlled());
  }
};

class Spell_SetTurnDuration : public SpellImpact {
 public:
  Spell_SetTurnDuration() { answer("setTurnDuration", &Spell_SetTurnDuration::setTurnDuration); }

 private:
  void begin() override {
    rpc("setTurnDuration");
    consume();
    done();
  }

  void setTurnDuration() {
    // This goes to the round manager and not through lengthenRunningTurn(), so no seconds are
    // added to the running turn here.
    Context::Get<RoundManager>()->setBaseTurnDuration(getParameter(0));
    if (!syncing()) SpellClock::ShowDuration(getParameter(0));
  }
};

const SpellImpact::Kinds timeEffects{
    SpellImpact::KindOf<Spell_AddTime>("AddTime", "n"),
    SpellImpact::KindOf<Spell_StealTime>("StealTime", "n"),
    SpellImpact::KindOf<Spell_SetTurnDuration>("SetTurnDuration", "n"),
};
}  // namespace
