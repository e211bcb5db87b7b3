/*
 * Pauses the main screen's observers and returns an action, whose copies share one state, that
 * resumes them once.
 */
#include "economy/rewards/ObserverPause.h"

#include "core/root/Context.h"
#include "main_screen/arrival/MainObservers.h"

Action pauseObservers() {
  auto paused = std::make_shared<Ref<MainObservers>>(Context::Get<MainObservers>());
  if (*paused) (*paused)->pause();
  return [paused] {
    if (Ref<MainObservers> observers = std::exchange(*paused, {})) observers->unpause();
  };
}
