#include "match/rooms/RoomMatchMaker.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Log.h"
#include "core/dialogs/ModalConfirm.h"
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
#include "match_screen/challenges/PrivateRoom.h"
#include "match_screen/opening/SharedMatchSearch.h"
#include "server/commands/Server.h"
#include "server/socket/SocketManager.h"

static constexpr const char *skillLobby = "skillLobby", *leagueProperty = "C0";

static std::string newRoomName() { return RandomHelpers::RandomString(32); }
static std::string trueOrFalse(bool value) { return value ? "True" : "False"; }

// The states of a search: Search looks for a room and opens one when there is none; WaitForFill
// waits in it. PostSearch closes it, and MatchMade prepares the match. Who agreed on a room comes
// by JoinPrivate and WaitForFriend, who was in a match by JoinExisting; against the computer
// LocalMultiplayer makes a room for one.

class RoomMatchMaker::ParentState : public MonoState {
 protected:
  Ref<RoomMatchMaker> m() const { return machine<RoomMatchMaker>(); }
  RoomConnectionManager& connection() const { return node().need<RoomConnectionManager>(); }
};

class RoomMatchMaker::Idle : public MonoState {};
class RoomMatchMaker::Cancelled : public MonoState {};

class RoomMatchMaker::MatchMade : public ParentState {
 public:
  void enter(const Map&) override {
    m()->_art->found(later(this, [this] { oneDone(); }));
    // The answer to a rejoin comes before the room's events, and the replay needs them all.
    node().need<LocalPlayerManager>().loadPlayers(inNextFrame([this] {
      node().need<SocketQueue>().runSync(inNextFrame([this] {
        node().need<HumanInterfaceManager>().createEverything();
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
    connection().closeRoom();  // both do: the other's line may have broken just now
    node().need<SocketQueue>().startAccepting();
    toState<MatchMade>();
  }
};

class RoomMatchMaker::LocalMultiplayer : public ParentState {
 public:
  void enter(const Map&) override {
    RoomOptions options = DefaultRoomOptions();
    options.mostMembers = 1;
    connection().createRoom(later(this, [this](bool inRoom) { entered(inRoom); }), newRoomName(),
                            options, RoomClient::DefaultLobby, false);
  }

 private:
  void entered(bool inRoom) {
    if (inRoom)
      toState<PostSearch>();
    else
      m()->giveUp();
  }
};

// Until somebody has come, and is still there.
class RoomMatchMaker::WaitForFill : public ParentState {
 public:
  void enter(const Map&) override {
    connection().onRoomLost.listen(this, [this] { nobodyComes(); });
    connection().onOperationResponse.listen(this, [this](int, int) { checkRoom(); });
    connection().onRoomEvent.listen(this, [this](const RoomEvent&) { checkRoom(); });
    beginWaiting();
    checkRoom();
  }

 protected:
  virtual void beginWaiting() {
    constexpr float untilAnswered = 1.5f;
    const float rest = std::max(untilAnswered, patienceLeft());
    askForProspects();
    // Somebody may have come home, or signed in, meanwhile.
    after(rest - untilAnswered, [this] { askForProspects(); });
    after(rest, [this] { searched(); });
  }
  virtual void nobodyComes() { m()->fillFailure(); }  // into this room

 private:
  void checkRoom() {
    const Room::Members* members = connection().actors();
    if (_leaving || !members || members->size() < 2) return;
    bool allThere =
        std::ranges::none_of(*members, [](const auto& member) { return member.second->inactive; });
    Log::Debug("All connected " + trueOrFalse(allThere));
    if (allThere) {
      toState<PostSearch>();
    } else {
      connection().closeRoom();
      nobodyComes();
    }
  }

  float patienceLeft() const {
    const int seconds = SettingHelpers::settingInt(Setting::SearchSeconds) +
                        _prospects["longer"].toInt().value_or(0);
    return std::max(0.0f, float(seconds) - m()->searched());
  }

  void askForProspects() {
    Server::SearchProspects(later(this, [this](const auto& reply) {
      if (reply->code() == 1) _prospects = reply->parsed();
    }));
  }

  // While somebody is about who could still press Play, the computer leaves him the seat a little
  // longer. The last moment, too, may have brought somebody, and the news is on its way.
  void searched() {
    constexpr float lastLook = 1;
    after(patienceLeft(), [this] {
      connection().closeRoom();
      after(lastLook, [this] { takeComputer(); });
    });
  }

  void takeComputer() {
    _leaving = true;
    connection().connect(later(this, [this](bool connected) {
      if (connected)
        seatComputer();
      else
        m()->giveUp();
    }));
  }

  void seatComputer() {
    constexpr int firstComputer = 300, computers = 100;
    const int anyone = RandomHelpers::Random(firstComputer, firstComputer + computers);
    const int equal = _prospects["computer"].toInt().value_or(anyone);  // of about as many trophies
    auto computer = OstrandAuthorityServer::Singleton().get<User>(std::to_string(equal));
    node().need<PlayState>().switchToLocalMultiplayer({Game::Me.get(), true, computer, false});
    toState<LocalMultiplayer>();
  }

  Value _prospects;  // what the server knows of possible opponents
  bool _leaving = false;
};

// A friend has agreed on this match, but his app may be gone, or he has changed his mind since.
class RoomMatchMaker::WaitForFriend : public WaitForFill {
 public:
  void enter(const Map& parameters) override {
    const std::string& friendId = node().need<PlayState>().friendId();
    const auto& heard = SocketManager::P2PHistory();
    // Who has not accepted may still decline a challenge that has crossed his own.
    const bool hasAccepted = std::ranges::any_of(heard, [&](const auto& message) {
      return message.fromId == friendId && message.cmd == "P2PAccept" && message.age() < Patience;
    });
    auto concernsUs = [friendId, hasAccepted](const SocketManager::P2PMessage& message) {
      return message.fromId == friendId && (hasAccepted || message.cmd != "P2PDecline");
    };
    SocketManager::OnP2PMessage->listen(
        this, [this, concernsUs](const SocketManager::P2PMessage& message) {
          if (concernsUs(message) && PrivateRoom::IsFarewell(message.cmd)) nobodyComes();
        });
    const auto last = std::ranges::find_if(heard, concernsUs);
    const bool farewell =
        last != heard.end() && last->age() < Patience && PrivateRoom::IsFarewell(last->cmd);
    if (farewell) return nobodyComes();
    WaitForFill::enter(parameters);
  }

 private:
  static constexpr float Patience = 20;
  void beginWaiting() override {
    after(Patience, [this] { nobodyComes(); });
  }
  void nobodyComes() override {
    m()->sayFarewell();
    toState<Idle>();
    PlayState::Leave(localized("Other player has left."));
  }
};

// Looks in the own league first, then in ever more around it. When all are empty it opens a room
// for others to find. After long it does neither, and the computer comes.
class RoomMatchMaker::Search : public ParentState {
 public:
  void enter(const Map&) override {
    // Else rivals who come and go could keep him for ever.
    constexpr float longestSearch = 20;
    if (m()->searched() > longestSearch) return waitForFill();
    connection().onConnectionStatusChanged.listen(this, [this](RoomClient::State state) {
      if (state == RoomClient::State::Disconnected) m()->fillFailure();
    });
    newSearch();
  }

 private:
  void newSearch() {
    Log::Debug("new search...");
    _league = _leagueFloor = _leagueCeil = Game::Me->eloTier()->id();
    _maxLeague = TypeSelect::Select("elo_tiers")
                     ->where("group_id", "=", 1)
                     ->sort("min_count", true)
                     .at(0)
                     ->id();
    connection().joinSpecialLobby(
        skillLobby, later(this, [this](bool joined) {
          if (joined) return tryJoin();
          PlayState::LeftInDoubt = true;  // a match runs on another device: the main screen asks
          Game::reloadScene("contextMain");
        }));
  }

  std::string filter() const {
    return leagueProperty + (" BETWEEN " + std::to_string(_leagueFloor)) + " AND " +
           std::to_string(_leagueCeil);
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
    // Or two who search at the same moment would each wait in a room of their own.
    options.unlessFound = filter();
    // Without a room nobody can come, but the computer still does.
    connection().createRoom(later(this, [this](bool) { waitForFill(); }), newRoomName(), options,
                            skillLobby, false);
  }

  void waitForFill() { toState<WaitForFill>(); }

  int _league = 0, _leagueFloor = 0, _leagueCeil = 0, _maxLeague = 0;
};

class RoomMatchMaker::JoinPrivate : public ParentState {
 public:
  void with(const std::string& name) {
    connection().createRoom(later(this, [this](bool inRoom) { answered(inRoom); }), name,
                            DefaultRoomOptions(), RoomClient::DefaultLobby, true);
  }

 private:
  void answered(bool inRoom) {
    if (inRoom) {
      toState<WaitForFriend>();
    } else {
      Log::Warning("FAILED TO JOIN ROOM!");
      PlayState::LeftInDoubt = true;  // it may have begun on another device
      m()->giveUp();
    }
  }
};

class RoomMatchMaker::JoinExisting : public ParentState {
 public:
  void with(const std::string& name, std::function<void(bool)> afterReconnect) {
    connection().reconnect(name, later(this, [this, afterReconnect](bool inRoom) {
                             if (inRoom)
                               toState<PostSearch>();
                             else
                               afterReconnect(false);
                           }));
  }
};

void RoomMatchMaker::describe(Class<RoomMatchMaker>& c) {
  c.operation("cancelSearch", &RoomMatchMaker::cancelSearch);
}

RoomOptions RoomMatchMaker::DefaultRoomOptions() {
  return {.emptyLife = RoomConnectionManager::ClosedRoomLife};
}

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

float RoomMatchMaker::searched() const { return float(Clock::App().real - _searchingSince); }

void RoomMatchMaker::search(Action foundMatch, Action cancelled) {
  _searchingSince = Clock::App().real - node().need<PlayState>().searchedBefore();
  if (begin(std::move(foundMatch), std::move(cancelled))) toState<Search>();
}

void RoomMatchMaker::joinRoom(const std::string& name, Action foundMatch, Action cancelled) {
  Log::Debug("joining room " + name);
  if (begin(std::move(foundMatch), std::move(cancelled))) toState<JoinPrivate>()->with(name);
}

void RoomMatchMaker::announceReturn() {
  _returns = true;
  _art->announceReturn();
}

void RoomMatchMaker::reconnect(const std::string& name, std::function<void(bool)> afterReconnect) {
  if (begin([afterReconnect] { afterReconnect(true); }, {}))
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
  const bool tooLate = node().need<MatchState>().started();  // the overlay may still be fading
  if (state<Cancelled>() || tooLate) return;
  if (_returns)
    askToGiveUp();
  else
    leave();
}

void RoomMatchMaker::leave() {
  // The other device may begin at any moment, and only the room can tell whether it has. Without a
  // line to it the main screen asks the server later.
  auto& connection = node().need<RoomConnectionManager>();
  if (state<MatchMade>() && connection.actors())
    return connection.leaveRoom(later(this, [this] { cancel(); }));
  PlayState::LeftInDoubt = state<MatchMade>();
  cancel();
}

void RoomMatchMaker::cancel() {
  sayFarewell();
  toState<Cancelled>();
  // The overlay offers its button already while the device is still connecting.
  if (_cancelCallback)
    _cancelCallback();
  else
    Game::reloadScene("contextMain");
}

// A friend who has agreed on this match need not wait.
void RoomMatchMaker::sayFarewell() const {
  const std::string& friendId = node().need<PlayState>().friendId();
  if (!friendId.empty()) SocketManager::P2PSendMessage(friendId, PrivateRoom::Farewell);
}

void RoomMatchMaker::askToGiveUp() {
  auto giveUp = later(this, [this] {
    if (node().need<MatchState>().started()) return;
    toState<Cancelled>();
    node().need<PlayState>().giveUpMatch();
  });
  auto question = PlayState::AskToGiveUp(giveUp, localized("Play on"));
  node().need<LocalPlayerManager>().onPlayersReady.listen(question.get(),
                                                          [question] { question->close(); });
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
  PlayState::Leave(localized(Localization::CONNECTION_ERROR));
}
