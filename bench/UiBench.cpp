#include <benchmark/benchmark.h>

#include "base/Clock.h"
#include "base/Json.h"
#include "engine/draw/Window.h"
#include "engine/scene/App.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Text.h"
#include "engine/ui/WindowEvents.h"
#include "frame.h"

namespace {

Node& canvas() {
  static Node& made = [&]() -> Node& {
    // Small: the software renderer is not what is measured.
    static Window& window = *new Window("Bench", 54, 96, true);
    WindowEvents::Fit(window);
    Painter::Open(window);
    Node& node = Node::Make("canvas");
    node.add<Canvas>();
    return node;
  }();
  return made;
}

void clear() {
  for (Node* child : canvas().children()) destroy(child);
  frame();
}

Node* makeList(int rows) {
  auto list = Template::FromJson(*Json::Read(R"({"rect": {"size": [944, 100]}, "components":
      [{"type": "Column", "spacing": 16, "controlsWidth": true, "expands": true, "fitHeight": true}]})"),
                                 "list");
  auto row = Resources::Get<Template>("parts/rowLeader");
  Node* made = list->make(&canvas());
  for (int i = 0; i < rows; ++i) row->make(made);
  return made;
}

}  // namespace

// 290 rows of seven nodes each.
static void FrameOf2000NodesAtRest(benchmark::State& state) {
  makeList(290);
  frame();
  for (auto _ : state) frame();
  state.counters["calls"] = Painter::Calls();
  clear();
}
BENCHMARK(FrameOf2000NodesAtRest)->Unit(benchmark::kMicrosecond);

static void FrameOfNothing(benchmark::State& state) {
  canvas();
  for (auto _ : state) frame();
}
BENCHMARK(FrameOfNothing)->Unit(benchmark::kMicrosecond);

static void LayOut200Rows(benchmark::State& state) {
  Node* list = makeList(200);
  frame();
  float width = 944;
  for (auto _ : state) {
    list->setSizeDelta({width = width == 944 ? 900.0f : 944.0f, list->height()});
    Layout::Settle();
  }
  clear();
}
BENCHMARK(LayOut200Rows)->Unit(benchmark::kMicrosecond);

static void FindWhatIsTouchedAmong2000Nodes(benchmark::State& state) {
  makeList(290);
  frame();
  for (auto _ : state) benchmark::DoNotOptimize(Interface::Under({540, 960}));
  clear();
}
BENCHMARK(FindWhatIsTouchedAmong2000Nodes)->Unit(benchmark::kMicrosecond);

// Four rows: 28 nodes.
static void MakeView(benchmark::State& state) {
  auto row = Resources::Get<Template>("parts/rowLeader");
  for (auto _ : state) {
    for (int i = 0; i < 4; ++i) row->make(&canvas());
    state.PauseTiming();
    clear();
    state.ResumeTiming();
  }
}
BENCHMARK(MakeView)->Unit(benchmark::kMicrosecond);

static void Gallery(benchmark::State& state) {
  Resources::Get<Template>("gallery/components")->make(&canvas());
  frame();
  for (auto _ : state) frame();
  state.counters["calls"] = Painter::Calls();
  clear();
}
BENCHMARK(Gallery)->Unit(benchmark::kMicrosecond);
