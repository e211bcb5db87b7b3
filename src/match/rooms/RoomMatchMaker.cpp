#include "match/rooms/RoomMatchMaker.h"

#include <algorithm>

#include "base/Log.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "match/events/SocketQueue.h"
#include "match/flow/MatchState.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/opening/SharedMatchSearch.h"
#include "server/commands/Server.h"

static constexpr const char *skillLobby = "skillLobby", *leagueProperty = "C0";

static std::string newRoomName() { return RandomHelpers::RandomString(32); }
static std::string trueOrFalse(bool value) { return value ? "True" : "False"; }

class RoomMatchMaker::ParentState : public MonoState {
 protected:
  Ref<RoomMatchMaker> m() const { return machine<RoomMatchMaker>(); }
  RoomConnectionManager& connection() const { return *GetComponent<RoomConnectionManager>(); }
};

class RoomMatchMaker::Idle : public MonoState {};
class RoomMatchMaker::Cancelled : public MonoState {};

class RoomMatchMaker::MatchMade : public ParentState {
 public:
  void enter(const Map&) override {
    m()->_art->found(later(this, [this] { oneDone(); }));
    // The answer to a rejoin comes before the room's events, and the replay needs them all.
    GetComponent<LocalPlayerManager>()->loadPlayers(inNextFrame([this] {
      GetComponent<SocketQueue>()->runSync(inNextFrame([this] {
        GetComponent<HumanInterfaceManager>()->createEverything();
        oneDone();
      }));
    }));
  }

 private:
  Action inNextFrame(Action step) {
    return [step = later(this, std::move(step))] { nextFrame(step); };
  }

  void oneDone() {
    if (--_pending) return;
    m()->_art->fadeOut();
    m()->_foundMatch();
  }

  int _pending = 2;  // the overlay's check mark, and the match screen
};

class RoomMatchMaker::PostSearch : public ParentState {
 public:
  void enter(const Map&) override {
    if (connection().amMaster()) connection().closeRoom();
    GetComponent<SocketQueue>()->startAccepting();
    toState<MatchMade>();
  }
};

class RoomMatchMaker::LocalMultiplayer : public ParentState {
 public:
  void enter(const Map&) override {
    RoomOptions options = DefaultRoomOptions();
    options.mostMembers = 1;
    auto entered = [this](bool inRoom) { inRoom ? void(toState<PostSearch>()) : m()->giveUp(); };
    connection().createRoom(later(this, entered), newRoomName(), options, RoomClient::DefaultLobby, false);
  }
};

class RoomMatchMaker::WaitForFill : public ParentState {
 public:
  void with(Action nobodyComes, bool computerMayTakeOver) {
    _nobodyComes = std::move(nobodyComes);
    connection().onRoomLost.listen(this, [this] { giveUpRoom(); });
    connection().onOperationResponse.listen(this, [this](int, int) { checkRoom(); });
    connection().onRoomEvent.listen(this, [this](const RoomEvent&) { checkRoom(); });
    if (computerMayTakeOver) {
      Server::SearchProspects(later(this, [this](const auto& reply) { _prospects = reply->parsed(); }));
      after(float(SettingHelpers::settingInt(Setting::SearchSeconds)), [this] { searched(); });
    }
    checkRoom();
  }

 private:
  void checkRoom() {
    const Room::Members* members = connection().actors();
    if (_timedOut || !members || members->size() < 2) return;
    bool allThere = std::ranges::none_of(*members, [](const auto& member) { return member.second->inactive; });
    Log::Debug("All connected " + trueOrFalse(allThere));
    if (allThere) return void(toState<PostSearch>());
    connection().closeRoom();
    giveUpRoom();
  }

  void giveUpRoom() {
    toState<Idle>();
    _nobodyComes();
  }

  // While somebody is about who could still press Play, the computer leaves him the seat a little longer.
  void searched() {
    const float longer = _prospects["longer"].toFloat().value_or(0);
    if (longer > 0)
      after(longer, [this] { timeOut(); });
    else
      timeOut();
  }

  void timeOut() {
    _timedOut = true;
    connection().connect(later(this, [this](bool connected) { connected ? seatComputer() : m()->giveUp(); }));
  }

  void seatComputer() {
    constexpr int firstComputer = 300, computers = 100;
    const int anyone = RandomHelpers::Random(firstComputer, firstComputer + computers);
    const int equal = _prospects["computer"].toInt().value_or(anyone);  // of about as many trophies
    auto computer = OstrandAuthorityServer::Singleton().get<User>(std::to_string(equal));
    GetComponent<PlayState>()->switchToLocalMultiplayer({Game::Me.get(), true, computer, false});
    toState<LocalMultiplayer>();
  }

  Action _nobodyComes;  // into this room
  Value _prospects;     // what the server knows of possible opponents
  bool _timedOut = false;
};

// Looks in the own league first, then in ever more around it. When all are empty it opens a room for others to find.
class RoomMatchMaker::Search : public ParentState {
 public:
  void enter(const Map&) override {
    connection().onConnectionStatusChanged.listen(this, [this](RoomClient::State state) {
      if (state == RoomClient::State::Disconnected) m()->fillFailure();
    });
    newSearch();
  }

 private:
  void newSearch() {
    Log::Debug("new search...");
    _league = _leagueFloor = _leagueCeil = Game::Me->eloTier()->id();
    _maxLeague = TypeSelect::Select("elo_tiers")->where("group_id", "=", 1)->sort("min_count", true).at(0)->id();
    connection().joinSpecialLobby(skillLobby, later(this, [this](bool joined) { joined ? tryJoin() : m()->giveUp(); }));
  }

  std::string filter() const {
    return leagueProperty + (" BETWEEN " + std::to_string(_leagueFloor)) + " AND " + std::to_string(_leagueCeil);
  }

  void tryJoin() {
    Log::Debug("Searching for " + filter());
    connection().joinRandom(filter(), later(this, [this](auto result) { tried(result); }));
  }

  void tried(RoomConnectionManager::JoinRandomResult result) {
    using enum RoomConnectionManager::JoinRandomResult;
    if (result == JoinFail) return newSearch();
    if (result == Success) return waitForFill();
    --_leagueFloor;
    ++_leagueCeil;
    if (_leagueFloor >= 0 || _leagueCeil <= _maxLeague + 1) return tryJoin();
    Log::Debug("Creating Room with filter : C0 = " + std::to_string(_league));
    RoomOptions options = SkillRoomOptions(_league);
    options.unlessFound = filter();  // or two who search at the same moment would each wait in a room of their own
    // Without a room nobody can come, but the computer still does.
    connection().createRoom(later(this, [this](bool) { waitForFill(); }), newRoomName(), options, skillLobby, false);
  }

  void waitForFill() {
    toState<WaitForFill>()->with([maker = m()] { maker->fillFailure(); }, true);
  }

  int _league = 0, _leagueFloor = 0, _leagueCeil = 0, _maxLeague = 0;
};

class RoomMatchMaker::JoinPrivate : public ParentState {
 public:
  void with(const std::string& name) {
    connection().createRoom(later(this, [this](bool inRoom) { answered(inRoom); }), name, DefaultRoomOptions(),
                            RoomClient::DefaultLobby, true);
  }

 private:
  void answered(bool inRoom) {
    if (inRoom) return toState<WaitForFill>()->with([] { PlayState::Leave("Other player has left."); }, false);
    Log::Warning("FAILED TO JOIN ROOM!");
    m()->giveUp();
  }
};

class RoomMatchMaker::JoinExisting : public ParentState {
 public:
  void with(const std::string& name, std::function<void(bool)> afterReconnect) {
    connection().reconnect(name, later(this, [this, afterReconnect](bool inRoom) {
                             inRoom ? void(toState<PostSearch>()) : afterReconnect(false);
                           }));
  }
};

void RoomMatchMaker::describe(Class<RoomMatchMaker>& c) { c.operation("cancelSearch", &RoomMatchMaker::cancelSearch); }

RoomOptions RoomMatchMaker::DefaultRoomOptions() { return {.emptyLife = RoomConnectionManager::ClosedRoomLife}; }

RoomOptions RoomMatchMaker::SkillRoomOptions(int league) {
  return {.visible = true, .emptyLife = 1, .lobbyProperties = {{leagueProperty, league}}};
}

void RoomMatchMaker::create() {
  MonoStateMachine::create();
  toState<Idle>();
}

void RoomMatchMaker::start() {
  _art = SharedMatchSearch::Make(later(this, [this] { cancelSearch(); }));
}

void RoomMatchMaker::search(Action foundMatch, Action cancelled) {
  if (begin(std::move(foundMatch), std::move(cancelled))) toState<Search>();
}

void RoomMatchMaker::joinRoom(const std::string& name, Action foundMatch, Action cancelled) {
  Log::Debug("joining room " + name);
  if (begin(std::move(foundMatch), std::move(cancelled))) toState<JoinPrivate>()->with(name);
}

void RoomMatchMaker::reconnect(const std::string& name, std::function<void(bool)> afterReconnect,
                               Action cancelledSearch) {
  if (begin([afterReconnect] { afterReconnect(true); }, std::move(cancelledSearch)))
    toState<JoinExisting>()->with(name, afterReconnect);
}

void RoomMatchMaker::localMultiplayer(Action foundMatch, Action cancelled) {
  Log::Debug("Starting local multiplayer");
  if (begin(std::move(foundMatch), std::move(cancelled))) toState<LocalMultiplayer>();
}

bool RoomMatchMaker::begin(Action foundMatch, Action cancelled) {
  _foundMatch = std::move(foundMatch);
  _cancelCallback = std::move(cancelled);
  return !state<Cancelled>();
}

void RoomMatchMaker::cancelSearch() {
  if (state<Cancelled>() || node().need<MatchState>().started()) return;  // the overlay may still be fading
  toState<Cancelled>();
  // The overlay offers its button already while the device is still connecting.
  _cancelCallback ? _cancelCallback() : Game::reloadScene("contextMain");
}

void RoomMatchMaker::fillFailure() {
  Log::Debug("FILL FAILURE!");
  node().need<RoomConnectionManager>().connect(later(toState<Idle>().get(), [this](bool connected) {
    Log::Debug(trueOrFalse(connected));
    toState<Search>();
  }));
}

void RoomMatchMaker::giveUp() {
  toState<Idle>();
  PlayState::Leave(Localization::CONNECTION_ERROR);
}
