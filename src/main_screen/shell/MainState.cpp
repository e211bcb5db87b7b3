#include "main_screen/shell/MainState.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "main_screen/arrival/MainQueue.h"
#include "presentation/scenery/SharedMainBackground.h"

class MainState::StateIdle : public MonoState {};

class MainState::StateMainQueue : public MonoState {
  void enter(const Map&) override {
    MainQueue::WhenComplete(this, [this] { toState<StateIdle>(); });
  }
};

void MainState::describe(Class<MainState>& c) {
  c.operation("triggerTutorial", &MainState::triggerTutorial)
      .global("TriggerTutorialV1", &MainState::TriggerTutorialV1);
  c.states<StateMainQueue, StateIdle>();
}

Ref<SharedMainBackground> MainState::Background() {
  auto state = Context::Get<MainState>();
  return state ? state->_background : nullptr;
}

void MainState::create() {
  MonoStateMachine::create();
  _background = SharedMainBackground::Make();
  toState<StateMainQueue>();
}

// Not built yet.
void MainState::triggerTutorial() {}
void MainState::TriggerTutorialV1() {}
