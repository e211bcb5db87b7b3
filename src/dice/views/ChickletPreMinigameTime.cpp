/*
 * Fills a row with an unlock's name and progress and picks its state, at first from the unlock as
 * it stands and again when it is reached.
 */
#include "dice/views/ChickletPreMinigameTime.h"

#include "data/texts/Localization.h"
#include "engine/names/Class.h"

void ChickletPreMinigameTime::describe(Class<ChickletPreMinigameTime>& c) {
  c.operation("tapAction", &ChickletPreMinigameTime::tapAction);
  c.states<StateLocked, StateAction, StateUnlocked>();
}

Held<TieInDataSource> ChickletPreMinigameTime::process(Held<TieInDataSource> d) {
  _unlock = std::dynamic_pointer_cast<MinigameManager::Unlock>(d->getObject("unlock").object());
  d->set("name", _unlock->name()).set("actionText", localized(_unlock->toUnlockText()));
  d->set("progress",
         std::to_string(_unlock->usedCount()) + "/" + std::to_string(_unlock->target()));
  detectState();
  _reached = _unlock->onUnlocked.add(this, [this](MinigameManager::Unlock&) { detectState(); });
  return d;
}

void ChickletPreMinigameTime::detectState() {
  // Asked first, since a reached unlock has ended its counting and would otherwise show as locked.
  if (_unlock->unlocked())
    toState<StateUnlocked>();
  else if (_unlock->toUnlock.any())
    toState<StateAction>();
  else
    toState<StateLocked>();
}
