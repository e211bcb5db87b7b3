/*
 * Works out from the room's member data whether the match has a remote opponent and whether he is
 * there, and keeps the answer as the current state. Nothing is decided before the pre-game is
 * over. After that the two watching states call decide() again on room events and after a rejoin.
 */
#include "match/rooms/OpponentConnectionManager.h"

#include "core/helpers/SettingHelpers.h"
#include "engine/names/Class.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/RoomConnectionManager.h"
#include "server/transport/ServerTime.h"

class OpponentConnectionManager::PreGame : public MonoState {};
class OpponentConnectionManager::Local : public MonoState {};

class OpponentConnectionManager::Watching : public MonoState {
 public:
  void enter(const Map&) override {
    auto& connection = node().need<RoomConnectionManager>();
    // Takes any arguments, because onRoomEvent passes the event and onRoomRejoined passes nothing.
    auto decide = [this](auto&&...) { machine<OpponentConnectionManager>()->decide(); };
    connection.onRoomEvent.listen(this, decide);
    connection.onRoomRejoined.listen(this, decide);  // the notices of the meantime were missed
  }
};

class OpponentConnectionManager::OpponentConnected : public Watching {};

class OpponentConnectionManager::OpponentDisconnected : public Watching {};

void OpponentConnectionManager::describe(Class<OpponentConnectionManager>&) {}

void OpponentConnectionManager::start() {
  auto& match = node().need<MatchState>();
  // When the pre-game is already over there is no exit left to wait for, so the first decision is
  // made now.
  if (match.preGameDone()) return decide();
  match.onExitPreGame.listen(toState<PreGame>().get(), [this] { decide(); });
}

const RoomMember* OpponentConnectionManager::opponent() const {
  auto remote = node().need<LocalPlayerManager>().remotePlayers();
  // Also null as long as the players have not been assigned, because remotePlayers() is empty
  // then.
  return remote.empty() ? nullptr : remote.front()->roomMember().get();
}

void OpponentConnectionManager::decide() {
  if (!opponent()) {
    toState<Local>();
  } else if (!opponent()->inactive) {
    toState<OpponentConnected>();
  } else if (!opponentAway()) {
    // Reached once for each absence: further notices while he is away fail the test above and
    // change nothing.
    toState<OpponentDisconnected>();
    // He cannot say so himself.
    node().need<LocalPlayerManager>().upperPlayer().inspireViewing(false);
  }
}

bool OpponentConnectionManager::opponentAway() const { return state<OpponentDisconnected>(); }

// While this device has no line itself it cannot know.
bool OpponentConnectionManager::opponentTimedOut() const {
  // opponentAway() comes first because that state is entered only with an opponent present, which
  // lets awaySince be read. With a setting of 60 and awaySince at 100, this turns true at 160.
  return opponentAway() && node().need<RoomConnectionManager>().actors() &&
         ServerTime::Now() - opponent()->awaySince >=
             SettingHelpers::settingInt(Setting::OpponentTimeoutSeconds);
}
