// What a long session costs: the whole app against the real server.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>

#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/ui/Painter.h"
#include "frame.h"
#include "support/ClubRoom.h"
#include "support/Table.h"

static double megabytes(size_t bytes) { return double(bytes) / 1e6; }

// Ends when the play panel is back, so that it can be called again at once, as FiftyMatches does.
static void playAMatch(RealGame& game) {
  game.goOnFor(10);
  game.goOnUntil([] { return RealGame::CanTouch("sharedPanelPlay/play"); });
  game.touch("sharedPanelPlay/play");
  Table(game).playToTheEnd();
  game.goOnUntil("sharedPanelPlay");
}

// Each panel for ten seconds, then a match. Drawn by the processor, so into a tiny window.
static void TourOfTheScreens(benchmark::State& state) {
  for (auto _ : state) {
    RealGame game;
    ClubRoom(game).seasoned();
    Window window("Bench", 27, 48, true);
    Painter::Open(window);  // the screen stays that of a phone, 1080 wide
    size_t pictures = 0;
    // Records the peak of the textures' memory, looked at in each frame. The subscription is a
    // local of the round and watches until its end.
    Subscription watching = App::EachFrame(FrameStage::Net).add([&] {
      Texture::Finish();
      pictures = std::max(pictures, Texture::HeldBytes());
    });
    game.enter();
    game.goOnFor(15);
    // Play comes last, because playAMatch starts from that panel.
    for (std::string panel : {"Shop", "Spells", "Club", "Friends", "Play"}) {
      game.touch("sharedMainNavigator/button" + panel);
      game.goOnFor(3);
      // At 60 frames a second these are ten seconds.
      std::vector<double> frames(600);
      for (double& took : frames) {
        // Starts with the negative clock and adds the later reading, which leaves the difference:
        // -500 + 507 is 7 ms.
        took = -workedMilliseconds();
        game.frame();
        took += workedMilliseconds();
      }
      std::ranges::sort(frames);
      // Index 594 of the 600 sorted times, so five frames may be slower without showing in the
      // counter.
      state.counters[panel + "_p99_ms"] = frames[frames.size() * 99 / 100];
    }
    // Reads the peak and sets it back to zero, so that the match's figure starts afresh.
    state.counters["main_pictures_MB"] = megabytes(std::exchange(pictures, 0));
    playAMatch(game);
    state.counters["match_pictures_MB"] = megabytes(pictures);
    Painter::Close();
  }
}
BENCHMARK(TourOfTheScreens)->Unit(benchmark::kSecond)->Iterations(1);

static void FiftyMatches(benchmark::State& state) {
  for (auto _ : state) {
    RealGame game;
    game.enter();
    // All fifty matches share one game. Memory that isn't given back between them shows as growth
    // from one counter to the next.
    for (int match = 1; match <= 50; ++match) {
      playAMatch(game);
      if (match % 10 == 0)
        state.counters["heap_MB_after_" + std::to_string(match)] = megabytes(mallinfo2().uordblks);
    }
  }
}
BENCHMARK(FiftyMatches)->Unit(benchmark::kSecond)->Iterations(1);
