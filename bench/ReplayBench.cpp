/*
 * Measures how fast a match is rebuilt from its stored events. longMatch writes the events of a
 * match between two players, and ReplayOf2000Events registers small tables and a word list that
 * fit it. Each round makes a new scene with two players, then feeds the events to its SocketQueue
 * and lets it catch up. Scene making and clearing are not timed.
 */
#include <benchmark/benchmark.h>

#include "base/Json.h"
#include "core/root/Game.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "match/words/TurnValidation.h"
#include "server/transport/ServerTime.h"

namespace {

// Nine turns in which tiles go back and forth between rack and board, each ended with one letter
// more of a long word.
std::vector<RoomEvent> longMatch(size_t count) {
  using Code = SocketQueue::EventCode;
  using Bytes = RoomValue::Bytes;
  using Ints = RoomValue::Ints;
  std::vector<RoomEvent> events;
  // Field 0 holds the event's number, which is the size of the list before the event is added, so
  // numbers run from 0 without gaps.
  auto add = [&](uint8_t sender, Code code, RoomValue content) {
    events.push_back({uint8_t(code),
                      RoomValue::Map{{0, int(events.size())}, {1, sender}, {2, content}}, sender});
  };
  const int now = int(ServerTime::Now());
  // Gives each player the slots and seven tiles, eight events apiece. With StartGame, 17 events
  // come before the first turn.
  for (int player : {1, 2}) {
    add(uint8_t(player), Code::GiveTileSlots, Ints{player, 7});
    for (int slot = 0; slot < 7; ++slot)
      add(uint8_t(player), Code::GiveTile, Ints{player, slot, 'A', 1});
  }
  add(1, Code::StartGame, RoomValue::List{now});
  for (int turn = 0; turn < 9; ++turn) {
    // The players alternate, and each uses a new tile on every turn: turn 0 is player 1 with tile
    // 1, turn 1 player 2 with tile 1, turn 8 player 1 with tile 5. That stays within the seven
    // slots.
    auto player = uint8_t(turn % 2 + 1), tile = uint8_t(turn / 2 + 1);
    // Fills each turn up to its ninth of the count and leaves room for the two closing events. For
    // 2000, turn 0 may reach 222: it goes from 17 to 221 in 102 pairs, and ends at 223. The whole
    // list comes to 2001, as each step adds two to an odd number.
    while (events.size() + 2 < count * size_t(turn + 1) / 9) {
      add(player, Code::TileToCell, Bytes{player, tile, 40});
      add(player, Code::TileToSlot, Bytes{player, tile, player, tile});
    }
    // After the player come triples of a tile, the number 2 and a place, closed by 255. Turn 1
    // gives {2, 1, 2, 2, 255}.
    Bytes placements{player, tile, 2, uint8_t(turn + 1), 255};
    // The first turn lays two tiles, at places 0 and 1: {1, 0, 2, 0, 1, 2, 1, 255}. Each later
    // turn adds one, up to place 9.
    if (turn == 0) placements.insert(placements.begin() + 1, {0, 2, 0});
    add(player, Code::EndTurn, RoomValue::List{turn / 2 + 1, int(player), 0, now, placements});
    // Refills the slot that the turn has emptied.
    add(player, Code::GiveTile, Ints{player, tile, 'A', 1});
  }
  return events;
}

// From the first event of the room's cache to the rebuilt match, without its views.
void ReplayOf2000Events(benchmark::State& state) {
  auto table = [](const char* name, const char* json) {
    TypeSelect::Register(std::make_shared<TypeTable>(name, *Json::Read(json)));
  };
  table("gameboards", R"({"1": {"id": 1, "rows": 9, "cols": 11, "turn_time": 60,
                               "special_cells": [{"col": 0, "row": 0, "special": "Start"}]}})");
  table("letter_tiles",
        R"({"1": {"id": 1, "language": 1, "letter": "A", "value": 1, "weight": 200, "vowel": 1}})");
  table("settings", "{}");
  std::string words;
  // Rows of two to ten A's are exactly the words that the nine turns form, one letter longer each
  // time.
  for (size_t length = 2; length <= 10; ++length) words += std::string(length, 'A') + "\n";
  TurnValidation::LoadDictionary(words, "", "");
  OstrandAuthorityServer::Singleton().addDef("user", Map{{"users", List()}, {"personal", List()}});
  const std::vector<RoomEvent> events = longMatch(2000);

  for (auto _ : state) {
    // A replay changes the match that it runs in, so each round gets a new scene.
    state.PauseTiming();
    Node& scene = *Resources::Get<Template>("Game")->make();
    Node& context = *scene.need<Game>().toContext("contextPlay");
    context.need<LocalPlayerManager>().assignPlayers(
        std::make_shared<Player>(1, Player::Controllability::Local, "1", nullptr),
        std::make_shared<Player>(2, Player::Controllability::Remote, "2", nullptr));
    auto& queue = context.need<SocketQueue>();
    state.ResumeTiming();

    // The queue is told of the catching up before it gets the events, and runSync follows when all
    // of them are in.
    queue.willSyncronize();
    for (const RoomEvent& event : events) queue.add(event);
    queue.runSync([] {});

    state.PauseTiming();
    // Player 1 has the turns 0, 2, 4, 6 and 8, hence five words. Without this check, a replay that
    // rejected turns would look fast.
    if (context.need<LocalPlayerManager>().player1().playedWords().size() != 5)
      state.SkipWithError("Turns got lost");
    scene.end();
    state.ResumeTiming();
  }
}
BENCHMARK(ReplayOf2000Events)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
