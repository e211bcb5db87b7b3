#pragma once
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "support/RealGame.h"

// Each iteration is a frame of a fast flick. A frame is dropped where "worstMs" is above 16.
inline void scrollToTheEnd(benchmark::State& state, RealGame& game, const std::string& list) {
  constexpr float unitsPerFrame = 160;
  game.run(1);
  Node& content = game.node(list + "/content");
  std::clock_t worst = 0;
  for (auto _ : state) {
    const float end = content.height() - game.node(list).height();
    content.setAnchored({0, std::min(end, content.anchored().y + unitsPerFrame)});
    const std::clock_t before = std::clock();
    game.frame();
    worst = std::max(worst, std::clock() - before);
  }
  state.counters["worstMs"] = 1000.0 * double(worst) / CLOCKS_PER_SEC;
  state.counters["rows"] = double(content.count());
}
