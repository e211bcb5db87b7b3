/*
 * Searches one row or column at a time, depth first, with the word index cutting off hopeless
 * branches. AnalyzeCell loads the line, ScanLeft fills places from the anchor backwards, and
 * ScanRight continues behind it. `_letters` and `_laid` describe the current branch and are
 * restored as it unwinds; the cells of the board are only read. Each word found stores a copy of
 * `_laid`.
 */
#include "match/computer/MoveScanner.h"

namespace MoveFinder {
MoveScanner::MoveScanner(MoveFinderStruct& s, const WordIndex& words)
    : _s(s), _words(words), _laid(s.hand.size()) {
  // Runs parallel to `_laid`; the hand must keep its size and order from here on.
  for (const Tile& tile : s.hand) _hand.push_back(WordIndex::LetterOf(tile.letter));
  for (auto& known : _fitsAcross) known.resize(s.cells.size());
}

void MoveScanner::AnalyzeCell(const Cell& anchor) {
  for (bool vertical : {false, true}) {
    enterLine(anchor, vertical);
    // Places count in reading order, so a column starts at the top: of 15 rows, row 12 is place 2.
    int place = vertical ? _s.rows - 1 - anchor.row : anchor.col;
    _afterAnchor = endOfRun(place + 1);
    ScanLeft(place);
  }
}

void MoveScanner::enterLine(const Cell& anchor, bool vertical) {
  _isVertical = vertical;
  _line.clear();
  _letters.clear();
  Cell* cell = vertical ? _s.cell(anchor.col, _s.rows - 1) : _s.cell(0, anchor.row);
  for (; cell; cell = _s.along(*cell, vertical, 1)) {
    _line.push_back(cell);
    _letters.push_back(cell->tile ? WordIndex::LetterOf(cell->tile->letter) : 0);
  }
}

// Lays each free tile of the hand that has one of these letters and suits the word across, one
// after the other.
template <class Then>
void MoveScanner::tryTiles(int place, LetterSet wanted, Then then) {
  if (!wanted) return;
  // Asked only when some letter is wanted, as the first answer for a cell costs several lookups.
  wanted &= fitsAcross(*_line[place]);
  for (size_t tile = 0; tile < _hand.size(); ++tile) {
    // Two tiles with the same letter are both tried, which lists the move once for each.
    if (!(wanted >> _hand[tile] & 1) || _laid[tile]) continue;
    _laid[tile] = _line[place];
    _letters[place] = _hand[tile];
    then();
    _laid[tile] = nullptr;
  }
  // Each tile overwrites the one before, so clearing once is enough. A letter left here would
  // lengthen later runs.
  _letters[place] = 0;
}

// Everything from the next place on to _afterAnchor is filled.
void MoveScanner::ScanLeft(int place) {
  if (place < 0) return;
  // Evaluated at each call, since a newly laid tile can join the run to board tiles further back.
  auto run = [&] { return _words.root().then(between(startOfRun(_afterAnchor), _afterAnchor)); };
  LetterSet possible = _words.lettersBefore(between(place + 1, _afterAnchor));
  if (_letters[place] || _line[place]->blocked) {
    if (auto* beginning = run()) ScanRight(_afterAnchor, *beginning);
    if (possible >> _letters[place] & 1) ScanLeft(place - 1);
    return;
  }
  tryTiles(place, possible, [&] {
    // First takes the run as it stands, then extends it backwards with the tile still in place.
    goOn(_afterAnchor, run());
    ScanLeft(place - 1);
  });
}

// The place is empty, and `run` is what stands before it.
void MoveScanner::ScanRight(int place, const WordIndex::Prefix& run) {
  if (place == int(_line.size()) || _line[place]->blocked) return;
  // Jumps over tiles that already lie behind: with place 5 empty and 6 and 7 filled, the end is 8
  // and three letters are looked up together.
  int end = endOfRun(place + 1);
  tryTiles(place, run.continuations(), [&] { goOn(end, run.then(between(place, end))); });
}

void MoveScanner::goOn(int end, const WordIndex::Prefix* run) {
  if (!run) return;
  // The end is an empty place or the edge, so the whole run is judged. After CAR this branch stops
  // and does not try CARS.
  if (run->isWord())
    RecordValidMove();
  else
    ScanRight(end, *run);
}

void MoveScanner::RecordValidMove() {
  // Stored flat: with 7 tiles in the hand, move 2 begins at entry 14.
  _found.insert(_found.end(), _laid.begin(), _laid.end());
  _vertical.push_back(_isVertical);
}

std::span<const WordIndex::Letter> MoveScanner::between(int from, int to) const {
  return {_letters.data() + from, size_t(to - from)};
}

int MoveScanner::startOfRun(int end) const {
  while (end > 0 && _letters[end - 1]) --end;
  return end;
}

int MoveScanner::endOfRun(int start) const {
  while (start < int(_letters.size()) && _letters[start]) ++start;
  return start;
}

WordIndex::LetterSet MoveScanner::fitsAcross(const Cell& cell) {
  // Can be kept because only board tiles are looked at, and tiles being tried are not put on the
  // cells.
  auto& known = _fitsAcross[_isVertical][size_t(&cell - _s.cells.data())];
  if (known) return *known;
  auto beside = [&](int step) {
    std::vector<Letter> letters;
    for (Cell* at = _s.along(cell, !_isVertical, step); at && at->tile;
         at = _s.along(*at, !_isVertical, step))
      letters.insert(step < 0 ? letters.begin() : letters.end(),
                     WordIndex::LetterOf(at->tile->letter));
    return letters;
  };
  std::vector<Letter> before = beside(-1), after = beside(1);
  if (before.empty() && after.empty()) return *(known = WordIndex::AnyLetter);

  LetterSet fitting = 0;
  if (auto* beginning = _words.root().then(before)) {
    // Only letters of the hand are tested, so the set holds for this hand alone.
    for (Letter letter : _hand) {
      auto* word = beginning->then(letter);
      if (word && (word = word->then(after)) && word->isWord()) fitting |= 1u << letter;
    }
  }
  return *(known = fitting);
}
}  // namespace MoveFinder
