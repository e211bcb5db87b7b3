#if __has_include("match/flow/MatchState.h")
#include "match_screen/results/SharedPostGame.h"

#include "engine/names/Class.h"
#include "engine/scene/App.h"

// Not built yet.
void SharedPostGame::describe(Class<SharedPostGame>&) {}
void SharedPostGame::start() {}
void SharedPostGame::destroyed() {}
Ref<SharedPostGame> SharedPostGame::Make(Action toLobby, Action, MatchState::PostGameReason) {
  nextFrame(toLobby);
  return nullptr;
}
#endif
