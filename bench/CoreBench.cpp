#include <benchmark/benchmark.h>

#include <thread>

#include "engine/scene/App.h"

// Ten thousand answers from four threads, and the frame that runs them.
static void PostFromThreads(benchmark::State& state) {
  constexpr int threads = 4, posts = 2500;
  std::atomic<int> ran = 0;
  for (auto _ : state) {
    std::vector<std::thread> workers;
    for (int i = 0; i < threads; ++i)
      workers.emplace_back([&] {
        for (int post = 0; post < posts; ++post) nextFrame([&] { ++ran; });
      });
    for (std::thread& worker : workers) worker.join();
    App::Frame();
  }
  state.SetItemsProcessed(ran);
}
BENCHMARK(PostFromThreads)->Unit(benchmark::kMillisecond);
