#pragma once
#include <optional>
#include <span>
#include <vector>

#include "match/computer/MoveFinder.h"
#include "match/words/WordIndex.h"

namespace MoveFinder {
// Lists the moves through an anchor cell: tiles are tried before it in every order, and after it
// for as long as they spell the beginning of a word, but not past a whole one. A move is listed
// once for each way to it, and in the order of the hand; the computer's chances and ties rest on
// that, so nothing is left out but what can lead to no word.
class MoveScanner {
 public:
  MoveScanner(MoveFinderStruct& s, const WordIndex& words);

  void AnalyzeCell(const Cell& anchor);  // horizontally, then vertically

  size_t count() const { return _vertical.size(); }
  bool isVertical(size_t move) const { return _vertical[move]; }
  // For each tile of the hand its cell, or none.
  std::span<Cell* const> cells(size_t move) const {
    return {&_found[move * _hand.size()], _hand.size()};
  }

 private:
  using Letter = WordIndex::Letter;
  using LetterSet = WordIndex::LetterSet;

  void enterLine(const Cell& anchor, bool vertical);
  void ScanLeft(int place);
  void ScanRight(int place, const WordIndex::Prefix& run);
  void RecordValidMove();

  void goOn(int end, const WordIndex::Prefix* run);
  template <class Then>
  void tryTiles(int place, LetterSet wanted, Then then);
  std::span<const Letter> between(int from, int to) const;
  int startOfRun(int end) const;
  int endOfRun(int start) const;
  LetterSet fitsAcross(const Cell& cell);

  MoveFinderStruct& _s;
  const WordIndex& _words;
  std::vector<Letter> _hand;
  // By direction and cell, once it has been asked.
  std::vector<std::optional<LetterSet>> _fitsAcross[2];

  // The line that is being scanned, in reading order.
  bool _isVertical = false;
  std::vector<Cell*> _line;
  std::vector<Letter> _letters;  // 0 where it is empty
  int _afterAnchor = 0;          // the first empty place after the anchor
  std::vector<Cell*> _laid;      // by tile of the hand

  std::vector<Cell*> _found;  // _laid, as it was for each move
  std::vector<bool> _vertical;
};
}  // namespace MoveFinder
