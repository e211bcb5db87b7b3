#include "match/rooms/OpponentConnectionManager.h"

#include <algorithm>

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
    auto* connection = GetComponent<RoomConnectionManager>();
    auto decide = [this](auto&&...) { machine<OpponentConnectionManager>()->decide(); };
    connection->onRoomEvent.listen(this, decide);
    connection->onRoomRejoined.listen(this, decide);  // the notices of the meantime were missed
  }
};

class OpponentConnectionManager::OpponentConnected : public Watching {};

class OpponentConnectionManager::OpponentDisconnected : public Watching {
 public:
  const int64_t since = ServerTime::Now();
};

void OpponentConnectionManager::describe(Class<OpponentConnectionManager>&) {}

void OpponentConnectionManager::start() {
  auto* match = node().get<MatchState>();
  if (match->preGameDone()) return decide();
  match->onExitPreGame.listen(toState<PreGame>().get(), [this] { decide(); });
}

void OpponentConnectionManager::decide() {
  auto remote = node().need<LocalPlayerManager>().remotePlayers();
  if (remote.empty()) return void(toState<Local>());
  bool away = std::ranges::any_of(remote, [](Player* player) { return player->roomMember()->inactive; });
  if (!away) toState<OpponentConnected>();
  if (!away || state<OpponentDisconnected>()) return;
  toState<OpponentDisconnected>();
  for (Player* player : remote) player->inspireViewing(false);  // he cannot say so himself
}

bool OpponentConnectionManager::opponentTimedOut() const {
  auto* absence = state<OpponentDisconnected>();
  return absence && ServerTime::Now() - absence->since >= SettingHelpers::settingInt(Setting::OpponentTimeoutSeconds);
}
