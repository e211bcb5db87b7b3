// What a device tells of its running match. The moves themselves go through the room service.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/store/Ledger.h"

namespace backend {
namespace {
constexpr int RoundsOfAMatch = 5, LongestWord = 16, MostPointsOfATurn = 10000;

bool isPlaying(Call& call) { return call.mine("personal").text("in_room").size() > 2; }

// Friends see it.
int gameStatusUpdate(Call& call) {
  if (!isPlaying(call)) return Refused;
  call.mine("users").set("current_round", call["round"]);
  return Done;
}

// Goals pay for words, so a match counts no more of them than it has rounds.
bool takesAnotherWord(Call& call) {
  Row& personal = call.mine("personal");
  std::string room = personal.text("in_room");
  if (personal.text("words_room") != room)
    personal.set("words_room", room).set("words_reported", 0);
  return personal.add("words_reported", 1).whole("words_reported") <= RoundsOfAMatch;
}

int gameTurnReport(Call& call) {
  std::string word = call.text("primary_word");
  int64_t points = call.whole("total_points");
  if (word.size() < 2 || !std::ranges::all_of(word, [](char c) { return c >= 'A' && c <= 'Z'; }))
    return BadField;
  if (!isPlaying(call) || !takesAnotherWord(call)) return Refused;
  Ledger(call).count("words_played");
  Row& best = call.mine("stats", "best_word");
  if (points > best.whole("c")) best.set("c", points).set("best_word", word);
  return Done;
}

const Commands turns{
    {"GameStatusUpdate", {whole("round", 1, RoundsOfAMatch)}, gameStatusUpdate},
    {"GameTurnReport",
     {json("words", 2000), line("primary_word", LongestWord),
      whole("primary_word_points", 0, MostPointsOfATurn),
      whole("total_points", 0, MostPointsOfATurn), whole("dl", 0, LongestWord),
      whole("dw", 0, LongestWord), whole("tl", 0, LongestWord), whole("tw", 0, LongestWord)},
     gameTurnReport},
};
}  // namespace
}  // namespace backend
