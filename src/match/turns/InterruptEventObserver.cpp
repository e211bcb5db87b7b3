#include "match/turns/InterruptEventObserver.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "match/players/LocalPlayerManager.h"

void InterruptEventObserver::describe(Class<InterruptEventObserver>&) {}

void InterruptEventObserver::start() {
  auto& players = node().need<LocalPlayerManager>();
  _playersReady = players.playersReady();
  players.onPlayersAssigned.listen(this, [this] {
    _playersReady = true;
    _pendingInstructions.clear();
  });
}
