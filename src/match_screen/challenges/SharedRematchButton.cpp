/*
 * Settles a rematch by exchanging short commands with the opponent's device. make first acts on
 * what the message history already holds and then listens; from there heard and tapRematch move
 * the button through its states. Once both sides have asked, rematch compares the ids: one side
 * makes a room and sends REM_START, the other waits for that message and joins. A refusal, a wait
 * that is too long or a malformed room ends in the declined state. Tutorials use the same states
 * but lead to a local match.
 */
#include "match_screen/challenges/SharedRematchButton.h"

#include <algorithm>

#include "base/Log.h"
#include "core/assets/FactoryHelpers.h"
#include "core/helpers/RandomHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Button.h"
#include "match/flow/PlayState.h"
#include "match_screen/challenges/PrivateRoom.h"

// Two other times hang on it: a request is repeated after two thirds of it, and the player who
// does not make the room waits this long for word of it.
constexpr float requestLasts = 15;  // seconds; an older one no longer counts

// An id that is not a number counts as 0, which lies outside the ids that make treats as computer
// players.
static int64_t idAsNumber(const std::string& userId) { return Value(userId).toLong().value_or(0); }

// Asks again and again: the winner sees so much before his button comes that a single request would
// be too old by then.
struct SharedRematchButton::StateRequesting : MonoState {
  // The first request goes out at once. Without an answer in 60 seconds the button declines, which
  // also tells the opponent.
  void enter(const Map&) override {
    constexpr float patience = 60;  // his app may have ended
    ask();
    after(patience, [this] { machine<SharedRematchButton>()->decline(); });
  }
  void ask() {
    machine<SharedRematchButton>()->send("REM_REQ");
    // 15 * 2 / 3 gives 10 seconds, so a new request is sent 5 seconds before the last one lapses.
    after(requestLasts * 2 / 3, [this] { ask(); });
  }
};

struct SharedRematchButton::StateDeclined : MonoState {
  void enter(const Map&) override {
    machine<SharedRematchButton>()->_buttonRematch->setInteractable(false);
  }
};

void SharedRematchButton::describe(Class<SharedRematchButton>& c) {
  using T = SharedRematchButton;
  c.field("_buttonRematch", &T::_buttonRematch)
      .operation("make", &T::make)
      .operation("tapRematch", &T::tapRematch);
  c.operation("decline", &T::decline).operation("aiDecline", &T::aiDecline);
  c.operation("tutorialMode", &T::tutorialMode).operation("tutorialMode2", &T::tutorialMode2);
  c.global("TutorialMode", &T::TutorialMode).global("DeclineFrom2", &T::DeclineFrom2);
  c.states<StateIdle, StateRequesting, StateRequested, StateRematched, StateDeclined>();
}

Ref<SharedRematchButton> SharedRematchButton::Make(const std::string& opponent) {
  auto button = FactoryHelpers::create<SharedRematchButton>("shared/sharedRematchButton");
  button->make(opponent);
  return button;
}

void SharedRematchButton::make(const std::string& opponent) {
  // Set first, since heardLately and send both go by _opponent.
  _opponent = opponent;
  toState<StateIdle>();
  // The newest request or refusal of the last 15 seconds decides. Failing that, a refusal counts
  // for up to 60 seconds: one sent 40 seconds ago still disables the button, while a request of
  // that age is ignored.
  if (const auto* early = heardLately({"REM_REQ", "REM_DECLINE"}, requestLasts))
    heard(*early);
  else if (const auto* gone = heardLately({"REM_DECLINE"}, 60))
    heard(*gone);
  SocketManager::OnP2PMessage->listen(this, [this](const SocketManager::P2PMessage& message) {
    if (state<StateRequesting>()) Log::Debug(message.cmd + " from " + message.fromId);
    if (message.fromId == _opponent) heard(message);
  });

  // Who never answers: the computer's borrowed names, and the tutor of the first match.
  const int64_t id = idAsNumber(opponent);
  // Both ends count as computer players, so 300 and 400 decline as well. The random wait makes the
  // refusal come at a different moment from match to match.
  if (id >= 300 && id <= 400)
    after(float(RandomHelpers::Random(5, 10)), [this] { aiDecline(); });
  else if (id == 2 && DeclineFrom2)
    after(1, [this] { aiDecline(); });
}

const SocketManager::P2PMessage* SharedRematchButton::heardLately(
    std::initializer_list<std::string_view> commands, double seconds) const {
  for (const auto& message : SocketManager::P2PHistory()) {
    // Stopping at the first message that is too old relies on the history running from the newest
    // to the oldest. The first match is therefore also the latest one.
    if (message.age() >= seconds) break;
    if (message.fromId == _opponent && std::ranges::count(commands, message.cmd)) return &message;
  }
  return nullptr;
}

// What a command does depends on the state. A request turns idle into requested, but completes the
// agreement if this player has asked too; repeats that arrive in the requested state change
// nothing. REM_START counts only after the agreement, and only for the side that does not make the
// room.
void SharedRematchButton::heard(const SocketManager::P2PMessage& message) {
  if (_matched) return;
  if (state<StateDeclined>()) {  // whoever still asks has not heard of it
    if (message.cmd == "REM_REQ") send("REM_DECLINE");
    return;
  }
  if (message.cmd == "REM_DECLINE")
    toState<StateDeclined>();
  else if (message.cmd == "REM_REQ" && state<StateIdle>())
    toState<StateRequested>();
  else if (message.cmd == "REM_REQ" && state<StateRequesting>())
    rematch();
  else if (message.cmd == "REM_START" && state<StateRematched>() && !makesTheRoom())
    join(message);
}

void SharedRematchButton::send(const std::string& command, Map fields) const {
  SocketManager::P2PSendMessage(_opponent, command, std::move(fields));
}

void SharedRematchButton::tapRematch() {
  if (state<StateIdle>()) {
    toState<StateRequesting>();
  } else if (state<StateRequested>() && _tutorialOpponent) {
    auto computer = OstrandAuthorityServer::Singleton().get<User>(_tutorialOpponent);
    PlayState::LocalMultiplayerSettings = LocalMultiplayerSettings(Game::Me, true, computer, false);
    Game::reloadScene("contextPlay");
  } else if (state<StateRequested>()) {
    send("REM_REQ");
    rematch();
  }
}

bool SharedRematchButton::makesTheRoom() const {
  // Both devices compare the same two ids from opposite sides. With 120 and 450, the device of 120
  // gets true and that of 450 gets false, so one room is made without any further talk.
  return idAsNumber(Game::Me->id()) < idAsNumber(_opponent);
}

// The request goes out once more: the other button may have been made after the first one.
void SharedRematchButton::rematch() {
  // The timers below are bound to this state object and not to the button, as they make sense only
  // while the agreement stands.
  MonoState* agreed = toState<StateRematched>().get();
  send("REM_REQ");
  // The maker waits a second, which gives the other side time to reach the rematched state, where
  // it accepts REM_START. If the message came sooner all the same, the other side finds it in the
  // history of the last 10 seconds.
  if (makesTheRoom())
    after(1, later(agreed, [this] { initializeRoom(); }));
  else if (const auto* start = heardLately({"REM_START"}, 10))
    join(*start);
  else  // his word may be lost, or his app ended
    after(requestLasts, later(agreed, [this] {
            if (!_matched) decline();
          }));
}

// A player who has tapped another way out in this very frame stays out.
void SharedRematchButton::initializeRoom() {
  if (node().dying()) return;
  const PrivateRoom room = PrivateRoom::Make();
  // Set before the scene is reloaded: the reload takes this button away, and destroyed would
  // otherwise send a refusal for a match that is starting.
  _matched = true;
  room.enter(_opponent);
  send("REM_START", {{"roomName", room.name}, {"region", room.region}});
}

void SharedRematchButton::join(const SocketManager::P2PMessage& start) {
  const auto room = PrivateRoom::Read(start.msg["roomName"], start.msg["region"]);
  // The room comes from another device, so it is checked before anything is loaded. A malformed
  // one ends the rematch for this side.
  if (!room) return decline();
  _matched = true;
  room->enter(_opponent);
}

void SharedRematchButton::decline() {
  toState<StateDeclined>();
  send("REM_DECLINE");
}

void SharedRematchButton::aiDecline() { toState<StateDeclined>(); }

void SharedRematchButton::TutorialMode() {
  if (auto* button = Scene::First<SharedRematchButton>()) button->tutorialMode();
}

void SharedRematchButton::offerLocalMatch(int computer) {
  _tutorialOpponent = computer;
  // StateDeclined switches the button off and no other state switches it on again, so an offer
  // that follows a refusal has to do it here.
  _buttonRematch->setInteractable(true);
  toState<StateRequested>();
}

void SharedRematchButton::destroyed() {
  // Tells an opponent who may still be waiting. The opponent is empty if make has not run, and
  // then there is nobody to tell.
  if (!_matched && !_opponent.empty()) send("REM_DECLINE");
  MonoStateMachine::destroyed();
}
