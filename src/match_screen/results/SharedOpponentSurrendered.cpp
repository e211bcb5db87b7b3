#include "match_screen/results/SharedOpponentSurrendered.h"

#include "engine/names/Class.h"
#include "engine/scene/App.h"

// Not built yet.
void SharedOpponentSurrendered::describe(Class<SharedOpponentSurrendered>&) {}
void SharedOpponentSurrendered::start() {}
Ref<SharedOpponentSurrendered> SharedOpponentSurrendered::Make(std::function<void()> callback) {
  nextFrame(callback);
  return nullptr;
}
