// What the core's own work costs: long lists and dialogs.
#include <benchmark/benchmark.h>

#include "base/Clock.h"
#include "base/Json.h"
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/LazyFiller.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Scroll.h"
#include "frame.h"

static Node& stage() {
  static Node& canvas = [&]() -> Node& {
    Node& camera = Node::Make("camera");
    camera.setPosition({0, 0, -10});
    camera.add<Camera>().main = true;
    Node& made = Node::Make("canvas");
    made.add<Canvas>();
    made.add<CanvasManager>();
    return made;
  }();
  return canvas;
}

// Each item is a row with a picture and four values.
static Ref<MonoTray> makeList() {
  static auto list = Template::FromJson(*Json::Read(R"({
    "rect": {"size": [1016, 1600]},
    "components": [{"type": "Scroll", "content": "@items"}, {"type": "Image", "touchable": true}, {"type": "Crop"},
      {"type": "MonoTray", "ChickletTemplateDefault": {"use": "parts/row",
        "components": [{"type": "TieInDispatcher"}, {"type": "MonoChicklet"}], "slots": {"body": [
          {"use": "parts/text", "bind": {"textKey": "rank", "style": "number"}, "rect": {"at": [-427, 1]}},
          {"use": "parts/stamp", "rect": {"at": [-332, 2]}},
          {"use": "parts/social/name", "bind": {"textKey": "name", "style": "name"}, "rect": {"at": [-56, 23]}},
          {"use": "parts/social/line", "bind": {"textKey": "note", "style": "note"}, "rect": {"at": [-56, -24]}},
          {"use": "parts/text", "bind": {"textKey": "value", "style": "number"}, "rect": {"at": [370, 2]}}]}}}],
    "children": [{"name": "items", "rect": {"anchors": [0, 1, 1, 1], "pivot": [0.5, 1], "size": [0, 0]},
      "components": [{"type": "Column", "spacing": 16, "fitHeight": true}]}]})"),
                                        "list");
  return list->make(&stage())->get<MonoTray>();
}

static List players(int count) {
  List players;
  for (int i = 0; i < count; ++i)
    players.push_back(Map{{"rank", i + 1},
                          {"name", "Player " + std::to_string(i)},
                          {"note", "Online now"},
                          {"value", 1000 - i}});
  return players;
}

// The frames in which a block of 30 comes, until all 1,000 are there.
static void scrollALongList(benchmark::State& state) {
  const List all = players(1000);
  double worst = 0, sum = 0;
  int blocks = 0;
  for (auto _ : state) {
    Ref<MonoTray> tray = makeList();
    MonoTray::LazyFiller::Make(*tray)->fillWith(all).fill();
    auto* scroll = tray->node().get<Scroll>();
    for (size_t items = 0; items != 1000; scroll->setNormalised({0, 0})) {
      const double before = workedMilliseconds();
      frame();
      const double took = workedMilliseconds() - before;
      if (tray->chicklets().count() == items) continue;
      items = tray->chicklets().count();
      worst = std::max(worst, took);
      sum += took;
      ++blocks;
    }
    state.PauseTiming();
    destroy(tray->node());
    frame();
    state.ResumeTiming();
  }
  state.counters["ms/block"] = sum / blocks;
  state.counters["ms/worst"] = worst;
}
BENCHMARK(scrollALongList)->Unit(benchmark::kMillisecond);

static void openAndCloseADialog(benchmark::State& state) {
  stage();
  for (auto _ : state) {
    ModalMessage::Make("Hello")->close();
    frame();
    state.PauseTiming();
    for (int i = 0; i < 30; ++i) frame();
    state.ResumeTiming();
  }
}
BENCHMARK(openAndCloseADialog)->Unit(benchmark::kMillisecond);
