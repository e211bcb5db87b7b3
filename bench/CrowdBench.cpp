// The server as its own process, over real sockets, with 1,000 players in 500 matches. In each
// match a tile moves every second, and every player has something saved twice a minute. Tells how
// long a move takes from player to player.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <deque>
#include <thread>

#include "base/Json.h"
#include "engine/net/Web.h"
#include "engine/net/WebSocket.h"
#include "services/rooms/RoomClient.h"
#include "support/Client.h"
#include "support/Program.h"

namespace {
// One thread plays all the guests, and replies and events are taken in only by serve(), so
// whatever waits has to keep calling it. Neighbouring seats form a match: 0 with 1, 2 with 3. The
// constructor fills the seats one after the other, then play() makes the moves and gathers the
// delays.
class Crowd {
 public:
  static constexpr int Matches = 500, Players = 2 * Matches;
  std::vector<double> delays;  // in milliseconds

  Crowd() {
    _server.awaitReady();
    _keys.emplace();
    for (int i = 0; i < Players; ++i) seat(i);
    // Seating needs the replies, such as the chat key. From here on post() returns without
    // waiting, so a command does not hold up the moves.
    _awaitsReplies = false;
  }

  void play(int seconds) {
    const double began = now();
    for (int moves = 0, commands = 0; moves < seconds * Matches; serve()) {
      // The clock tells how many moves are due, so a slow round is made up for in the next: after
      // 2 seconds it is 1000. Move 501 falls to seat 501 % 500 * 2 = 2, so only even seats move.
      for (; moves < (now() - began) / 1000 * Matches; ++moves) {
        Guest& mover = _guests[size_t(moves % Matches * 2)];
        mover.movedAt.push_back(now());
        mover.room->raiseEvent(TileMoved, RoomValue::Bytes{1, 5, 40},
                               RoomClient::Receivers::Others);
      }
      for (; commands < (now() - began) / 30000 * Players; ++commands)
        _guests[size_t(commands % Players)].client.send("ToastsSet",
                                                        {{"auto", std::to_string(commands % 2)}});
    }
    // Moves still under way would be missing from the delays, and they may be the slowest.
    serveUntil([&] {
      return std::ranges::all_of(_guests, [](const Guest& guest) { return guest.movedAt.empty(); });
    });
  }

 private:
  static constexpr uint8_t TileMoved = 9;

  struct Guest {
    Client client;
    std::unique_ptr<WebSocket> chat;
    std::shared_ptr<RoomClient> room;
    std::deque<double> movedAt;  // of the moves under way
    int answers = 0;
  };

  static double now() {
    return double(std::chrono::steady_clock::now().time_since_epoch().count()) / 1e6;
  }

  void seat(int place) {
    // A deque leaves its elements in place when it grows at the end, and the callbacks below keep
    // a reference to this one.
    Guest& guest = _guests.emplace_back(
        Client(*_keys, [this](auto& path, auto& fields) { return post(path, fields); }));
    guest.client.signIn("device-" + std::to_string(place));
    const std::string id = std::to_string(guest.client.user);
    const Value chatKey =
        toldRow(guest.client.send("ChatKeyReset"), guest.client.user, "personal")["chat_key"];
    guest.chat = std::make_unique<WebSocket>(_keys->socket());
    // Cuts off "http" and keeps the rest, so https turns into wss.
    guest.room = RoomClient::Make(
        {"ws" + _keys->endpoint().substr(4) + "rooms", "", "", id, guest.client.token});
    guest.room->onOperationResponse.listen(nullptr, [&guest](int, int) { ++guest.answers; });
    guest.room->onEvent.listen(nullptr, [this, place](const RoomEvent& event) {
      if (event.code != TileMoved) return;
      // The partner's seat: 7 ^ 1 is 6. The event does not say which move it is, so the oldest one
      // open is taken, which holds as long as they arrive in order.
      auto& movedAt = _guests[size_t(place ^ 1)].movedAt;
      delays.push_back(now() - movedAt.front());
      movedAt.pop_front();
    });
    guest.room->connect("us");
    // The first answer belongs to connect(), the second to createRoom().
    serveUntil([&] { return guest.answers == 1 && guest.chat->open(); });
    guest.chat->send(Json::Write(Map{{"c", "auth"}, {"userId", id}, {"key", chatKey}}),
                     Frame::Text);
    guest.room->createRoom("room " + std::to_string(place / 2), {.mostMembers = 2}, "", true);
    serveUntil([&] { return guest.answers == 2; });
  }

  Value post(const std::string& path, const Map& fields) {
    Web::Fields form;
    for (auto [name, value] : fields) form.emplace_back(name, value.text());
    auto reply = std::make_shared<Value>();
    // Shares the reply with post(), which may have returned by the time the answer comes. Text
    // that is not JSON becomes an empty map, which still ends the wait below.
    auto keep = [reply](const WebReply& came) { *reply = Json::Read(came.text()).value_or(Map()); };
    _requests.push_back(Web::Post(_keys->endpoint() + path.substr(1), form, {}, keep));
    if (_awaitsReplies) serveUntil([&] { return !reply->isNone(); });
    return *reply;
  }

  void serve() {
    Web::Deliver();
    for (Guest& guest : _guests) {
      // Both are null while the guest is still signing in.
      if (guest.room) guest.room->service();
      while (guest.chat && guest.chat->next()) continue;
    }
    std::this_thread::sleep_for(std::chrono::microseconds(100));
  }
  void serveUntil(const std::function<bool()>& done) {
    for (const double end = now() + 30000; !done(); serve())
      if (now() > end) throw std::runtime_error("The server does not answer");
  }

  DataFolder _folder;
  // Members go in reverse order, so the server ends after the guests and before its folder.
  Program _server{_folder.path};
  std::optional<backend::Keys> _keys;
  std::deque<Guest> _guests;
  std::vector<Web::Request> _requests;
  bool _awaitsReplies = true;
};

void AThousandPlayers(benchmark::State& state) {
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  // Two websockets for each player make 2000, and the soft limit is often 1024, so it has to rise
  // before Crowd opens them.
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
  Crowd crowd;
  for (auto _ : state) crowd.play(30);
  std::ranges::sort(crowd.delays);
  state.counters["median_ms"] = crowd.delays[crowd.delays.size() / 2];
  state.counters["p99_ms"] = crowd.delays[crowd.delays.size() * 99 / 100];
  state.counters["worst_ms"] = crowd.delays.back();
}
BENCHMARK(AThousandPlayers)->Iterations(1)->Unit(benchmark::kSecond);
}  // namespace
