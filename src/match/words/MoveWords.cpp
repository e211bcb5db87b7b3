// The part of TurnValidation that looks at the board: where tiles may lie, what they spell and what
// that is worth.
#include <algorithm>

#include "core/helpers/SettingHelpers.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/flow/MatchState.h"
#include "match/players/Player.h"
#include "match/words/TurnValidation.h"
#include "server/commands/Server.h"

namespace {

using Orientation = TurnValidation::Orientation;

Orientation orientationOf(const TurnValidation::Tiles& placed) {
  bool inRow = placed.size() == 1 || placed[0]->cell()->row() == placed[1]->cell()->row();
  return inRow ? Orientation::Horizontal : Orientation::Vertical;
}

}  // namespace

void TurnValidation::create() {
  node().need<MatchState>().onPreTurn.listen(this, [this](Turn& turn) { preTurn(turn); });
}

void TurnValidation::preTurn(const Turn& turn) { _currentPlayer = turn.player(); }

TurnValidation::Tiles TurnValidation::getPlacedTiles() const {
  Tiles placed = _currentPlayer ? _currentPlayer->tilesInHand() : Tiles();
  std::erase_if(placed, [](Tile* tile) { return !tile->cell(); });
  return placed;
}

bool TurnValidation::validTilePlacement() const {
  Tiles placed = getPlacedTiles();
  auto mayLie = [](const Tile* tile) { return !tile->isLocked() && !tile->cell()->blocked(); };
  if (placed.empty() || !std::ranges::all_of(placed, mayLie)) return false;
  Word line = expandFromCell(*placed[0]->cell(), orientationOf(placed));
  auto inLine = [&](Tile* tile) { return std::ranges::count(line.tiles(), tile) > 0; };
  auto connects = [](Tile* tile) {
    return tile->cell()->special() == GameBoardCell::Special::Start ||
           tile->cell()->touchesPlayedTile();
  };
  return std::ranges::all_of(placed, inLine) && std::ranges::any_of(placed, connects);
}

bool TurnValidation::validPlacement() const {
  return node().need<GameBoardManager>().ghostRequirementsMet() && validTilePlacement();
}

TurnValidation::WordCollection TurnValidation::placedWords() const {
  Tiles placed = getPlacedTiles();
  if (placed.empty()) return WordCollection();
  Orientation along = orientationOf(placed);
  Orientation across =
      along == Orientation::Horizontal ? Orientation::Vertical : Orientation::Horizontal;
  // The line of the move, and a word across each of its new tiles.
  std::vector<Word> runs{expandFromCell(*placed[0]->cell(), along)};
  for (Tile* tile : placed) runs.push_back(expandFromCell(*tile->cell(), across));

  // A single tile has no direction: the longer of its two words is the main one.
  const bool readsAcross = placed.size() == 1 && runs[1].length() > runs[0].length();
  WordCollection words(runs[readsAcross]);
  for (Word& run : runs)
    if (run.length() > 1) words.addWord(std::move(run));
  return words;
}

TurnValidation::Word TurnValidation::expandFromCell(const GameBoardCell& cell,
                                                    Orientation orientation) {
  int cols = orientation == Orientation::Horizontal ? 1 : 0,
      rows = cols - 1;  // rows count upwards, words read down
  Word word;
  for (const GameBoardCell* at = &cell; at && at->tile(); at = at->beside(cols, rows))
    word.append(*at->tile());
  for (const GameBoardCell* at = cell.beside(-cols, -rows); at && at->tile();
       at = at->beside(-cols, -rows))
    word.prepend(*at->tile());
  return word;
}

std::string TurnValidation::Word::text() const {
  std::string text;
  for (const Tile* tile : _tiles) text += tile->text();
  return text;
}

int TurnValidation::Word::points() const {
  constexpr int tilesForBonus = 7;
  constexpr double limit = 1e6;  // keeps every sum of a match an int
  double letters = 0, factor = 1;
  for (const Tile* tile : _tiles) {
    const GameBoardCell* cell = tile->cell();
    letters += tile->value() * (cell ? cell->letterMultiplier() : 1);
    factor *= cell ? cell->wordMultiplier() : 1;
  }
  int bonus = std::ranges::count_if(_tiles, &Tile::inHand) >= tilesForBonus
                  ? SettingHelpers::settingInt(Setting::SevenTilesBonus)
                  : 0;
  return int(std::clamp(letters * factor, -limit, limit)) + bonus;
}

TurnValidation::WordCollection::WordCollection(Word primaryWord)
    : _primaryWord(std::move(primaryWord)) {
  std::ranges::copy_if(_primaryWord.tiles(), std::back_inserter(_playedTiles), &Tile::inHand);
}

void TurnValidation::WordCollection::addWord(Word word) {
  if (!word.isValid()) return _invalidWords.push_back(std::move(word));
  for (Tile* tile : word.tiles())
    if (tile->played() && !std::ranges::count(_extendedTiles, tile)) _extendedTiles.push_back(tile);
  push_back(std::move(word));
}

int TurnValidation::WordCollection::points() const {
  int sum = 0;
  for (const Word& word : *this) sum += word.points();
  return sum;
}

void TurnValidation::WordCollection::report() const {
  using Special = GameBoardCell::Special;
  Map wordPoints;
  for (const Word& word : *this) wordPoints.set(word.text(), word.points());
  auto tilesOn = [this](Special special) {
    return int(std::ranges::count_if(_primaryWord.tiles(), [=](Tile* tile) {
      return tile->cell() && tile->cell()->special() == special;
    }));
  };
  Server::GameTurnReport(wordPoints, _primaryWord.text(), _primaryWord.points(), points(),
                         tilesOn(Special::DoubleLetter), tilesOn(Special::DoubleWord),
                         tilesOn(Special::TripleLetter), tilesOn(Special::TripleWord));
}

bool TurnValidation::WordCollection::trapped() const {
  return std::ranges::any_of(_playedTiles,
                             [](Tile* tile) { return tile->cell() && tile->cell()->isTrapped(); });
}
