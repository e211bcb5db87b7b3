#include <benchmark/benchmark.h>

#include "services/rooms/RoomClient.h"
#include "support/RealGame.h"

// All our own work on one move of a tile: the sender's, the server's and the receiver's. No network
// lies between.
static void EventThroughARoom(benchmark::State& state) {
  RealGame game;
  std::vector<std::shared_ptr<RoomClient>> clients;
  auto pass = [&] {
    game.backend.step();
    for (auto& client : clients) client->service();
  };
  for (auto name : {"Ann", "Bob"}) {
    Client player = game.backend.player(name);
    clients.push_back(RoomClient::Make(
        {"ws://127.0.0.1:9/rooms", "", "", std::to_string(player.user), player.token}));
    clients.back()->connect("us");
    pass();
    pass();
    clients.back()->createRoom("room", {}, "", true);
    pass();
  }
  int64_t heard = 0;
  clients[1]->onEvent.listen(nullptr, [&](const RoomEvent&) { ++heard; });
  RoomValue move =
      RoomValue::Map{{0, -1234567890}, {1, uint8_t(1)}, {2, RoomValue::Bytes{1, 5, 40}}};
  for (auto _ : state) {
    clients[0]->raiseEvent(9, move, RoomClient::Receivers::Others);
    pass();
  }
  if (heard != int64_t(state.iterations())) state.SkipWithError("Events were lost");
}
BENCHMARK(EventThroughARoom)
    ->Iterations(5000)
    ->Unit(benchmark::kMicrosecond);  // a room keeps only so many
