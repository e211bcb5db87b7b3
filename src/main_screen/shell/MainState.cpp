/*
 * Runs the main screen as a machine of two states and hands out its backdrop. create() makes the
 * backdrop and then enters StateMainQueue, which moves on to StateIdle once MainQueue is complete.
 * The tutorial triggers open no match themselves: they only fill
 * PlayState::LocalMultiplayerSettings for the one that comes next.
 */
#include "main_screen/shell/MainState.h"

#include "core/root/Context.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/names/Class.h"
#include "main_screen/arrival/MainQueue.h"
#include "match/flow/PlayState.h"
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

// The player that the scripted match is played against.
static Held<User> tutor() { return OstrandAuthorityServer::Singleton().get<User>("2"); }

// The one named first has the first move; true goes with the player and false with the tutor in
// either order.
void MainState::triggerTutorial() {
  PlayState::LocalMultiplayerSettings = LocalMultiplayerSettings(Game::Me, true, tutor(), false);
}

void MainState::TriggerTutorialV1() {
  PlayState::LocalMultiplayerSettings = LocalMultiplayerSettings(tutor(), false, Game::Me, true);
}
