#pragma once
#include <benchmark/benchmark.h>

#include <algorithm>

#include "frame.h"
#include "support/RealGame.h"

// Each iteration is a frame of a fast flick. A frame is dropped where "worstMs" is above 16.
inline void scrollToTheEnd(benchmark::State& state, RealGame& game, const std::string& list) {
  constexpr float unitsPerFrame = 160;
  game.run(1);
  Node& content = game.node(list + "/content");
  double worst = 0;
  for (auto _ : state) {
    const float end = content.height() - game.node(list).height();
    content.setAnchored({0, std::min(end, content.anchored().y + unitsPerFrame)});
    const double before = workedMilliseconds();
    game.frame();
    worst = std::max(worst, workedMilliseconds() - before);
  }
  state.counters["worstMs"] = worst;
  state.counters["rows"] = double(content.count());
}
