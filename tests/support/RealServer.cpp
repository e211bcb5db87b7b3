/*
 * Runs the real backend inside the test and takes the place of the app's network. connect() puts
 * its own functions where the app sends commands, fetches downloads and dials sockets. The server
 * handles a command at once, but its reply waits in a queue. step() hands out the replies that are
 * due, carries what was said on sockets, and runs the regular jobs. A Trouble spoils a request on
 * either side of the server's work.
 */
#include "support/RealServer.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Json.h"
#include "engine/net/SocketConnection.h"
#include "engine/net/Web.h"
#include "server/start/Config.h"
#include "server/transport/RequestMaker.h"

static const std::string nowhere = "http://127.0.0.1:9";

static std::string pathOf(std::string_view address) {
  size_t from = std::min(address.find('/', address.find("://") + 3), address.size());
  return std::string(address.substr(from, address.find('?') - from));
}

static List commandsIn(const Map& fields) {
  if (fields["c"] != "Batch") return List{Value(fields)};
  return Json::ReadOrNone(fields["batches"].text()).list();
}

static std::string refusalOf(const Map& fields) {
  // The refusal takes the shape of the request: a batch of three commands gets a list of three
  // codes, a single command gets one.
  Value refused = Map{{"code", -1}};
  return Json::Write(fields["c"] == "Batch"
                         ? Map{{"batches", List(commandsIn(fields).size(), refused)}}
                         : refused);
}

// A websocket with both its ends. What the app says waits for the server's next step.
class RealServer::Line : public WebSocket::Connection {
 public:
  Line(backend::SocketService* service, std::string address)
      : _service(service), _address(std::move(address)) {
    // Without a service the app hears of an error and then of the closing. Such a line counts as
    // ended, and the next step removes it.
    if (!service) raise(SocketEvent::Kind::Error, "No connection");
    raise(service ? SocketEvent::Kind::Opened : SocketEvent::Kind::Closed);
    isOpen = service != nullptr;
  }
  void send(std::string bytes, Frame) override { _said.push_back(std::move(bytes)); }
  void close() override { isOpen = false; }
  void drop() override { close(); }

  bool ended() const { return !_service; }
  void step() {
    // Taking the queue away first leaves whatever the app says during the loop for the next step.
    // Once the server has closed its end, the remaining messages are dropped.
    for (const std::string& message : std::exchange(_said, {}))
      if (_service && !_far.isClosing) _service->received(_far, message);
    // Comes after the messages, so what the app said before it closed still arrives.
    if (!isOpen || _far.isClosing) end();
  }
  void end() {
    if (!_service) return;
    isOpen = false;
    // Set before the service is told, so that nothing it sends in closed() reaches the app. The
    // service pointer is cleared before that call too, which makes a second end() return at once.
    _far.isClosing = true;
    raise(SocketEvent::Kind::Closed);
    std::exchange(_service, nullptr)->closed(_far);
  }

 private:
  struct FarEnd : backend::Socket {
    explicit FarEnd(Line& line) : line(line) {}
    void send(std::string text) override {
      if (!isClosing) line.raise(SocketEvent::Kind::Text, std::move(text));
    }
    void close() override { isClosing = true; }
    std::string address() const override { return line._address; }
    Line& line;
    bool isClosing = false;
  };

  backend::SocketService* _service;
  const std::string _address;
  FarEnd _far{*this};
  std::vector<std::string> _said;
};

RealServer::RealServer(Files::Path folder) : _folder(std::move(folder)) {
  Files::MakeFolder(_folder);
}

RealServer::~RealServer() { cutSockets(); }

void RealServer::start() {
  Files::Path ofApp = Files::Data();
  // The data folder is one setting for the whole process. It points to the server's folder only
  // while the services are made, and goes back to the app's afterwards.
  Files::UseData(_folder);
  _services = std::make_unique<backend::Services>(nowhere);
  Files::UseData(ofApp);
  world().database.run("PRAGMA synchronous = OFF");
  world().aside = [](const Action&, const Action& then) {
    then();
  };  // tests do not wait for the disk
  // Due at 0, so every regular job runs in the step that follows.
  _regularsDue.assign(_services->regulars.size(), 0);
  step();
}

void RealServer::restart() {
  cutSockets();
  // The old services must be gone before start() makes new ones, or both would have the same
  // folder open for a while.
  _services = nullptr;
  start();
}

void RealServer::loseRooms() {
  cutSockets();
  _services = nullptr;
  Files::Remove(_folder / "rooms");
  start();
}

void RealServer::connect() {
  _later.clear();  // those were for an app that is gone
  if (!_services) start();
  Config::UseServer(_folder / "server.json");
  RequestMaker::Carrier = [this](const std::string& url, const Map& fields,
                                 const RequestMaker::Files& files, const std::string& id,
                                 RequestMaker::Done done) {
    Trouble what = note(fields);
    // Another attempt at what has been done is never refused: the server keeps its answer.
    if (what == Trouble::Refusal && _done.contains(id)) what = Trouble::None;
    // The server does the work and only its answer is lost. The id is remembered, so that the
    // retry reaches the server.
    if (what == Trouble::LostAnswer) _done.insert(id);
    const bool refused = what == Trouble::Refusal || what == Trouble::LateRefusal;
    const bool late = what == Trouble::Delay || what == Trouble::LateRefusal;
    WebReply reply{true, 200, "", refused ? refusalOf(fields) : ""};
    // With Delay the server acts now and the app hears of it three seconds later. With LateRefusal
    // the server is never asked. An empty answer, as after LostRequest, becomes a failed
    // connection below.
    if (!refused && what != Trouble::LostRequest)
      reply.bytes = answer(url, {fields, files.empty() ? "" : files.front().second, id});
    if (reply.bytes.empty() || what == Trouble::LostAnswer) reply = {false, 0, "No connection", ""};
    // Even a prompt reply goes through the queue, so `done` does not run before the app's call has
    // returned.
    _later.push_back({Clock::App().utc + (late ? 3 : 0), [done, reply] { done(reply); }});
  };
  Web::Source = [this](const std::string& address) {
    auto file = reachable ? world().downloads.get(pathOf(address)) : std::nullopt;
    return file ? WebReply{true, 200, "", file->bytes}
                : WebReply{false, 404, "HTTP status 404", ""};
  };
  WebSocket::Dial = [this](const std::string& address) {
    auto found = _services->sockets.find(pathOf(address));
    // The app and the list share the line, so it outlives its removal from the list as long as the
    // app holds it.
    return _lines.emplace_back(std::make_shared<Line>(
        reachable && found != _services->sockets.end() ? found->second : nullptr, visitorsAddress));
  };
}

RealServer::Trouble RealServer::note(const Map& fields) {
  Trouble first = reachable ? Trouble::None : Trouble::LostRequest;
  // Each command of a batch is noted, even when the server cannot be reached. The first trouble
  // found counts for the whole batch, and `trouble` is not asked about the commands after it.
  for (const Value& member : commandsIn(fields)) {
    commands.emplace_back(member["c"].text());
    if (first == Trouble::None && trouble) first = trouble(commands.back());
  }
  return first;
}

std::string RealServer::answer(std::string_view address, const backend::Form& form) {
  backend::Gate& gate = _services->gate;
  return address.find("authPE.php") == address.npos ? gate.command(form) : gate.signIn(form);
}

void RealServer::step() {
  double now = Clock::App().utc;
  for (size_t i = 0; i < _regularsDue.size(); ++i) {
    if (now < _regularsDue[i]) continue;
    // Counted from now and not from the time it was due, so missed runs are not made up for.
    _regularsDue[i] = now + _services->regulars[i].seconds;
    _services->regulars[i].run();
  }
  for (const auto& line : _lines) line->step();
  std::erase_if(_lines, [](const auto& line) { return line->ended(); });
  // A reply may make the app send again, which adds to `_later`. Those new entries wait for the
  // next step, as do the ones put back here because they are not due.
  for (Later& answer : std::exchange(_later, {})) {
    if (answer.due > now)
      _later.push_back(std::move(answer));
    else
      answer.run();
  }
}

void RealServer::cutSockets() {
  for (const auto& line : std::exchange(_lines, {})) line->end();
}

void RealServer::next(const std::string& command, Trouble what, int times) {
  // Replaces any trouble set before. Only commands of this name use up `times`: with 2, the first
  // two are hit and the third passes.
  trouble = [=](const std::string& sent) mutable {
    return sent == command && times-- > 0 ? what : Trouble::None;
  };
}

int RealServer::count(const std::string& command) const {
  return int(std::ranges::count(commands, command));
}

void RealServer::change(const std::function<void(backend::Rows&)>& work) {
  backend::Rows rows(world());
  work(rows);
  rows.save();
}

Map RealServer::row(int64_t user, std::string_view set, std::string_view key) {
  return backend::Rows(world()).row(backend::player(user), set, key).columns();
}

static Map playedOut(const List& members) {
  // A match that began ten minutes ago and whose tenth turn has just ended.
  const int64_t now = backend::World::Now();
  return {{"members", members}, {"begun", now - 600}, {"turnEnded", now}, {"turnsEnded", 10}};
}

void RealServer::notePlayed(const std::string& room, const List& members, const Map& record) {
  Map played = playedOut(members);
  // Entries of the record take the place of the defaults with the same name.
  for (auto [name, value] : record) played.set(name, value);
  world().database.run("INSERT INTO matches (room, time, record) VALUES (?, ?, ?)",
                       {room, backend::World::Now(), Json::Write(played)});
}

void RealServer::believeResults() {
  // The room is ignored: for whatever match is asked about, the record is a played-out one with
  // this user as its only member.
  world().match = [](int64_t user, std::string_view) {
    return backend::MatchRecord(playedOut({user}));
  };
}

Client RealServer::client() {
  // Goes straight to the gate and not through the carrier. Troubles and `reachable` do not touch
  // these commands, count() does not see them, and the reply comes back at once.
  return Client(world().keys, [this](const std::string& path, const Map& fields) {
    return Json::ReadOrNone(answer(path, {fields, ""}));
  });
}

Client RealServer::player(const std::string& name) {
  Client client = this->client();
  // The device is named after the player, so the same name signs in from the same device.
  client.signIn("device of " + name);
  client.send("SetName", {{"name", name}, {"method", "2"}});
  return client;
}
