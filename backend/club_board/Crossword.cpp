/*
 * Decides whether tiles laid on a word board make a legal play, and what it is worth. judge finds
 * the line in which the new tiles lie, then has runThrough read the word along it and the crossing
 * word at each new tile. Both kinds of tiles count as one row of letters there, but only new ones
 * earn bonuses. Nothing here adds a play to `locked`.
 */
#include "backend/club_board/Crossword.h"

#include <cstdlib>

#include "backend/club_board/WordList.h"
#include "base/Json.h"

namespace backend {
Crossword::Crossword(const Map& boardType, const Map& letters)
    : _cols(boardType["col"].toInt().value()),
      _rows(boardType["row"].toInt().value()),
      _letters(letters) {
  // A name that is missing here makes at() throw below, so a new kind of cell needs its entry
  // first.
  static const std::map<std::string_view, Cell> kinds{{"None", {}},
                                                      {"Start", {.start = true}},
                                                      {"DoubleLetter", {.letterFactor = 2}},
                                                      {"TripleLetter", {.letterFactor = 3}},
                                                      {"QuadrupleLetter", {.letterFactor = 4}},
                                                      {"DoubleWord", {.wordFactor = 2}},
                                                      {"TripleWord", {.wordFactor = 3}},
                                                      {"QuadrupleWord", {.wordFactor = 4}}};
  const Value specials = Json::Read(boardType["special_cells"].text()).value();
  for (const Value& each : specials.list())  // the table's "row" is the column, its "col" the row
    _specials[{*each["row"].toInt(), *each["col"].toInt()}] = kinds.at(each["special"].text());
}

Crossword::Cell Crossword::cell(Place place) const {
  return _specials.contains(place) ? _specials.at(place) : Cell();
}

bool Crossword::isFree(Place place) const {
  return place.col >= 0 && place.col < _cols && place.row >= 0 && place.row < _rows &&
         !locked.contains(place);
}

// Distance is counted in steps along columns and rows: on 15 by 15 the middle is (7, 7), and a
// start at (3, 7) is 4 away. Of equally near ones the last visited stays.
Crossword::Place Crossword::middleStart() const {
  std::map<int, Place> byDistance;
  for (auto [place, kind] : _specials)
    if (kind.start)
      byDistance[std::abs(place.col - _cols / 2) + std::abs(place.row - _rows / 2)] = place;
  return byDistance.empty() ? Place() : byDistance.begin()->second;
}

// The place may be anywhere in the word, but has to hold a tile: the walk goes back to the first
// filled cell, then forward to the next gap.
Crossword::Run Crossword::runThrough(Place place, Place step, const Tiles& laid) const {
  auto at = [&](int steps) {
    return Place{place.col + step.col * steps, place.row + step.row * steps};
  };
  auto filled = [&](int steps) { return laid.contains(at(steps)) || locked.contains(at(steps)); };
  int steps = 0, factor = 1;
  while (filled(steps - 1)) --steps;
  Run run;
  for (; filled(steps); ++steps, ++run.length) {
    const bool isNew = laid.contains(at(steps));
    const Cell bonus = isNew ? cell(at(steps)) : Cell();
    const Value& letter = _letters[std::to_string((isNew ? laid : locked).at(at(steps)))];
    run.text += letter["letter"].text();
    run.points += letter["value"].toInt().value_or(0) * bonus.letterFactor;
    run.newTiles += isNew;
    factor *= bonus.wordFactor;
  }
  // Only now, since a word bonus also counts for letters before it. Letters worth 1, 3 and 1, with
  // new tiles on a double letter for the 3 and a double word for the last, give (1 + 6 + 1) * 2 =
  // 16.
  run.points *= factor;
  return run;
}

std::optional<Crossword::Play> Crossword::judge(const Tiles& laid) const {
  // Words read downwards go towards smaller row numbers.
  constexpr Place across{1, 0}, down{0, -1};
  if (laid.empty()) return {};
  bool anchored = false;
  for (auto [place, letter] : laid) {
    if (!isFree(place) || !_letters.has(std::to_string(letter))) return {};
    anchored = anchored || cell(place).start;
  }

  const Place first = laid.begin()->first;
  auto reach = [&](Place step) {
    const Run run = runThrough(first, step, laid);
    // New tiles decide first, then length. A single tile has one either way, so the longer word
    // becomes the main one; a tie goes across.
    return std::pair(run.newTiles, run.length);
  };
  const bool isAcross = reach(across) >= reach(down);
  std::vector runs{runThrough(first, isAcross ? across : down, laid)};
  if (runs[0].newTiles < laid.size()) return {};  // not in one line, or with a gap
  for (auto [place, letter] : laid)
    runs.push_back(runThrough(place, isAcross ? down : across, laid));

  Play play{runs[0].text};
  for (const Run& run : runs) {
    // A tile without neighbours in this direction forms no word.
    if (run.length == 1) continue;
    if (!isWord(run.text)) return {};
    // More tiles than new ones means that the word joins a locked one.
    anchored = anchored || size_t(run.length) > run.newTiles;
    play.longest = std::max(play.longest, run.length);
    play.points += run.points;
    play.isRude |= isRude(run.text);
  }
  // A lone tile, even on a start cell, leaves longest at 0 and is refused.
  return anchored && play.longest ? std::optional(play) : std::nullopt;
}
}  // namespace backend
