/*
 * Measures the word lists of TurnValidation: loading them, looking up eight strings, and finding
 * all words in twelve letters. The lists are shared by the whole process, so the latter two
 * benchmarks load them first, outside their timed loop.
 */
#include <benchmark/benchmark.h>

#include "engine/scene/Resources.h"
#include "match/words/TurnValidation.h"

static void loadWords() {
  TurnValidation::LoadDictionary(*Resources::Read("words/main.txt"),
                                 *Resources::Read("words/computer.txt"),
                                 *Resources::Read("words/blacklist.txt"));
}

static void LoadWords(benchmark::State& state) {
  for (auto _ : state) loadWords();
}
BENCHMARK(LoadWords)->Unit(benchmark::kMillisecond);

static void LookUpWords(benchmark::State& state) {
  // Mixes words with strings that are none, such as HOUSX, so that both outcomes are in the
  // average.
  constexpr const char* words[] = {"HOUSE",   "HOUSX", "QI",      "ZZZZ",
                                   "LETTERS", "AAR",   "MORNING", "PLAYFUL"};
  loadWords();
  for (auto _ : state)
    for (const char* word : words)
      benchmark::DoNotOptimize(TurnValidation::IsWordOrWordPrefix(word));
  // Counts eight items a round, so the reported rate is in single lookups.
  state.SetItemsProcessed(state.iterations() * std::size(words));
}
BENCHMARK(LookUpWords);

static void WordsOfTwelveLetters(benchmark::State& state) {
  loadWords();
  for (auto _ : state) benchmark::DoNotOptimize(TurnValidation::FindAllWords("AEIRSTLNODGU", 3));
}
BENCHMARK(WordsOfTwelveLetters)->Unit(benchmark::kMillisecond);
