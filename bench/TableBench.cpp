#include <benchmark/benchmark.h>

#include <algorithm>

#include "core/root/Context.h"
#include "engine/draw/Window.h"
#include "engine/ui/Painter.h"
#include "frame.h"
#include "match/flow/MatchState.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "support/Table.h"

namespace {

// Notes for each frame of a match how long the main thread has worked, without the server that
// shares it.
class FrameMeter {
 public:
  explicit FrameMeter(const RealServer& server) : _server(server) {}

  std::vector<double> turnFrames;  // milliseconds
  double building = 0;             // the frame in which the table is laid
  int mostDrawCalls = 0;

 private:
  void frameBegins() {
    const double took = workedMilliseconds() - _began;
    const bool served =
        _server.commands.size() != std::exchange(_commands, _server.commands.size());
    if (auto match = Context::Get<MatchState>()) {
      if (building == 0 && Context::Get<HumanInterfaceManager>()->board()) building = took;
      if (match->currentTurn() && !served) turnFrames.push_back(took);
      if (match->currentTurn()) mostDrawCalls = std::max(mostDrawCalls, Painter::Calls());
    }
    _began = workedMilliseconds();
  }

  const RealServer& _server;
  size_t _commands = 0;
  double _began = 0;
  Subscription _framed = App::EachFrame(FrameStage::Net).add([this] { frameBegins(); });
};

}  // namespace

// By touches, against the computer. Without a graphics card the driver paints and compiles its
// shaders on our thread: so the window is tiny, and only the run that draws nothing tells our own
// worst frame.
static void WholeMatchOnTheTable(benchmark::State& state) {
  for (auto _ : state) {
    RealGame game;
    game.start();
    game.give("stats", "plays", {{"c", 3}});
    for (const char* spell : {"1", "2", "3"}) game.give("spells", spell, {{"amount", 2}});
    Window window("Bench", 27, 48, true);
    if (state.range(0)) Painter::Open(window);
    FrameMeter meter(game.backend);
    Table table(game);
    Game::reloadScene("contextPlay");
    for (int round = 1; round <= RoundManager::Rounds; ++round) {
      table.awaitMyTurn();
      if (table.layBestMove()) table.submit();
      game.await([&] { return !table.me().isMyTurn(); }, 120);
    }
    game.await([] { return Context::Get<MatchState>()->over(); }, 120);
    Painter::Close();

    auto& frames = meter.turnFrames;
    std::sort(frames.begin(), frames.end());
    state.counters = {{"frames", double(frames.size())},
                      {"median_ms", frames[frames.size() / 2]},
                      {"p99_ms", frames[frames.size() * 99 / 100]},
                      {"worst_ms", frames.back()},
                      {"build_ms", meter.building},
                      {"draw_calls", double(meter.mostDrawCalls)}};
  }
}
BENCHMARK(WholeMatchOnTheTable)
    ->ArgName("drawn")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kSecond)
    ->Iterations(1);
