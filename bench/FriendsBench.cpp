// Long lists of friends and letters, and the search for players: the whole app against the backend
// in the same process.
#include <benchmark/benchmark.h>

#include "backend/Commands.h"
#include "backend/people/Inbox.h"
#include "scrolling.h"
#include "social/friends/ModalFriends.h"
#include "social/inbox/ModalMessages.h"
#include "support/Lobby.h"

namespace {
// Writes 500 friends and 200 letters straight into the backend before the game enters, so the
// client meets them as data that was there already.
void enterAsPopularPlayer(RealGame& game) {
  Lobby::SettleIn(game);
  game.backend.change([&](backend::Rows& rows) {
    for (int64_t user = 5000; user < 5500; ++user) {
      // Scatters the names against the order of the ids: 5000 becomes "Friend 0", 5001 "Friend
      // 919". As 7919 and 1000 share no factor, the 500 names all differ.
      rows.row(backend::player(user), "users")
          .set("name", "Friend " + std::to_string(user * 7919 % 1000));
      rows.row(backend::player(game.me()), "friends", std::to_string(user)).set("state", "Friend");
    }
    for (int i = 0; i < 200; ++i)
      backend::Inbox::Deliver(rows, game.me(), 11, {{"name", "Ines"}}).set("read_time", 1);
  });
  game.enter();
  game.run(3);
}

// The four frames from the tap to the first rows, with the server's share.
void openLongList(benchmark::State& state, void (*open)()) {
  RealGame game;
  enterAsPopularPlayer(game);
  for (auto _ : state) {
    open();
    game.frame(4);
    // Closing the dialog and the half second after it are not timed; they make sure that the next
    // round opens the list anew.
    state.PauseTiming();
    MonoModal::CloseAll();
    game.run(0.5f);
    state.ResumeTiming();
  }
}
void FiveHundredFriends(benchmark::State& state) {
  openLongList(state, [] { ModalFriends::Make(ModalFriends::Mode::Explore); });
}
void TwoHundredLetters(benchmark::State& state) {
  openLongList(state, [] { ModalMessages::Make(); });
}
BENCHMARK(FiveHundredFriends)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(TwoHundredLetters)->Unit(benchmark::kMillisecond)->Iterations(10);

// Opens the list once and leaves the timed loop to scrollToTheEnd, which gets the state. The path
// must lead to the list inside the dialog that open() makes.
void scrollLongList(benchmark::State& state, void (*open)(), const char* list) {
  RealGame game;
  enterAsPopularPlayer(game);
  open();
  scrollToTheEnd(state, game, list);
}
void ScrollingFiveHundredFriends(benchmark::State& state) {
  scrollLongList(
      state, [] { ModalFriends::Make(ModalFriends::Mode::Explore); },
      "modalFriends/body/players/list");
}
void ScrollingTwoHundredLetters(benchmark::State& state) {
  scrollLongList(
      state, [] { ModalMessages::Make(); }, "modalMessages/body/letters/StateLoaded/list");
}
BENCHMARK(ScrollingFiveHundredFriends)->Unit(benchmark::kMillisecond)->Iterations(600);
BENCHMARK(ScrollingTwoHundredLetters)->Unit(benchmark::kMillisecond)->Iterations(600);

// Runs the search command directly on the backend's world, without a client's request around it.
void SearchAmongAHundredThousandPlayers(benchmark::State& state) {
  RealGame game;
  backend::World& world = game.backend.world();
  // Spans all 100,000 inserts, which spares a transaction for each. It lives until the function
  // returns, so the searches run inside it too.
  backend::Transaction transaction(world.database);
  for (int64_t user = 10000; user < 110000; ++user) {
    // A new Rows for each player, saved at once, keeps one object from gathering all the changes.
    backend::Rows rows(world);
    rows.row(backend::player(user), "users").set("name", "Player " + std::to_string(user));
    rows.save();
  }
  // Picked by the benchmark's argument, so DenseRange(0, 2) must match the length of this array.
  // "1999" occurs in some names, such as "Player 19990", and "nobody" in none of them.
  const char* queries[] = {"p", "1999", "nobody"};
  const backend::Form form{{{"query", queries[state.range(0)]}, {"results", "25"}}, ""};
  const backend::Command& search = *backend::Commands::Find("UserSearch");
  for (auto _ : state) {
    // Each round makes its own Call and fills it from the form before the work starts, so this
    // preparation is part of the measured time.
    backend::Call call(world, 10000, form);
    backend::takeFields(search, call);
    search.work(call);
  }
}
BENCHMARK(SearchAmongAHundredThousandPlayers)
    ->DenseRange(0, 2)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(200);
}  // namespace
