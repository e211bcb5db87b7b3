#include "match_screen/results/SharedPostGameSurrenedered.h"

#include "engine/names/Class.h"
#include "engine/scene/App.h"

// Not built yet.
void SharedPostGameSurrenedered::describe(Class<SharedPostGameSurrenedered>&) {}
void SharedPostGameSurrenedered::start() {}
Ref<SharedPostGameSurrenedered> SharedPostGameSurrenedered::Make(std::function<void()> callback, Reason) {
  nextFrame(callback);
  return nullptr;
}
