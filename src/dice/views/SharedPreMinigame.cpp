/*
 * Shows the seconds earned for the dice game and the things that unlock more, then leads on
 * through a single callback. The manager's time chooses between the play and the skip state, at
 * the start and again with every update. Both buttons pass through isFirstTap(), so the callback
 * runs once, however often they are tapped.
 */
#include "dice/views/SharedPreMinigame.h"

#include "core/assets/FactoryHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "dice/rules/MinigameManager.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"

void SharedPreMinigame::describe(Class<SharedPreMinigame>& c) {
  c.field("_unlockTray", &SharedPreMinigame::_unlockTray);
  c.field("_minigameTimeText", &SharedPreMinigame::_minigameTimeText);
  c.operation("tapPlay", &SharedPreMinigame::tapPlay)
      .operation("tapSkip", &SharedPreMinigame::tapSkip);
  c.states<StatePlay, StateSkip>();
}

Ref<SharedPreMinigame> SharedPreMinigame::Make(std::function<void()> afterPreGame, Node& parent) {
  auto screen = FactoryHelpers::create<SharedPreMinigame>("shared/sharedPreMinigame");
  screen->make(std::move(afterPreGame), parent);
  return screen;
}

void SharedPreMinigame::make(std::function<void()> afterPreGame, Node& parent) {
  _callback = std::move(afterPreGame);
  Ref<MinigameManager> manager = Context::Get<MinigameManager>();
  // Set by hand once, as the listener below hears only of later changes.
  updateMinigameTime(manager->minigameTime());
  manager->onTimeUpdated.listen(this, [this](float seconds) { updateMinigameTime(seconds); });
  for (const auto& unlock : manager->unlocks())
    _unlockTray->addDefaultChicklet(std::make_shared<TieInDataSource>(Map{{"unlock", unlock}}));
  node().setParent(&parent);
  Tween::Fade(node().need<Group>(), 0, 0.3f).from();
}

void SharedPreMinigame::updateMinigameTime(float minigameTime) {
  // Zero or less means there is nothing to play: 0 leads to the skip state, 12.5 to the play
  // state.
  if (minigameTime <= 0) {
    toState<StateSkip>();
    _minigameTimeText->setText(localized("Watch an Ad to unlock the bonus game"));
    return;
  }
  toState<StatePlay>();
  _minigameTimeText->setText(localized("{0} Seconds Earned!", {minigameTime}));
}

bool SharedPreMinigame::isFirstTap() {
  // Reads the old value and locks the group in one step: the first tap gets true, a second one
  // false. It covers both buttons, since they share the group.
  return std::exchange(node().need<Group>().interactable, false);
}

// There is nothing to play: the next screen fades in over this one, not over an empty table.
void SharedPreMinigame::tapSkip() {
  if (isFirstTap()) _callback();
}

void SharedPreMinigame::animateOut() {
  if (!isFirstTap()) return;
  auto& group = node().need<Group>();
  // A quick tap can come within the 0.3 seconds of the opening fade, which would work against this
  // one.
  Tween::Stop(&group);
  Tween::Fade(group, 0, 0.5f).then(later(this, [this] { done(); }));
}

void SharedPreMinigame::done() {
  destroy(node());
  _callback();
}
