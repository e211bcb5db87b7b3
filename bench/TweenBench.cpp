#include <benchmark/benchmark.h>

#include "base/Clock.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

static void step(benchmark::State& state) {
  for (auto _ : state) {
    Clock::App().advance(1.0f / 60);
    Tween::Step();
  }
}

static Tween endless(Node& node) { return Tween::LocalMove(node, {100, 100}, 1e6f); }

// One frame of 200 tweens that play alone.
static void frameOf200Tweens(benchmark::State& state) {
  std::vector<Tween> playing;
  for (int i = 0; i < 200; ++i) playing.push_back(endless(Node::Make("node")));
  step(state);
  for (Tween& tween : playing) tween.stop();
}
BENCHMARK(frameOf200Tweens);

// The same in 50 sequences, as flights of rewards have them.
static void frameOf50Sequences(benchmark::State& state) {
  std::vector<Tween> playing;
  for (int i = 0; i < 50; ++i) {
    Sequence sequence;
    for (int j = 0; j < 4; ++j) sequence.join(endless(Node::Make("node")));
    playing.push_back(sequence);
  }
  step(state);
  for (Tween& tween : playing) tween.stop();
}
BENCHMARK(frameOf50Sequences);

static void makingATween(benchmark::State& state) {
  Node& node = Node::Make("node");
  for (auto _ : state) {
    endless(node).stop();
    Tween::Step();
  }
}
BENCHMARK(makingATween);
