// The word hint for a rack that spells many hundred words: listing them, and a frame of scrolling
// through them.
#include <benchmark/benchmark.h>

#include "engine/draw/Window.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Scroll.h"
#include "spells/dialogs/ChickletInspirationAddition.h"
#include "spells/hint/ModalInspiration.h"
#include "support/RealGame.h"

namespace {
// It is drawn, since that is most of the work; into a tiny window, since without a graphics card
// the driver paints on our thread.
struct OpenHint {
  RealGame game;
  Window window{"Bench", 27, 48, true};
  Ref<ModalInspiration> dialog;

  explicit OpenHint(const std::string& letters) {
    game.start();
    Painter::Open(window);
    dialog = ModalInspiration::Make(letters, 2);
    game.run(1);
  }
  ~OpenHint() { Painter::Close(); }
};

void HintListsTwelveLetters(benchmark::State& state) {
  OpenHint hint("AEIRSTLNODG");
  const auto letters = hint.dialog->node().allBelow<ChickletInspirationAddition>();
  size_t next = 0;
  for (auto _ : state) {
    hint.dialog->setLetter(*letters[next++]);
    hint.game.frame();
  }
}
BENCHMARK(HintListsTwelveLetters)->Unit(benchmark::kMillisecond)->Iterations(26);

void HintScrolls(benchmark::State& state) {
  OpenHint hint(std::string("AEIRSTLNODGU", size_t(state.range(0))));
  Node& words = *hint.dialog->node().below<Scroll>()->content;
  float scrolled = 0;
  for (auto _ : state) {
    words.setAnchored({0, scrolled += 40});
    hint.game.frame();
  }
}
BENCHMARK(HintScrolls)
    ->ArgName("letters")
    ->Arg(8)
    ->Arg(12)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(200);
}  // namespace
