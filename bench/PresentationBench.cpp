/*
 * Measures frames of two busy effects, 50 counting texts and 500 particles. Each benchmark builds
 * its own node, moves the app's clock by a sixtieth of a second for each frame, and ends the node
 * afterwards.
 */
#include <benchmark/benchmark.h>

#include "base/Clock.h"
#include "engine/effects/Particles.h"
#include "engine/scene/App.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingTextTween.h"

// A whole frame of 50 counters that show another number each time, laying out their texts included.
static void frameOf50Counters(benchmark::State& state) {
  Node& panel = Node::Make("panel");
  for (int i = 0; i < 50; ++i) {
    Node& node = Node::Make("counter", &panel);
    node.makeElement();
    node.add<Text>();
    auto& counter = node.add<PolishingTextTween>();
    // So long a duration keeps all counters running throughout the benchmark; one that had arrived
    // would no longer change its text.
    counter.setDuration(1e5f);
    counter.setValue(1e9, PolishingTextTween::AnimationMode::Always);
  }
  const std::vector<Text*> texts = panel.allBelow<Text>();
  for (auto _ : state) {
    Clock::App().advance(1.0f / 60);
    App::Frame();
    // Asking for the vertices makes sure that the layout is really done, though nothing is drawn
    // here.
    for (Text* text : texts) benchmark::DoNotOptimize(text->layout().geometry().vertices().size());
  }
  panel.end();
}
BENCHMARK(frameOf50Counters);

static void frameOf500Particles(benchmark::State& state) {
  Node& node = Node::Make("snow");
  auto& snow = node.add<Particles>();
  // Both ends of the range are far beyond the benchmark's length, so all 500 particles stay alive
  // in each frame.
  snow.lifetime = {1e6f, 1e6f};
  snow.emit(500);
  for (auto _ : state) {
    Clock::App().advance(1.0f / 60);
    Effect::StepAll();
  }
  node.end();
}
BENCHMARK(frameOf500Particles);
