/*
 * Runs the connection to the room service as a state machine: signing in, joining a lobby,
 * finding, creating and leaving rooms, and coming back after a broken line. The public methods
 * check the current state and start the next one through its with(). The client's answers go to
 * answered() of the current state, which picks the state to follow and calls the stored callback.
 * The client is served from frame(), and its events go either to the socket queue or to
 * onRoomEvent. A successful connect has to come before any request for a lobby or a room.
 */
#include "match/rooms/RoomConnectionManager.h"

#include <algorithm>
#include <climits>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Random.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "main_screen/shell/SharedPanelPlay.h"
#include "match/events/SocketQueue.h"
#include "match/flow/MatchState.h"
#include "match/flow/PlayState.h"
#include "match_screen/opening/SharedLineNotice.h"
#include "server/commands/ServerBase.h"
#include "server/sign_in/PublishingSession.h"
#include "server/start/Config.h"

// In seconds. It also serves as the shortest wait after a broken line.
static constexpr float beforeAttempt = 0.1f;

// Asks on the main screen, where the way into a search begins.
static void offerToSearchAgain() {
  // The panel is looked up only when the player taps, because the scene is loaded anew in between;
  // without a panel the tap does nothing.
  auto retry = [] {
    if (auto* panel = Scene::First<SharedPanelPlay>()) panel->tapPlay();
  };
  Game::reloadScene("contextMain", [retry] {
    ModalConfirm::Make(localized(Localization::CONNECTION_ERROR), {}, retry, {},
                       localized("Retry"));
  });
}

// NotConnected, Connecting and Roomless lead to a line without a room; by the lobby or by name into
// a room. From InRoom a broken line leads to Disconnected and back, unless the room is gone.
class RoomConnectionManager::ParentState : public MonoState {
 public:
  // States that do not override this, such as Roomless and RoomLost, ignore the answers.
  virtual void answered(int /*operation*/, int /*returnCode*/) {}

 protected:
  void enterRoomOrNot(int returnCode, const Callback& callback);  // as the service has answered

  Ref<RoomConnectionManager> m() const { return machine<RoomConnectionManager>(); }
  RoomClient& client() const { return *m()->_client; }
};

class RoomConnectionManager::NotConnected : public ParentState {};
class RoomConnectionManager::Roomless : public ParentState {};

// Entered from Disconnected when the service says that the room is gone or lost.
class RoomConnectionManager::RoomLost : public ParentState {
 public:
  void enter(const Map&) override { m()->onRoomLost(); }
};

// Tries to sign in, and again after ever longer pauses.
class RoomConnectionManager::Attempting : public ParentState {
 protected:
  virtual const char* announcement() const = 0;
  virtual void giveUp() = 0;

  void attemptAfter(float seconds) {
    after(seconds, [this] { attempt(); });
  }

  void attempt() {
    // A line that is still up is dropped first, and the attempt starts over after a short wait, so
    // connect() is called only on a client that reports no connection.
    if (client().connected()) {
      client().disconnect();
      return attemptAfter(beforeAttempt);
    }
    Log::Debug(announcement());
    // Read anew for each attempt, because the session may have been renewed since the client was
    // made.
    client().renewSecret(PublishingEngine::CurrentSession->auth());
    if (!client().connect(m()->_region)) refused();
  }

  // The session may have run out since the last command, and the next one renews it.
  bool renewsSession(int returnCode) {
    // The flag is touched only on LoginRefused, so other answers do not use up the renewal. The
    // first such refusal returns true and leads to a new attempt; a second one returns false, and
    // the caller treats it as a failure.
    if (returnCode != RoomReturn::LoginRefused || std::exchange(_hasRenewed, true)) return false;
    ServerBase::CurrencySync{later(this, [this](const Held<ServerRequest>&) { attempt(); })};
    return true;
  }

  void refused() {
    // With 4 retries the pauses are 1, 2, 3 and 4 seconds, and the fifth refusal gives up. Where
    // more retries are allowed, the pause stays at 4 seconds from then on.
    if (++_tries > mostRetries())
      giveUp();
    else
      attemptAfter(float(std::min(_tries, longestPause)));
  }

  virtual int mostRetries() const { return longestPause; }

 private:
  static constexpr int longestPause = 4;  // seconds
  int _tries = 0;
  bool _hasRenewed = false;
};

class RoomConnectionManager::Connecting : public Attempting {
 public:
  void with(Callback callback) {
    _callback = std::move(callback);
    attempt();
  }

  void answered(int operation, int returnCode) override {
    // When renewsSession returns true, another attempt is already under way, so this answer must
    // not end the state.
    if (operation != RoomOperation::Authenticate || renewsSession(returnCode)) return;
    if (returnCode != RoomReturn::Ok) {
      // Only silence is worth another try here; any other refusal ends the attempts at once.
      if (returnCode == RoomReturn::NoAnswer)
        refused();
      else
        giveUp();
      return;
    }
    client().setMemberProperty("a", Game::Me->id());
    // The state changes before the callback runs, so the callback may already call createRoom,
    // reconnect or joinSpecialLobby, which look for Roomless.
    toState<Roomless>();
    _callback(true);
  }

 private:
  const char* announcement() const override { return "ATTEMPTING TO CONNECT"; }
  void giveUp() override {
    toState<NotConnected>();
    _callback(false);
  }

  Callback _callback;
};

class RoomConnectionManager::InRoom : public ParentState {
 public:
  void enter(const Map&) override {
    Log::Debug("IN ROOM!");
    // Kept in the machine because room() gives null once the line is broken, and Disconnected
    // needs the name to get back in.
    m()->_roomName = client().currentRoom()->name;
    m()->onConnectionStatusChanged.listen(this,
                                          [this](RoomClient::State state) { changed(state); });
  }

 private:
  void changed(RoomClient::State state);
};

// The new state is entered first, so the callback finds room() filled after a success and may ask
// for another room after a failure.
void RoomConnectionManager::ParentState::enterRoomOrNot(int returnCode, const Callback& callback) {
  const bool entered = returnCode == RoomReturn::Ok;
  if (entered)
    toState<InRoom>();
  else
    toState<Roomless>();
  callback(entered);
}

// Gets back into a room, however long the line is down: only the room knows whether it has waited.
class RoomConnectionManager::Rejoining : public Attempting {
 public:
  void answered(int operation, int returnCode) override {
    if (operation == RoomOperation::Leave) return;  // that was the line that has broken
    // Both codes say nothing about the room itself, so they lead to another attempt, which signs
    // in again before asking for the room.
    if (returnCode == RoomReturn::NoAnswer || returnCode == RoomReturn::Overloaded)
      return refused();
    // Stands before the split by operation, so a refused login is handled alike for the sign-in
    // and for the join.
    if (renewsSession(returnCode)) return;
    if (operation == RoomOperation::Authenticate) {
      // The room is asked for only after a good sign-in. A request that cannot be sent counts as a
      // failure too.
      if (returnCode != RoomReturn::Ok || !client().rejoinRoom(_roomName)) giveUp();
    } else if (operation == RoomOperation::Join) {
      // Set before roomAnswered, which may enter RoomLost and fire onRoomLost, so listeners can
      // already tell a lost match from a room that is merely gone.
      m()->_matchLost = returnCode == RoomReturn::RoomLost;
      roomAnswered(returnCode);
    }
  }

 protected:
  virtual void roomAnswered(int returnCode) = 0;

  const char* announcement() const override { return "ATTEMPTING TO RECONNECT"; }
  // In practice the count cannot reach this, so refusals alone do not end the attempts.
  int mostRetries() const override { return INT_MAX; }
  // Leaves the match with a message, unless it is over; then the player can stay with the results.
  void giveUp() override {
    toState<NotConnected>();
    if (!isOver()) PlayState::Leave(localized("Connection Lost"));
  }
  bool isOver() const { return node().need<MatchState>().over(); }  // its results need no room

  std::string _roomName;
};

class RoomConnectionManager::Disconnected : public Rejoining {
 public:
  void with(std::string roomName) {
    _roomName = std::move(roomName);
    // After a restart of the server all come back, and not all at once.
    attemptAfter(float(Random::App().real(beforeAttempt, 1)));
    // A break of less than 1.5 seconds passes without a notice.
    after(beforeNotice, [this] {
      if (!isOver()) _notice = SharedLineNotice::Make();
    });
    m()->onRoomDisconnect();
  }

  void frame() override {
    // The match may end while the line is down, and then the notice has no more use.
    if (_notice && isOver()) _notice->leave();
  }

  // Takes the notice away however this state ends: back in the room, room lost or given up.
  void exit() override {
    Rejoining::exit();
    if (_notice) _notice->leave();
  }

 private:
  void roomAnswered(int returnCode) override {
    if (returnCode == RoomReturn::RoomGone || returnCode == RoomReturn::RoomLost) {
      toState<RoomLost>();
    } else if (returnCode == RoomReturn::Ok) {
      // Back in InRoom before the event fires, so listeners can read the members through actors()
      // again.
      toState<InRoom>();
      m()->onRoomRejoined();
    } else {
      giveUp();
    }
  }

  static constexpr float beforeNotice = 1.5f;
  Ref<SharedLineNotice> _notice;
};

// For a match that was running when the app was ended.
class RoomConnectionManager::JoinRoom : public Rejoining {
 public:
  // Starts with the room itself, as reconnect() allows this state only from Roomless, where the
  // client is signed in. If the request cannot be sent, refused() starts the cycle of pause,
  // sign-in and join.
  void with(std::string roomName, Callback callback) {
    _roomName = std::move(roomName);
    _callback = std::move(callback);
    if (!client().rejoinRoom(_roomName)) refused();
  }

 private:
  void roomAnswered(int returnCode) override { enterRoomOrNot(returnCode, _callback); }

  Callback _callback;
};

void RoomConnectionManager::InRoom::changed(RoomClient::State state) {
  // Also holds while the room is being left, because LeavingRoom inherits enter() and with it this
  // listener.
  if (state == RoomClient::State::Disconnected) toState<Disconnected>()->with(m()->_roomName);
}

class RoomConnectionManager::InLobby : public ParentState {
 public:
  void with(std::string lobby) { _lobby = std::move(lobby); }

  void joinRandom(const std::string& filter, std::function<void(JoinRandomResult)> callback) {
    constexpr int players = 2;
    _callback = std::move(callback);
    client().joinRandom(_lobby, filter, players);
  }

  void answered(int operation, int returnCode) override {
    using enum JoinRandomResult;
    // A search that has found a room is answered twice: the room is entered with the second answer.
    bool accepted = returnCode == RoomReturn::Ok;
    // JoinRandom with Ok is only the first half, so it waits for Join. A failed JoinRandom ends as
    // NoRoom, a failed Join as JoinFail, and Join with Ok as Success. After a failure the state
    // stays InLobby, and another search can follow.
    bool isLast =
        operation == RoomOperation::Join || (operation == RoomOperation::JoinRandom && !accepted);
    if (!isLast || !_callback) return;
    if (accepted) toState<InRoom>();
    const auto failure = operation == RoomOperation::Join ? JoinFail : NoRoom;
    // Emptied before the call, so a new search started from inside the callback keeps its own
    // callback.
    std::exchange(_callback, nullptr)(accepted ? Success : failure);
  }

 private:
  std::string _lobby;
  std::function<void(JoinRandomResult)> _callback;
};

class RoomConnectionManager::JoiningSpecialLobby : public ParentState {
 public:
  void with(const std::string& lobby, Callback callback) {
    _lobby = lobby;
    _callback = std::move(callback);
    // Without a sent request there is no answer to wait for, so the player is taken to the main
    // screen and asked there.
    if (!client().joinLobby(lobby)) offerToSearchAgain();
  }

  void answered(int operation, int returnCode) override {
    if (operation != RoomOperation::JoinLobby) return;
    if (returnCode == RoomReturn::Ok)
      toState<InLobby>()->with(_lobby);
    else
      toState<Roomless>();
    _callback(returnCode == RoomReturn::Ok);
  }

 private:
  std::string _lobby;
  Callback _callback;
};

// Waits for the answer to a request for a room by its name.
class RoomConnectionManager::CreatingRoom : public ParentState {
 public:
  // The request has gone out before this state is entered, so its outcome is handed in. If it was
  // not sent, the callback gets false at once, and a new connect() is needed from NotConnected.
  void with(bool sent, Callback callback) {
    _callback = std::move(callback);
    if (sent) return;
    toState<NotConnected>();
    _callback(false);
  }

  void answered(int operation, int returnCode) override {
    if (operation == RoomOperation::Join || operation == RoomOperation::Create)
      enterRoomOrNot(returnCode, _callback);
  }

 private:
  Callback _callback;
};

// Still in the room until it has answered.
class RoomConnectionManager::LeavingRoom : public InRoom {
 public:
  void with(Action afterLeave) {
    Log::Debug("Leaving room");
    _afterLeave = std::move(afterLeave);
    client().leaveRoom();
  }

  void answered(int operation, int returnCode) override {
    if (operation != RoomOperation::Leave) return;
    // A refusal leads back to plain InRoom, and the stored action is not run.
    if (returnCode != RoomReturn::Ok) {
      toState<InRoom>();
      return;
    }
    toState<Roomless>();
    if (_afterLeave) _afterLeave();
  }

 private:
  Action _afterLeave;
};

void RoomConnectionManager::describe(Class<RoomConnectionManager>& c) {
  c.operation("forceDisconnect", &RoomConnectionManager::forceDisconnect);
}

void RoomConnectionManager::create() {
  MonoStateMachine::create();
  // A state is needed from the start, because the client's answers are passed on to the current
  // one.
  toState<NotConnected>();
}

void RoomConnectionManager::frame() {
  MonoStateMachine::frame();
  if (_client) _client->service();
  // hasSlept() measures from the previous frame, so it has to be asked before _lastFrame is
  // updated. The time moves along on each frame outside a room and stands still only in an
  // unbroken stay.
  if (!room() || hasSlept()) _backSince = Clock::App().real;
  _lastFrame = Clock::App().real;
}

void RoomConnectionManager::destroyed() {
  MonoStateMachine::destroyed();
  forceDisconnect();
}

void RoomConnectionManager::makeClient() {
  // Replaces just the first four letters, so "http" becomes "ws" and "https" becomes "wss".
  std::string address = Config::Address("rooms").replace(0, std::string_view("http").size(), "ws");
  _client = RoomClient::Make({address, SettingHelpers::settingString(Setting::RoomApplication),
                              Config::FullVersion(), Game::Me->id(),
                              PublishingEngine::CurrentSession->auth()});
  node().need<SocketQueue>().setClient(_client);
  _client->onEvent.listen(this, [this](const RoomEvent& event) { route(event); });
  _client->onEventRefused.listen(this, [this](const RoomEvent& event) { onEventRefused(event); });
  _client->onStateChanged.listen(
      this, [this](RoomClient::State state) { onConnectionStatusChanged(state); });
  _client->onOperationResponse.listen(this, [this](int operation, int returnCode) {
    // The state handles the answer first, so listeners of onOperationResponse find the machine
    // already in its new state.
    state<ParentState>()->answered(operation, returnCode);
    onOperationResponse(operation, returnCode);
  });
}

void RoomConnectionManager::route(const RoomEvent& event) {
  // Codes below the notices are the match's own events and go to the queue, but only in a room.
  // Notices, and anything that arrives outside a room, go to onRoomEvent.
  if (state<InRoom>() && event.code < RoomNotice::First)
    return node().need<SocketQueue>().add(event);
  onRoomEvent(event);
}

void RoomConnectionManager::connect(Callback callback) {
  // The region and the client are set up on the first call and kept for later ones.
  if (_region.empty()) _region = node().need<PlayState>().region();
  if (!_client) makeClient();
  toState<Connecting>()->with(std::move(callback));
}

void RoomConnectionManager::forceDisconnect() {
  if (_client) _client->disconnect();
}

void RoomConnectionManager::joinSpecialLobby(const std::string& lobby, Callback callback) {
  // Without a connection the player is asked to search again. From Roomless or a lobby the request
  // goes ahead, and in other states the call has no effect.
  if (state<NotConnected>()) return offerToSearchAgain();
  if (state<Roomless>() || state<InLobby>())
    toState<JoiningSpecialLobby>()->with(lobby, std::move(callback));
}

void RoomConnectionManager::joinRandom(const std::string& filter,
                                       std::function<void(JoinRandomResult)> callback) {
  if (auto* lobby = state<InLobby>()) lobby->joinRandom(filter, std::move(callback));
}

void RoomConnectionManager::createRoom(Callback callback, const std::string& name,
                                       const RoomOptions& options, const std::string& lobby,
                                       bool joinIfExists) {
  // The state is checked before the client is used, so a call at the wrong time reports false and
  // sends nothing.
  if (!state<Roomless>() && !state<InLobby>()) return callback(false);
  bool sent = _client->createRoom(name, options, lobby, joinIfExists);
  toState<CreatingRoom>()->with(sent, std::move(callback));
}

void RoomConnectionManager::reconnect(const std::string& name, Callback callback) {
  if (!state<Roomless>()) return callback(false);
  toState<JoinRoom>()->with(name, std::move(callback));
}

void RoomConnectionManager::leaveRoom(Action afterLeave) {
  // With a room the action waits for the service's answer; without one it runs right away.
  if (room()) return toState<LeavingRoom>()->with(std::move(afterLeave));
  toState<Roomless>();
  if (afterLeave) afterLeave();
}

void RoomConnectionManager::closeRoom() {
  if (room()) _client->changeRoom(false, false, ClosedRoomLife);
}

bool RoomConnectionManager::hasSlept() const { return Clock::App().real - _lastFrame > 2; }

bool RoomConnectionManager::hasCaughtUp() const {
  constexpr double longestDelivery = 3;
  // True after 3 seconds in the room without a long gap between frames. Back at 100, it turns true
  // at 103; a gap of 5 seconds on the way starts the count again. hasSlept() is asked here too,
  // because this may be called before frame() has noticed the gap.
  return room() && !hasSlept() && Clock::App().real - _backSince >= longestDelivery;
}

const Room* RoomConnectionManager::room() const {
  // Depends on the state and not on the client alone; LeavingRoom counts, as it derives from
  // InRoom.
  return state<InRoom>() ? _client->currentRoom() : nullptr;
}
bool RoomConnectionManager::roomLost() const { return state<RoomLost>(); }
const Room::Members* RoomConnectionManager::actors() const {
  return room() ? &room()->members : nullptr;
}

bool RoomConnectionManager::amMaster() const {
  if (!room()) return false;
  Log::Debug("Master ID: " + std::to_string(room()->master));
  Log::Debug("LocalPlayer ID: " + Game::Me->id());
  // Looked up with find because the master's number may not be among the members; the answer is
  // false then.
  auto master = room()->members.find(room()->master);
  return master != room()->members.end() && master->second->isMine;
}
