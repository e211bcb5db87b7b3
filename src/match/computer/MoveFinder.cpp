/*
 * Chooses a move by trying candidates on a copy of the board. FindMoves gathers anchor cells, has
 * MoveScanner list the moves through them, draws a sample if the move type asks for it, and rates
 * each remaining move by laying it on the copy. A LaidMove takes its tiles up again when it goes
 * out of scope, so each candidate meets the same board. The result points into the copy and must
 * not outlive it.
 */
#include "match/computer/MoveFinder.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <stdexcept>

#include "match/board/Letters.h"
#include "match/computer/MoveScanner.h"

namespace MoveFinder {

// --- The copy of the board ---

static Cell& existing(Cell* cell) {
  // Filling in a cell outside the grid throws, whereas cell() by itself answers with null.
  if (!cell) throw std::out_of_range("NO SUCH CELL ON THE BOARD!");
  return *cell;
}

MoveFinderStruct::MoveFinderStruct(int cols, int rows) : cols(cols), rows(rows) {
  // The order must match the index row * cols + col in cell(). Once tiles or start positions point
  // at cells, the vector must not grow.
  for (int row = 0; row < rows; ++row)
    for (int col = 0; col < cols; ++col) cells.push_back({col, row});
}

void MoveFinderStruct::addTileToHand(char16_t letter, int value, int reference) {
  hand.push_back({letter, value, reference, true});
}
void MoveFinderStruct::addTileToBoard(char16_t letter, int value, int col, int row) {
  Cell& place = existing(cell(col, row));
  // A deque keeps its elements in place when it grows at the end, so the pointer stored in the
  // cell stays good.
  MoveFinder::PutTileInCell(board.emplace_back(Tile{letter, value, 0, false}), place);
}
void MoveFinderStruct::addAvailableStartPosition(int col, int row) {
  startPositions.push_back(&existing(cell(col, row)));
}
void MoveFinderStruct::addLetterMultiplier(int col, int row, float multiplier) {
  existing(cell(col, row)).addLetterMult(multiplier);
}
void MoveFinderStruct::addWordMultiplier(int col, int row, float multiplier) {
  existing(cell(col, row)).addWordMult(multiplier);
}
void MoveFinderStruct::addPointBonus(int col, int row, int bonus) {
  existing(cell(col, row)).addPointBonus(bonus);
}
void MoveFinderStruct::addBlocked(int col, int row) { existing(cell(col, row)).setBlocked(); }

void MoveFinder::PutTileInCell(Tile& tile, Cell& cell) {
  tile.setCellFromMediator(&cell);
  cell.setTileFromMediator(&tile);
}

void MoveFinder::RemoveTileFromCell(Tile& tile) {
  // The cell goes first, as it is reached through the tile's own pointer. A tile that lies nowhere
  // is left as it is.
  if (tile.cell) tile.cell->setTileFromMediator(nullptr);
  tile.setCellFromMediator(nullptr);
}

// --- A move ---

void PossibleMove::setValues(const std::deque<Tile>& handState, std::string mainWord,
                             bool vertical) {
  *this = {{}, std::move(mainWord), vertical};
  // Stores addresses of the given tiles, so this must be the living hand and not a temporary copy.
  for (const Tile& tile : handState)
    if (tile.cell) data.emplace_back(&tile, tile.cell);
}

std::vector<int> PossibleMove::serialize() const {
  std::vector<int> numbers;
  // A tile with id 12 on column 4, row 7 gives 12, 4, 7.
  for (auto [tile, cell] : data)
    numbers.insert(numbers.end(), {tile->reference, cell->col, cell->row});
  return numbers;
}

std::optional<std::array<int, 2>> PossibleMove::tileDestination(int tileReference) const {
  for (auto [tile, cell] : data)
    if (tile->reference == tileReference) return std::array{cell->col, cell->row};
  return {};
}

std::string PossibleMove::toString() const {
  std::string text;
  for (auto [tile, cell] : data) {
    if (!text.empty()) text += ", ";
    text += "Tile " + std::to_string(tile->reference) + " [" + Letters::Text(tile->letter) +
            "] to cell (" + std::to_string(cell->col) + "," + std::to_string(cell->row) + ")";
  }
  return text + " to form " + word;
}

// --- Choosing ---

namespace {
// One of the scanner's moves, lying on the board for as long as this lives.
class LaidMove {
 public:
  LaidMove(MoveFinderStruct& s, const MoveScanner& moves, size_t move)
      : _s(s), _isVertical(moves.isVertical(move)) {
    auto cell = moves.cells(move).begin();
    for (Tile& tile : s.hand) {
      // The scanner keeps one entry for each tile of the hand, so the iterator must advance for
      // unused tiles too.
      if (Cell* place = *cell++) {
        MoveFinder::PutTileInCell(tile, *place);
        if (!placedTiles++) _first = place;
      }
    }
  }
  ~LaidMove() {
    for (Tile& tile : _s.hand) MoveFinder::RemoveTileFromCell(tile);
  }

  int placedTiles = 0;

  // Not the score: a tile without a word across counts a second time, which favours long moves.
  int calculatePoints() const {
    // Adds the main word to the run across each laid tile. Two new tiles of 1 and 3 in a row,
    // without neighbours or premiums, give 4 + 1 + 3 = 8.
    int points = runValue(*_first, _isVertical);
    for (const Tile& tile : _s.hand)
      if (tile.cell) points += runValue(*tile.cell, !_isVertical);
    return points;
  }

  PossibleMove toMove(bool valued) const {
    const Cell* start = _first;
    // Walks back against the reading order; the last cell visited is where the word begins.
    eachBeside(*_first, _isVertical, -1, [&](const Cell& cell) { start = &cell; });
    std::string word = Letters::Text(start->tile->letter);
    eachBeside(*start, _isVertical, 1,
               [&](const Cell& cell) { word += Letters::Text(cell.tile->letter); });
    PossibleMove move;
    move.setValues(_s.hand, std::move(word), _isVertical);
    if (valued) {
      move.points = calculatePoints();
      move.firstCell = start;
    }
    return move;
  }

 private:
  // The unbroken line of tiles on one side of the cell.
  void eachBeside(const Cell& from, bool vertical, int step, auto visit) const {
    for (Cell* at = _s.along(from, vertical, step); at && at->tile;
         at = _s.along(*at, vertical, step))
      visit(*at);
  }

  // Bonuses count only along a row, and not under the tile itself.
  int runValue(const Cell& through, bool vertical) const {
    // Word factors multiply each other and also apply to loot. A tile of 4 on a double letter
    // beside a 1 on a double word gives (8 + 1) * 2 = 18; loot of 5 under the second tile of a row
    // makes it 28.
    float factor = through.wordMult, letters = through.letterMult * float(through.tile->value),
          bonus = 0;
    auto add = [&](const Cell& cell) {
      factor *= cell.wordMult;
      letters += cell.letterMult * float(cell.tile->value);
      if (!vertical) bonus += float(cell.pointBonus);
    };
    eachBeside(through, vertical, vertical ? -1 : 1, add);
    eachBeside(through, vertical, vertical ? 1 : -1, add);
    // The clamp keeps the value within what an int can hold. Halves go to the even number in the
    // default rounding mode, so 2.5 becomes 2.
    return int(std::nearbyint(std::clamp(factor * (letters + bonus), -1e6f, 1e6f)));
  }

  MoveFinderStruct& _s;
  bool _isVertical;
  const Cell* _first = nullptr;  // of the first tile in the order of the hand
};

struct Rating {
  int placedTiles, points;
};

// Strictly more, so among equals the earlier move stays.
bool isBetter(Rating option, Rating best) { return option.points > best.points; }

bool isWorse(Rating option, Rating best) {
  // Two tiles replace one whatever they score. Beyond that, a move needs at least as many tiles
  // and fewer points: three tiles at 5 replace two at 9, but three at 20 do not replace one at 3.
  if (option.placedTiles > best.placedTiles && option.placedTiles <= 2) return true;
  return option.placedTiles >= best.placedTiles && option.points < best.points;
}

// Each move takes the place of the chosen one when it is preferred to it.
size_t choose(MoveFinderStruct& s, const MoveScanner& moves, const std::vector<size_t>& among,
              bool (*preferred)(Rating, Rating)) {
  // `among` must not be empty, or this 0 would be returned without standing for a choice.
  size_t chosen = 0;
  std::optional<Rating> best;
  for (size_t move : among) {
    LaidMove laid(s, moves, move);
    Rating option{laid.placedTiles, laid.calculatePoints()};
    if (best && !preferred(option, *best)) continue;
    best = option;
    chosen = move;
  }
  return chosen;
}
}  // namespace

std::optional<PossibleMove> MoveFinder::FindMoves(MoveFinderStruct& s, MoveType moveType,
                                                  int bestOf, const WordIndex& words,
                                                  Random& random) {
  bool drawsLots = moveType == MoveType::Random || moveType == MoveType::BestOf;
  size_t sample = moveType == MoveType::BestOf ? size_t(std::max(bestOf, 1)) : 1;
  // A sample of one needs no comparison, so the scan may stop at the first anchor that yields a
  // move. The anchors are shuffled for this, or the earliest tiles would be favoured.
  bool takesAny = drawsLots && sample == 1;

  std::vector<const Cell*> anchors;
  for (const Tile& tile : s.board) anchors.push_back(tile.cell);
  anchors.insert(anchors.end(), s.startPositions.begin(), s.startPositions.end());
  if (takesAny) random.shuffle(anchors);

  MoveScanner moves(s, words);
  for (const Cell* anchor : anchors) {
    moves.AnalyzeCell(*anchor);
    if (takesAny && moves.count()) break;
  }
  if (!moves.count()) return {};

  std::vector<size_t> among(moves.count());
  std::iota(among.begin(), among.end(), 0);
  if (drawsLots) {
    random.shuffle(among);
    // With 40 moves, a sample of 5 leaves 5 and a sample of 100 leaves all 40.
    among.resize(std::min(among.size(), sample));
  }
  size_t chosen = choose(s, moves, among, moveType == MoveType::BadMove ? isWorse : isBetter);
  // Laid once more, since choose() has taken it up again; the temporary holds the tiles in place
  // until toMove() is done.
  return LaidMove(s, moves, chosen).toMove(moveType != MoveType::Random);
}
}  // namespace MoveFinder
