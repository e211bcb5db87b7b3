/*
 * Searches for moves by brute force and builds random positions to search in. Board tiles and
 * start positions serve as anchors, and the row and the column through each are scanned.
 * `scanBefore` walks back from the anchor and `scanAfter` walks on behind it; both lay hand tiles
 * through `tryEachTile`, which passes finished words to `record`. The tiles really lie in the
 * shared position while the scan recurses and are taken out on the way back, so after a search the
 * position is as it was.
 */
#pragma once
#include <cmath>

#include "match/computer/MoveFinder.h"
#include "match/words/TurnValidation.h"
#include "match/words/WordIndex.h"

namespace MoveFinder {
// The move finder without any short cut: it tries every order of tiles and looks every run up in
// the sorted list. The real one has to give the very same answers.
class LiteralFinder {
 public:
  LiteralFinder(MoveFinderStruct& s, TurnValidation::Dictionaries list) : _s(s), _list(list) {}

  std::vector<PossibleMove> moves;  // as recorded

  // Use one finder for one search: `moves` is not emptied here, and a leftover move would end an
  // `any` search before its first anchor. Random and BestOf shuffle the list and cut it to
  // `bestOf`.
  std::optional<PossibleMove> find(MoveType type, int bestOf, Random& random) {
    bool any = type == MoveType::Random || (type == MoveType::BestOf && bestOf == 1);
    _valued = type != MoveType::Random;
    std::vector<Cell*> anchors;
    for (Tile& tile : _s.board) anchors.push_back(tile.cell);
    for (Cell* cell : _s.startPositions) anchors.push_back(cell);
    // One move is enough here, so the loop ends after the first anchor that yields any. A finder
    // compared under the same seed has to draw in this same order.
    if (any) random.shuffle(anchors);
    for (size_t i = 0; i < anchors.size() && (!any || moves.empty()); ++i) {
      _anchor = anchors[i];
      scanBefore(0, false);
      scanBefore(0, true);
    }
    if (moves.empty()) return {};

    if (type == MoveType::Random || type == MoveType::BestOf) {
      random.shuffle(moves);
      if (int(moves.size()) > bestOf) moves.resize(size_t(bestOf));
    }
    const PossibleMove* best = &moves.front();
    for (const PossibleMove& option : moves) {
      // A bad move lays at least as many tiles for fewer points, or more tiles up to two. From 1
      // tile for 5 points it goes on to 2 tiles for 9, but not from there to 3 for 12.
      bool bad = (option.placedtiles() >= best->placedtiles() && option.points < best->points) ||
                 (option.placedtiles() > best->placedtiles() && option.placedtiles() <= 2);
      if (type == MoveType::BadMove ? bad : option.points > best->points) best = &option;
    }
    return *best;
  }

 private:
  Cell* step(const Cell& from, bool vertical, int steps) {
    return _s.cell(from.col + (vertical ? 0 : steps), from.row - (vertical ? steps : 0));
  }

  std::vector<Cell*> line(const Cell& from, bool vertical, int direction) {
    // Nearest cell first and without `from` itself, so `back()` is the far end of the run.
    std::vector<Cell*> cells;
    for (Cell* at = step(from, vertical, direction); at && at->tile;
         at = step(*at, vertical, direction))
      cells.push_back(at);
    return cells;
  }

  std::string run(Cell* cell, bool vertical) {
    for (Cell* before; (before = step(*cell, vertical, -1)) && before->tile;) cell = before;
    std::string text;
    for (; cell && cell->tile; cell = step(*cell, vertical, 1)) text += char(cell->tile->letter);
    return text;
  }

  // For each free tile that suits the word across: goes on after a prefix, records a word,
  // and then does `also`.
  void tryEachTile(Cell& cell, bool vertical, int goOnAt, auto also) {
    for (Tile& tile : _s.hand) {
      if (tile.cell) continue;
      MoveFinder::PutTileInCell(tile, cell);
      if (std::string across = run(&cell, !vertical);
          across.size() == 1 || TurnValidation::IsWord(across, _list)) {
        std::string word = run(&cell, vertical);
        int kind = TurnValidation::IsWordOrWordPrefix(word, _list);
        if (kind == 1) scanAfter(goOnAt, vertical);
        if (kind == 2) record(word, vertical);
        // Called even when the run is no prefix: AT may begin no word in the list and still become
        // CAT with a tile before it.
        also();
      }
      MoveFinder::RemoveTileFromCell(tile);
    }
  }

  void scanBefore(int offset, bool vertical) {
    Cell* cell = step(*_anchor, vertical, -offset);
    if (!cell) return;
    // Behind a laid tile or a blocker no further tile is needed in front, so the cells after the
    // anchor are tried from here too. Along several laid tiles this finds the same move again.
    // Each repeat is recorded, and as the test compares counts, none may be dropped.
    if (cell->tile || cell->blocked) scanAfter(1, vertical);
    if (cell->tile) return scanBefore(offset + 1, vertical);
    if (!cell->blocked) tryEachTile(*cell, vertical, 1, [&] { scanBefore(offset + 1, vertical); });
  }

  void scanAfter(int offset, bool vertical) {
    Cell* cell = step(*_anchor, vertical, offset);
    if (!cell) return;
    if (cell->tile) return scanAfter(offset + 1, vertical);
    if (!cell->blocked) tryEachTile(*cell, vertical, offset + 1, [] {});
  }

  int value(const Cell& through, bool vertical) {
    float factor = through.wordMult, letters = through.letterMult * float(through.tile->value),
          bonus = 0;
    // `through` gives its letter but not its point bonus. The other cells of a row add theirs,
    // those of a column do not.
    for (int direction : {vertical ? -1 : 1, vertical ? 1 : -1}) {
      for (Cell* cell : line(through, vertical, direction)) {
        factor *= cell->wordMult;
        letters += cell->letterMult * float(cell->tile->value);
        bonus += vertical ? 0 : float(cell->pointBonus);
      }
    }
    // In the default mode `nearbyint` takes halves to the even number: 1.5 * 3 gives 4, 1.5 * 5
    // gives 8.
    return int(std::nearbyint(factor * (letters + bonus)));
  }

  void record(const std::string& word, bool vertical) {
    PossibleMove& move = moves.emplace_back();
    move.setValues(_s.hand, word, vertical);
    if (!_valued) return;
    const Cell& first = *move.data.front().second;
    move.points = value(first, vertical);
    for (auto [tile, cell] : move.data) move.points += value(*cell, !vertical);
    auto before = line(first, vertical, -1);
    move.firstCell = before.empty() ? &first : before.back();
  }

  MoveFinderStruct& _s;
  TurnValidation::Dictionaries _list;
  Cell* _anchor = nullptr;
  bool _valued = true;
};

// A board with multipliers, loot and blockers on which some moves have been played, and a hand of
// so many tiles.
inline MoveFinderStruct SamplePosition(int cols, int rows, int movesPlayed, size_t handSize,
                                       const WordIndex& words, Random& random) {
  constexpr std::string_view bag =
      "AAAAAAAAABBCCCDDDDEEEEEEEEEEEEFFGGGHHHIIIIIIIIJKKLLLLLMMMNNNNNNOOOOOOOPPPQRRRRRRSSSSS"
      "TTTTTTUUUVVWWXYYZ";
  MoveFinderStruct s(cols, rows);
  for (Cell& cell : s.cells) {
    int kind = random.whole(0, 40);
    if (kind < 4) cell.addLetterMult(kind < 3 ? 2 : 2.5f);
    if (kind == 4 || kind == 5) cell.addWordMult(kind == 4 ? 3 : 1.5f);
    if (kind == 6) cell.addPointBonus(10);
    if (kind == 7) cell.setBlocked();
  }
  s.addAvailableStartPosition(cols / 2, rows / 3);
  auto deal = [&](size_t count) {
    s.hand.clear();
    while (s.hand.size() < count) {
      char letter = bag[size_t(random.whole(0, int(bag.size())))];
      // References run from 10 in hand order; the test takes 10 off to get a tile's place in the
      // hand.
      s.addTileToHand(char16_t(letter), 1 + letter % 5, 10 + int(s.hand.size()));
    }
  };
  for (; movesPlayed > 0; --movesPlayed) {
    deal(7);
    auto move = MoveFinder::FindMoves(s, MoveType::BestOf, 8, words, random);
    // An attempt without a move still counts, so the board may hold fewer moves than
    // `movesPlayed`.
    if (!move) continue;
    for (auto [tile, cell] : move->data)
      s.addTileToBoard(tile->letter, tile->value, cell->col, cell->row);
    s.startPositions.clear();
  }
  deal(handSize);
  return s;
}
}  // namespace MoveFinder
