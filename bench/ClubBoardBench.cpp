#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "club_board/board/ClubBoard.h"
#include "core/root/Context.h"
#include "engine/draw/Window.h"
#include "engine/system/Device.h"
#include "engine/ui/Painter.h"
#include "frame.h"
#include "main_screen/arrival/MainQueue.h"
#include "support/ClubRoom.h"

// The processor time of one frame in milliseconds; 0 when the server, which shares the thread, has
// had a part in it.
static double clubFrame(RealGame& game, const Action& frame) {
  const size_t commands = game.backend.commands.size();
  const double before = workedMilliseconds();
  frame();
  const double took = workedMilliseconds() - before;
  return game.backend.commands.size() == commands ? took : 0;
}

// A board that lacks one word is built, filled, panned and zoomed. Only the last two are drawn, and
// in a tiny window, since without a graphics card pixels and the loading of textures count as our
// work too.
static void FullClubBoard(benchmark::State& state) {
  for (auto _ : state) {
    RealGame game;
    ClubRoom club(game);
    club.seasoned();
    club.hold("GARDENS");
    for (ClubRoom::Tiles locked, word; locked.size() + (word = club.anyWord(locked)).size() < 160;
         locked.merge(word))
      club.play(club.member(), word);
    Device::Platform = Device::Kind::Android;
    auto longestOf = [&](int frames) {
      double longest = 0;
      while (frames--) longest = std::max(longest, clubFrame(game, [&] { game.frame(); }));
      return longest;
    };

    game.enter();
    game.await([] { return Context::Get<MainQueue>()->completed(); });
    state.counters["longest_building_ms"] = longestOf(240);
    game.touch("sharedMainNavigator/buttonClub");
    state.counters["longest_opening_ms"] = longestOf(60);

    Window window("Bench", 27, 48, true);
    Painter::Open(window);
    game.run(0.5f);
    constexpr int frames = 240;
    double moving = 0;
    int drawCalls = 0;
    game.press(Vector{400, 1000});
    for (int i = 0; i < frames; ++i) {
      if (i == frames / 2) game.press(Vector{700, 1000}, 1);
      const Vector swing{200 * std::sin(float(i) / 10), 0};
      moving += clubFrame(game, [&] {
        i < frames / 2 ? game.moveTo(Vector{400, 1000} + swing)
                       : game.moveTo(Vector{700, 1000} + swing, 1);
      });
      drawCalls = std::max(drawCalls, Painter::Calls());
    }
    Painter::Close();
    state.counters["moving_frame_ms"] = moving / frames;
    state.counters["draw_calls"] = drawCalls;
    state.counters["tiles"] = double(club.board().tilesBoard.size());
  }
}
BENCHMARK(FullClubBoard)->Iterations(1)->Unit(benchmark::kMillisecond);
