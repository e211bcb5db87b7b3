// The word hint for a rack that spells many hundred words: listing them, and a frame of scrolling through them.
#include <benchmark/benchmark.h>

#include "engine/ui/Scroll.h"
#include "spells/dialogs/ChickletInspirationAddition.h"
#include "spells/hint/ModalInspiration.h"
#include "support/RealGame.h"

namespace {
Node& openHint(RealGame& game) {
  game.start();
  Node& dialog = ModalInspiration::Make("AEIRSTLNODG", 2)->node();
  game.run(1);
  return dialog;
}

void HintListsTwelveLetters(benchmark::State& state) {
  RealGame game;
  Node& dialog = openHint(game);
  auto& letter = *dialog.below<ChickletInspirationAddition>();
  for (auto _ : state) {
    dialog.need<ModalInspiration>().setLetter(letter);
    game.frame();
  }
}
BENCHMARK(HintListsTwelveLetters)->Unit(benchmark::kMillisecond)->Iterations(20);

void HintScrolls(benchmark::State& state) {
  RealGame game;
  Node& words = *openHint(game).below<Scroll>()->content;
  float scrolled = 0;
  for (auto _ : state) {
    words.setAnchored({0, scrolled += 40});
    game.frame();
  }
}
BENCHMARK(HintScrolls)->Unit(benchmark::kMillisecond)->Iterations(200);
}  // namespace
