/*
 * Measures how long the best move takes to find, and how long a word list takes to index.
 * FindMoves draws 200 positions from the index of the chosen list, then solves them in each round
 * with one of two finders: the literal one, which gets the list's name, or the other, which gets
 * the index. Both lists are loaded before an index is asked for. IndexWords builds a new WordIndex
 * of the main list in each round.
 */
#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/scene/Resources.h"
#include "match/computer/LiteralFinder.h"

static constexpr auto computersList = TurnValidation::Dictionaries::AI,
                      mainList = TurnValidation::Dictionaries::SOWPODS;

static void loadBothLists() {
  TurnValidation::LoadDictionary(*Resources::Read("words/main.txt"),
                                 *Resources::Read("words/computer.txt"), "");
}

// The best move of 200 positions from the middle of a match. "slowest_ms" is the time of the
// hardest of them.
static void FindMoves(benchmark::State& state, bool literally, TurnValidation::Dictionaries list) {
  using Milliseconds = std::chrono::duration<double, std::milli>;
  loadBothLists();
  const WordIndex& words = TurnValidation::Index(list);
  // The fixed seed gives both finders the same random sequence to draw positions from, so their
  // times for one list can be compared.
  Random random(1);
  std::vector<MoveFinder::MoveFinderStruct> positions;
  // The third argument runs through 3, 4, 5, 6, 7 and over again, so each of these values gets 40
  // of the 200 positions.
  for (int i = 0; i < 200; ++i)
    positions.push_back(MoveFinder::SamplePosition(9, 9, 3 + i % 5, 7, words, random));

  // The start value is far above a real time, so the first round replaces it.
  std::vector<double> times(positions.size(), 1e9);
  for (auto _ : state) {
    for (size_t i = 0; i < positions.size(); ++i) {
      constexpr auto best = MoveFinder::MoveType::AbsoluteBest;
      auto start = std::chrono::steady_clock::now();
      benchmark::DoNotOptimize(
          literally ? MoveFinder::LiteralFinder(positions[i], list).find(best, 1, random)
                    : MoveFinder::MoveFinder::FindMoves(positions[i], best, 1, words, random));
      // Keeps the fastest round of each position, so a pause of the machine in one round doesn't
      // pass for a hard position. The counter then takes the largest of these minima.
      times[i] = std::min(times[i], Milliseconds(std::chrono::steady_clock::now() - start).count());
    }
  }
  state.SetItemsProcessed(state.iterations() * int64_t(positions.size()));
  state.counters["slowest_ms"] = std::ranges::max(times);
}
BENCHMARK_CAPTURE(FindMoves, computer, false, computersList)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FindMoves, computerLiterally, true, computersList)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FindMoves, allWords, false, mainList)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FindMoves, allWordsLiterally, true, mainList)->Unit(benchmark::kMillisecond);

static void IndexWords(benchmark::State& state) {
  loadBothLists();
  for (auto _ : state) benchmark::DoNotOptimize(WordIndex(TurnValidation::Dictionary(mainList)));
}
BENCHMARK(IndexWords)->Unit(benchmark::kMillisecond);
