#include "match_screen/opening/SharedPreGame.h"

#include "engine/names/Class.h"
#include "engine/scene/App.h"

// Not built yet.
void SharedPreGame::describe(Class<SharedPreGame>&) {}
void SharedPreGame::start() {}
Ref<SharedPreGame> SharedPreGame::Make(std::function<void()> callback) {
  nextFrame(callback);
  return nullptr;
}
