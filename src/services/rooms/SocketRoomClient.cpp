// The client of our own room service, over a websocket. backend/rooms/README.md tells the messages.
#include <algorithm>
#include <deque>

#include "base/Clock.h"
#include "base/Json.h"
#include "base/Log.h"
#include "engine/net/WebSocket.h"
#include "services/rooms/RoomClient.h"

namespace {
// Counted from connect() on the app's clock, and it covers opening the socket as well as the
// answer to the sign-in.
constexpr double longestSignIn = 10;

template <class T>
Map asMap(const std::map<std::string, T>& entries) {
  Map map;
  for (const auto& [name, value] : entries) map.set(name, value);
  return map;
}

// connect() only opens the socket; the rest is driven by service(), which signs in once the line
// is open and passes each message to received(). The line and the room have separate lives: a
// broken line ends the state but keeps the room, its members and the unconfirmed events, so that
// entering the same room again can go on from there.
class SocketRoomClient : public RoomClient {
 public:
  explicit SocketRoomClient(Login login) : _login(std::move(login)) {}

  void service() override {
    // The socket is tested on each round because a listener called from here may have used
    // disconnect().
    while (_socket) {
      auto event = _socket->next();
      if (!event) break;
      if (event->kind == SocketEvent::Kind::Opened) signIn();
      if (event->kind == SocketEvent::Kind::Text) received(Json::ReadOrNone(event->bytes));
      if (event->kind == SocketEvent::Kind::Closed) _socket = nullptr;
    }
    if (_state == State::Connecting && Clock::App().now > _signInBy) _socket = nullptr;
    // A closed line, a late sign-in and disconnect() all end up here by clearing the socket. The
    // new state keeps it from being reported twice.
    if (!_socket && _state != State::Disconnected) lineEnded();
  }

  bool connect(const std::string& region) override {
    // After disconnect() this stays false until service() has reported the state Disconnected.
    if (_state != State::Disconnected || region.empty()) return false;
    _region = region;
    _socket = std::make_unique<WebSocket>(_login.address);
    _state = State::Connecting;
    // Set already here, before anything is sent, so that a line that never opens is still
    // answered, with NoAnswer.
    _awaited = RoomOperation::Authenticate;
    _signInBy = Clock::App().now + longestSignIn;
    return true;
  }

  void renewSecret(std::string secret) override { _login.secret = std::move(secret); }

  void disconnect() override {
    _socket = nullptr;
    // Who hangs up gets no answer to the operation under way, only the change of state at the next
    // service().
    _awaited = 0;
  }

  bool connected() const override { return _state != State::Disconnected; }
  void setMemberProperty(const std::string& name, const std::string& value) override {
    // Only kept here; joinRandom() and createRoom() send all properties along. A rejoin does not
    // send them.
    _properties[name] = value;
  }

  bool joinLobby(const std::string& lobby) override {
    return ask(RoomOperation::JoinLobby, {{"lobby", lobby}});
  }

  bool joinRandom(const std::string& lobby, const std::string& filter, int mostMembers) override {
    return ask(RoomOperation::JoinRandom, {{"lobby", lobby},
                                           {"filter", filter},
                                           {"mostMembers", mostMembers},
                                           {"properties", asMap(_properties)}});
  }

  bool createRoom(const std::string& name, const RoomOptions& options, const std::string& lobby,
                  bool joinIfExists) override {
    Map told{{"mostMembers", options.mostMembers},
             {"visible", options.visible},
             {"open", options.open},
             {"emptyLife", options.emptyLife},
             {"unlessFound", options.unlessFound},
             {"lobbyProperties", asMap(options.lobbyProperties)}};
    return ask(joinIfExists ? RoomOperation::Join : RoomOperation::Create,
               {{"name", name},
                {"lobby", lobby},
                {"options", std::move(told)},
                {"properties", asMap(_properties)}});
  }

  // Two devices of one player would otherwise take the seat from each other for ever.
  bool rejoinRoom(const std::string& name) override {
    const bool returns = name == _room.name;  // by itself, after a broken line
    return !_replaced && ask(RoomOperation::Join, {{"name", name}, {"returns", returns}});
  }

  bool leaveRoom() override { return currentRoom() && ask(RoomOperation::Leave, {}); }
  const Room* currentRoom() const override { return _state == State::Joined ? &_room : nullptr; }

  bool changeRoom(bool open, bool visible, int emptyLife) override {
    return currentRoom() && send(RoomOperation::SetProperties,
                                 {{"open", open}, {"visible", visible}, {"emptyLife", emptyLife}});
  }

  void raiseEvent(uint8_t code, const RoomValue& data, Receivers receivers) override {
    // The event is queued before it is sent. Raised while the line is broken, it waits for
    // entered() to send it when the same room is entered again.
    _unconfirmed.push_back({{"number", ++_raised},
                            {"code", int(code)},
                            {"data", data.pack()},
                            {"toAll", receivers == Receivers::All}});
    if (currentRoom()) send(RoomOperation::RaiseEvent, _unconfirmed.back());
  }

 private:
  bool send(int operation, Map request) {
    if (!_socket || !_socket->open()) return false;
    request.set("op", operation);
    _socket->send(Json::Write(std::move(request)), Frame::Text);
    return true;
  }

  // When the line has just broken, the answer is NoAnswer, as if that had happened a moment later.
  bool ask(int operation, Map request) {
    // While the sign-in runs, the awaited operation is Authenticate, and no other may take its
    // place.
    if (!_socket || _state == State::Connecting) return false;
    _awaited = operation;
    send(operation, std::move(request));
    return true;
  }

  void signIn() {
    send(RoomOperation::Authenticate, {{"user", _login.userId},
                                       {"secret", _login.secret},
                                       {"app", _login.appId},
                                       {"version", _login.appVersion},
                                       {"region", _region}});
  }

  void setState(State state) {
    _state = state;
    onStateChanged(state);
  }

  void lineEnded() {
    // Cleared before the listeners are called, as one of them may call connect() at once and set a
    // new awaited operation.
    int unanswered = std::exchange(_awaited, 0);
    setState(State::Disconnected);
    if (unanswered) onOperationResponse(unanswered, RoomReturn::NoAnswer);
  }

  // One message may carry several of these parts, and their order matters: the room is brought up
  // to date first, then the answer is raised, and the events come last, so listeners find the room
  // they speak of.
  void received(const Value& message) {
    // Nothing takes this back, so this client refuses each later rejoinRoom().
    if (message["replaced"] == true) _replaced = true;
    if (message["me"].isNumber())
      entered(message);
    else if (message["room"].isMap())
      takeMembers(message["room"]);
    // A message without a confirmation counts as 0. Events are numbered from 1, so nothing is
    // forgotten then.
    forgetUpTo(message["confirmed"].toLong().value_or(0));
    if (message["refused"].isNumber()) refused(message["refused"]);
    if (int operation = message["op"].toInt().value_or(0))
      answered(operation, message["return"].toInt().value_or(RoomReturn::NoAnswer));
    for (const Value& event : message["events"].list())
      if (_socket) deliver(event);
  }

  void entered(const Value& message) {
    int64_t confirmed = message["confirmed"].toLong().value_or(0);
    // Another room starts afresh: old events must not reach it, and its numbers begin again. In
    // the same room all this is kept.
    if (std::string name(message["room"]["name"].text()); name != _room.name) {
      _room = {name};
      _members.clear();
      _unconfirmed.clear();
      _raised = 0;
    }
    // A client started anew counts from 0 while the service may have confirmed 7 of its events.
    // The next must be number 8, since a lower one would be taken as confirmed already. If 9 were
    // raised here, 9 stays, and 8 and 9 are sent again below.
    _raised = std::max(_raised, confirmed);
    // Must be set before takeMembers(), which compares each number with it to find the own member.
    _me = message["me"].toInt().value_or(0);
    takeMembers(message["room"]);
    forgetUpTo(confirmed);
    for (const Map& event : _unconfirmed) send(RoomOperation::RaiseEvent, event);
    // Comes after the resending, so that what a listener raises on joining follows the older
    // events.
    setState(State::Joined);
  }

  void takeMembers(const Value& room) {
    _room.master = room["master"].toInt().value_or(0);
    for (const Value& told : room["members"].list()) {
      int number = told["number"].toInt().value_or(0);
      // A known member is overwritten in place, which keeps its address. The assignment also
      // empties its properties, so names that are no longer told disappear. Members the message
      // does not mention stay as they were.
      auto& member = _members[number];
      if (!member) _room.members[number] = member = std::make_shared<RoomMember>();
      *member = {number,
                 number == _me,
                 std::string(told["user"].text()),
                 told["inactive"] == true,
                 told["awaySince"].toLong().value_or(0),
                 told["awayUntil"].toLong().value_or(0)};
      for (auto [name, value] : told["properties"].map())
        member->properties[std::string(name)] = value.text();
    }
  }

  void forgetUpTo(int64_t number) {
    // The numbers rise from front to back, so the first one above the limit ends the search.
    while (!_unconfirmed.empty() && _unconfirmed.front()["number"].toLong() <= number)
      _unconfirmed.pop_front();
  }

  void refused(const Value& number) {
    auto found = std::ranges::find_if(_unconfirmed,
                                      [&](const Map& event) { return event["number"] == number; });
    if (found == _unconfirmed.end()) return;
    // Taken out of the queue before anybody is told, so it is not sent again on a rejoin, and a
    // listener may raise new events without disturbing the search result.
    const Map event = std::move(*found);
    _unconfirmed.erase(found);
    const int code = event["code"].toInt().value_or(0);
    Log::Warning("The room has refused event " + std::to_string(code));
    // The data was made by pack() in raiseEvent(), so unpacking it gives a value.
    onEventRefused({uint8_t(code), RoomValue::Unpack(event["data"]).value(), _me});
  }

  void answered(int operation, int returnCode) {
    bool accepted = returnCode == RoomReturn::Ok;
    // An accepted JoinRandom is followed by the answer to a Join. Awaiting that one means a line
    // that breaks in between is still answered.
    _awaited = accepted && operation == RoomOperation::JoinRandom ? int(RoomOperation::Join) : 0;
    // Joined is not set here but in entered(). A refused sign-in leaves the state at Connecting,
    // and the line ends at the latest when its time is up, without a second answer.
    if (accepted && (operation == RoomOperation::Authenticate || operation == RoomOperation::Leave))
      setState(State::Connected);
    onOperationResponse(operation, returnCode);
  }

  void deliver(const Value& event) {
    // An event is a list of code, sender and data: [5, 2, {"byte": 1}] is code 5 from member 2
    // with the byte 1.
    auto data = RoomValue::Unpack(event.at(2));
    if (!data) return Log::Warning("A room event of no known form");
    onEvent({uint8_t(event.at(0).toInt().value_or(0)), std::move(*data),
             event.at(1).toInt().value_or(0)});
  }

  Login _login;
  std::string _region;
  std::map<std::string, std::string> _properties;

  std::unique_ptr<WebSocket> _socket;
  State _state = State::Disconnected;
  int _awaited = 0;  // the operation whose answer is still to come
  double _signInBy = 0;
  bool _replaced = false;

  // Of the room entered last; they outlast the line.
  Room _room;
  // The same objects as in _room.members, which shows them as const; here they can be written.
  std::map<int, std::shared_ptr<RoomMember>> _members;
  int _me = 0;
  // The highest number given to an own event in this room.
  int64_t _raised = 0;
  std::deque<Map> _unconfirmed;
};
}  // namespace

std::shared_ptr<RoomClient> RoomClient::Make(Login login) {
  return std::make_shared<SocketRoomClient>(std::move(login));
}
