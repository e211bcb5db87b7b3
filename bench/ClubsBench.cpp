// Clubs and chat: the whole app against the backend in the same process.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "backend/people/Club.h"
#include "backend/store/Database.h"
#include "core/root/User.h"
#include "scrolling.h"
#include "server/commands/ServerBase.h"
#include "social/chat/SharedChatClient.h"
#include "social/clubs/ModalAllianceCard.h"
#include "social/clubs/ModalAllianceInfo.h"
#include "support/Lobby.h"

namespace {
void enterFullClub(RealGame& game) {
  Lobby::SettleIn(game);
  game.backend.change([&](backend::Rows& rows) {
    auto club = backend::Club::Found(game.backend.world(), rows, "Full House", game.me());
    for (int64_t user = 5000; !club->full(); ++user) {
      rows.row(backend::player(user), "users").set("name", "Member " + std::to_string(user));
      rows.row(backend::player(user), "users").set("last_request", backend::World::Now());
      club->admit(user);
    }
  });
  ServerBase::AllianceSync();
  game.run(0.2f);
  game.enter();
  game.run(3);
}

// The two frames in which the first thirty members appear.
void MembersOfAFullClub(benchmark::State& state) {
  RealGame game;
  enterFullClub(game);
  auto dialog = ModalAllianceInfo::Make();
  game.run(1);
  for (auto _ : state) {
    dialog->showMembers();
    game.frame(2);
  }
}
BENCHMARK(MembersOfAFullClub)->Unit(benchmark::kMillisecond)->Iterations(20);

void ScrollingAFullClub(benchmark::State& state) {
  RealGame game;
  enterFullClub(game);
  ModalAllianceInfo::Make();
  game.touch("modalAllianceInfo/tabs/members");
  scrollToTheEnd(state, game, "StateMembers/list");
}
BENCHMARK(ScrollingAFullClub)->Unit(benchmark::kMillisecond)->Iterations(80);

// The four frames from the tap to all fifty members, with the server's share.
void CardOfAFullClub(benchmark::State& state) {
  RealGame game;
  enterFullClub(game);
  for (auto _ : state) {
    auto card = ModalAllianceCard::Make(Game::Me->alliance()->id());
    game.frame(4);
    state.PauseTiming();
    card->close();
    game.run(0.5f);
    state.ResumeTiming();
  }
}
BENCHMARK(CardOfAFullClub)->Unit(benchmark::kMillisecond)->Iterations(10);

// Without the log, which only a stage keeps.
double kilobytesHeld(const Stage& stage) {
  size_t log = stage.log().capacity() * sizeof(std::string);
  for (const std::string& line : stage.log())
    log += line.size() > 15 ? (line.capacity() + 24) / 16 * 16 : 0;
  return double(mallinfo2().uordblks + mallinfo2().hblkhd - log) / 1024;
}

// Two frames with one new line; the iterations are ten minutes of that.
void LineInAnOpenChat(benchmark::State& state) {
  RealGame game;
  enterFullClub(game);
  SharedChatClient::OpenToTab(SharedChatClient::GlobalRoom);
  int64_t said = 0;
  double settled = 0;
  for (auto _ : state) {
    game.backend.world().patience = {};  // as if many spoke
    SharedChatClient::InjectMessage(
        SharedChatClient::MessageType::User, SharedChatClient::GlobalRoom,
        "Line " + std::to_string(++said) + " of somebody who has a lot to say", false);
    game.frame(2);
    if (said == 1000) settled = kilobytesHeld(game);
  }
  state.counters["grownKB"] = kilobytesHeld(game) - settled;
}
BENCHMARK(LineInAnOpenChat)->Unit(benchmark::kMillisecond)->Iterations(30 * 600);

// As many clubs as 100,000 players might have.
void SearchAmongTenThousandClubs(benchmark::State& state) {
  RealGame game;
  backend::World& world = game.backend.world();
  backend::Transaction transaction(world.database);
  for (int64_t founder = 10000; founder < 20000; ++founder) {
    backend::Rows rows(world);
    backend::Club::Found(world, rows, "Club " + std::to_string(founder), founder);
  }
  const char* queries[] = {"", "c", "1999", "nobody"};
  for (auto _ : state)
    benchmark::DoNotOptimize(backend::Club::Search(world, queries[state.range(0)]));
}
BENCHMARK(SearchAmongTenThousandClubs)
    ->DenseRange(0, 3)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(200);
}  // namespace
