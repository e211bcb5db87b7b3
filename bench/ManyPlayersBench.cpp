// What must not cost more on a server that has lived long. It has 100,000 players in the
// tournament, as many friendships of the computer players, 10,000 clubs, and a day's kept replies.
#include <benchmark/benchmark.h>

#include "backend/Commands.h"
#include "backend/World.h"
#include "backend/events/Events.h"
#include "backend/gate/Gate.h"
#include "backend/rooms/RoomService.h"
#include "base/Clock.h"
#include "base/Json.h"
#include "base/RoomCodes.h"
#include "support/Client.h"

using namespace backend;

namespace {
// Fills a database in bulk, restarts the world on it, and offers the steps that the benchmarks
// repeat. All the filling happens in the constructor, which the benchmarks run before their timed
// loop. A refused step throws, so that no benchmark measures failures.
class Town {
 public:
  // Players have the ids 10000 to 109999 and clubs 10000 to 19999. The ranges overlap, but the
  // rows tell them apart by 'user' and 'alliance'.
  static constexpr int Players = 100000, Clubs = 10000, Replies = 36000, First = 10000;

  Town() {
    _world->keys.publish("http://127.0.0.1:8080");
    _client.signIn("device");
    Database& database = _world->database;
    // SQLite then no longer waits for the disk. It refuses this change inside a transaction, so it
    // comes before the one below.
    database.run("PRAGMA synchronous = OFF");
    Transaction transaction(database);
    // Runs an INSERT over a counting table n, whose i goes from 0 to count - 1. In the statement
    // ?1 is the count and ?2 is First, so ?2 + i gives the ids 10000, 10001 and so on.
    auto fill = [&](const char* statement, int count) {
      database.run(
          "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ?1 - 1) " +
              std::string(statement),
          {count, First});
    };
    // Trophies are scattered below 4000: player 1 has 3919, player 2 has 3838. Ten neighbours
    // share a club, so ids 10000 to 10009 belong to club 10000, and the 100,000 players fill
    // exactly the 10,000 clubs.
    fill(R"(INSERT INTO rows SELECT 'user', ?2 + i, 'users', '',
            json_object('name', 'Player ' || i, 'trophies', i * 7919 % 4000, 'alliance', ?2 + i / 10) FROM n)",
         Players);
    fill("INSERT INTO log SELECT i * 300, 0, ?2 + i, 'session', '{}' FROM n", Players);
    fill("INSERT INTO sessions SELECT 'token ' || i, ?2 + i, 1700000000 FROM n", Players);
    // Spreads the friendships over the users 300 to 399, which gives each of them 1,000.
    fill("INSERT INTO rows SELECT 'user', 300 + i % 100, 'friends', ?2 + i, '{}' FROM n", Players);
    // Gives 2,000 users 18 replies each. The printf yields a text of 900 characters, so the table
    // holds about 32 MB.
    fill(
        "INSERT INTO lastReplies SELECT ?2 + i % 2000, i, 1700000000, printf('%900c', ' '), 900 "
        "FROM n",
        Replies);
    fill("INSERT INTO clubs SELECT ?2 + i, 'CLUB ' || i, 'CODE' || i, 0, 10 FROM n", Clubs);
    fill(
        "INSERT INTO rows SELECT 'alliance', ?2 + i, 'alliances', '', json_object('name', 'Club ' "
        "|| i) FROM n",
        Clubs);
    // One row for each club, with its key equal to its type: club 37 gets key 3, type 3 and amount
    // 7.
    fill(
        R"(INSERT INTO rows SELECT 'alliance', ?2 + i, 'trophies', 1 + i % 5, json_object('type', 1 + i % 5,
            'amount', i % 30) FROM n)",
        Clubs);
    // Joins all players to the running tournament and all clubs to the running club board. The
    // event's id is written into the statement, because fill binds nothing but the count and
    // First.
    for (auto [type, count] :
         {std::pair(LiveEvent::Tournament, Players), {LiveEvent::ClubBoard, Clubs}}) {
      const int64_t event = LiveEvent::Current(_world->tables, type, World::Now())->id;
      fill(("INSERT INTO eventJoins SELECT " + std::to_string(event) +
            ", ?2 + i, 1 + i * 7919 % 5000, 1, 0, 0 FROM n")
               .c_str(),
           count);
    }
    // Commits before the restart, since the new world has to find these rows in the database.
    transaction.keep();
    _gate = nullptr;  // as after a restart
    // The new world is made before the old one is destroyed. From here on `database` and `fill`
    // refer to the old one, so the code below goes through _world.
    _world = std::make_unique<World>("http://127.0.0.1:8080");
    // SQLite keeps this setting for a connection and not in the file, so the new world needs it
    // again.
    _world->database.run("PRAGMA synchronous = OFF");
    // Stands in for the rooms' record of a match: ten turns ended, with the asking user as the
    // sole member, whatever the room's name. So play() needs no real room.
    _world->match = [](int64_t user, std::string_view) {  // played out against the computer
      return MatchRecord(
          Map{{"begun", 1}, {"turnEnded", 600}, {"turnsEnded", 10}, {"members", List{user}}});
    };
    _gate = std::make_unique<Gate>(*_world);
    _rooms = std::make_unique<RoomService>(*_world);
    play();
    _client.send("AllianceJoin", {{"allianceId", std::to_string(First)}, {"passcode", ""}});
  }

  void signIn() { _client.signIn("device"); }
  void signInAtTheRooms() {
    struct Line : Socket {
      void send(std::string text) override { answer = Json::ReadOrNone(text); }
      void close() override {}
      Value answer;
    } line;
    // The answer is read right after this call, so it has to arrive through Line::send before
    // received() returns.
    _rooms->received(line, Json::Write(Map{{"op", int(RoomOperation::Authenticate)},
                                           {"user", std::to_string(_client.user)},
                                           {"secret", _client.token}}));
    // The line is a local object, so the rooms must let go of it before the function ends, also
    // when the check below throws.
    _rooms->closed(line);
    if (line.answer["return"] != int(RoomReturn::Ok))
      throw std::runtime_error("The rooms let nobody in");
  }
  void send(const std::string& command, const Map& fields = {}) {
    // Moves the app's clock on with each command, so that no two of them bear the same time.
    ++Clock::App().utc;
    if (_client.send(command, fields)["code"] != Done)
      throw std::runtime_error(command + " is refused");
  }
  void play() {
    // The list is evaluated from left to right, so the counter rises before the room's name uses
    // it. The constructor plays "room 1" against player 10001, and the first timed match is "room
    // 2" against 10002.
    send("GameBefore", {{"opponentId", std::to_string(First + ++_matches)},
                        {"roomName", "room " + std::to_string(_matches)},
                        {"roomRegion", "us"},
                        {"local", "0"},
                        {"localSettings", ""}});
    send("GameAfter",
         {{"myScore", "150"}, {"win", "1"}, {"clubTiles", "1"}, {"puzzlePieces", "1"}});
  }

 private:
  // The order of these members matters: the world needs the folder, and the gate and the rooms
  // need the world. Destruction runs the other way, so the folder goes last.
  DataFolder _folder;
  std::unique_ptr<World> _world = std::make_unique<World>("http://127.0.0.1:8080");
  std::unique_ptr<Gate> _gate = std::make_unique<Gate>(*_world);
  std::unique_ptr<RoomService> _rooms;
  // Looks up _gate at each call and doesn't keep the gate itself, so the client reaches the new
  // gate after the constructor has replaced the old one.
  Client _client{_world->keys,
                 [this](auto& path, auto& fields) { return Client::To(*_gate)(path, fields); }};
  int _matches = 0;
};

void AMatchAmongMany(benchmark::State& state) {
  Town town;
  for (auto _ : state) town.play();
}
BENCHMARK(AMatchAmongMany)->Unit(benchmark::kMicrosecond)->Iterations(300);

void ASignInAmongMany(benchmark::State& state) {
  Town town;
  for (auto _ : state) town.signIn();
}
BENCHMARK(ASignInAmongMany)->Unit(benchmark::kMicrosecond)->Iterations(300);

void ASignInAtTheRoomsAmongMany(benchmark::State& state) {
  Town town;
  for (auto _ : state) town.signInAtTheRooms();
}
BENCHMARK(ASignInAtTheRoomsAmongMany)->Unit(benchmark::kMicrosecond)->Iterations(300);

// Repeats one command with the same fields. These must be fields that the command accepts time
// after time, as send() throws on a refusal.
void AmongMany(benchmark::State& state, const char* command, const Map& fields) {
  Town town;
  for (auto _ : state) town.send(command, fields);
}
const Map event{
    {"eventId", "2"}, {"byType", "1"}, {"offset", "0"}, {"amount", "25"}, {"friendsOnly", "0"}};
const Map window{{"boardType", "1"}, {"limit", "25"}, {"windowSize", "12"}};
// The command's name serves twice, as the benchmark's name and as the text that is sent. The
// fields are put after the word Map, so {} becomes Map {} and (event) becomes Map (event).
#define AMONG_MANY(command, ...)                                   \
  BENCHMARK_CAPTURE(AmongMany, command, #command, Map __VA_ARGS__) \
      ->Unit(benchmark::kMicrosecond)                              \
      ->Iterations(300)
AMONG_MANY(AttributionReferralCheck, {});
AMONG_MANY(ClubInfo, {});
AMONG_MANY(ClubLeaders, {});
AMONG_MANY(EventAnimatedLeaderboard, ({{"eventType", "2"}, {"pointsEarned", "150"}}));
AMONG_MANY(EventLeaders, (event));
AMONG_MANY(GetPlayerCard, ({{"userId", "10500"}, {"isFacebook", "0"}}));
AMONG_MANY(LeaderboardsWindow, (window));
AMONG_MANY(PELeaderboardsTop, (window));
AMONG_MANY(SearchProspects, {});
}  // namespace
