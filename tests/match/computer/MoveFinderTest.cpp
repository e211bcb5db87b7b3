/*
 * Checks the move search on small hand-made positions, then against the brute-force finder on
 * random ones. The helpers set up a board with a hand, search it with a fixed seed and turn the
 * result into one line of text, so that two moves can be compared whole. A found move points into
 * its position, which therefore has to outlive it.
 */
#include <gtest/gtest.h>

#include "engine/scene/Resources.h"
#include "match/computer/LiteralFinder.h"
#include "match/computer/MoveScanner.h"
#include "support/Stage.h"

using MoveFinder::MoveFinderStruct;
using MoveFinder::MoveType;
using MoveFinder::PossibleMove;

static MoveFinderStruct withHand(std::string_view letters) {
  MoveFinderStruct s(9, 5);
  for (char letter : letters)
    s.addTileToHand(char16_t(letter), letter == 'C' ? 3 : 1, 3 + 2 * int(s.hand.size()));
  return s;
}

static std::optional<PossibleMove> findAmong(const std::vector<std::string>& words,
                                             MoveFinderStruct& s,
                                             MoveType type = MoveType::AbsoluteBest) {
  Random random(1);
  return MoveFinder::MoveFinder::FindMoves(s, type, 1, WordIndex(words), random);
}

static std::string allOf(const std::optional<PossibleMove>& move) {
  if (!move) return "no move";
  auto* first = move->firstCell;
  return move->toString() + (move->isVertical ? " down, " : " across, ") +
         std::to_string(move->points) + " from " +
         (first ? std::to_string(first->col) + "," + std::to_string(first->row) : "nowhere");
}

TEST(MoveFinder, ValuesLoneTilesTwiceAndLootOnlyBesideTheFirstTile) {
  // CAT lies on (0,0) to (2,0): 3 + 2*1 + 1 = 6, and 6 again for each tile alone downwards. The
  // bonus under the first tile of the hand is left out: with C first the 10 under T counts and
  // makes 22, with T first it does not and 12 remain.
  for (auto [hand, points] : {std::pair{"CAT", 22}, {"TCA", 12}}) {
    auto s = withHand(hand);
    s.addAvailableStartPosition(0, 0);
    s.addLetterMultiplier(1, 0, 2);
    s.addPointBonus(2, 0, 10);
    s.addBlocked(0, 1);
    EXPECT_EQ(findAmong({"CAT"}, s)->points, points) << hand;
  }
}

TEST(MoveFinder, ReadsDownwardsAndTellsWhereTilesGo) {
  auto s = withHand("TXC");
  s.addTileToBoard('A', 1, 8, 2);  // no room to the right
  auto move = findAmong({"CAT"}, s);
  // CAT gives 3 + 1 + 1, and the two laid tiles count again across with 1 + 3, which makes 9.
  EXPECT_EQ(allOf(move),
            "Tile 3 [T] to cell (8,1), Tile 7 [C] to cell (8,3) to form CAT down, 9 from 8,3");
  EXPECT_EQ(move->serialize(), (std::vector{3, 8, 1, 7, 8, 3}));
  EXPECT_FALSE(move->isPartOfMove(5));
  EXPECT_EQ(findAmong({"CAT"}, s, MoveType::Random)->points, -1);
  EXPECT_FALSE(s.cell(8, 1)->tile);

  auto noTiles = withHand(""), noAnchor = withHand("CAT"), foreign = withHand("C?T");
  noTiles.addTileToBoard('A', 1, 4, 2);
  foreign.addTileToBoard(u'Ä', 1, 4, 2);
  // One has no hand, one has nothing to join, and one has a letter that fits neither word. An A
  // that already lies on the board is no move by itself.
  for (auto* barren : {&noTiles, &noAnchor, &foreign})
    for (auto type :
         {MoveType::AbsoluteBest, MoveType::Random, MoveType::BestOf, MoveType::BadMove})
      EXPECT_FALSE(findAmong({"A", "CAT"}, *barren, type));
}

// A rude word counts, but no search offers one, not even across the word that it lays.
TEST(MoveFinder, CrossesLettersToNoRudeWord) {
  Stage stage;
  constexpr auto list = TurnValidation::Dictionaries::SOWPODS;
  TurnValidation::LoadDictionary("CLASS\nPENIS\nSO\n", "", "");
  // After the first four letters the S makes CLASS. After the others it would make only the rude
  // word, and SO shares no letter with them.
  for (auto [laid, found] : {std::pair{"CLAS", true}, {"PENI", false}}) {
    auto s = withHand("SO");
    for (int col = 0; col < 4; ++col) s.addTileToBoard(char16_t(laid[col]), 1, col, 2);
    Random random(1);
    EXPECT_EQ(MoveFinder::MoveFinder::FindMoves(s, MoveType::AbsoluteBest, 1,
                                                TurnValidation::Index(list), random)
                  .has_value(),
              found)
        << laid;
  }
}

// FINDER_POSITIONS=2000 compares so many.
TEST(MoveFinder, AnswersExactlyAsTheLiteralOne) {
  Stage stage;
  constexpr auto list = TurnValidation::Dictionaries::AI;
  TurnValidation::LoadDictionary("", *Resources::Read("words/computer.txt"), "");
  const WordIndex& words = TurnValidation::Index(list);
  const char* asked = std::getenv("FINDER_POSITIONS");
  size_t recorded = 0;
  for (int seed = 0; seed < (asked ? std::atoi(asked) : 90); ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    auto s = MoveFinder::SamplePosition(11, 7, seed % 7, asked ? 7 : 4 + seed % 2, words, random);
    if (seed % 3 == 0) s.addAvailableStartPosition(random.whole(0, 11), random.whole(0, 7));
    // Multiples of 6 are also multiples of 3, so a start position has just been added and `back()`
    // has one to return.
    if (seed % 6 == 0) s.startPositions.back()->setBlocked();

    MoveFinder::LiteralFinder literal(s, list);
    // This type neither shuffles nor cuts the list, so it can be compared by index as long as the
    // scanner gets the anchors in the same order.
    literal.find(MoveType::AbsoluteBest, 1, random);
    MoveFinder::MoveScanner scanner(s, words);
    for (auto& tile : s.board) scanner.AnalyzeCell(*tile.cell);
    for (auto* cell : s.startPositions) scanner.AnalyzeCell(*cell);
    ASSERT_EQ(scanner.count(), literal.moves.size());
    for (size_t i = 0; i < scanner.count(); ++i)
      for (auto [tile, cell] : literal.moves[i].data)
        ASSERT_EQ(scanner.cells(i)[tile->reference - 10], cell) << i;
    recorded += scanner.count();

    using enum MoveType;
    // The enumerator Random hides the class of that name here, hence `::Random`. Each finder gets
    // its own generator with the same seed, so both have to draw alike.
    for (auto [type, bestOf] :
         {std::pair{AbsoluteBest, 1}, {BadMove, 1}, {Random, 1}, {BestOf, 1}, {BestOf, 6}}) {
      ::Random one(seed), other(seed);
      EXPECT_EQ(allOf(MoveFinder::MoveFinder::FindMoves(s, type, bestOf, words, one)),
                allOf(MoveFinder::LiteralFinder(s, list).find(type, bestOf, other)));
    }
  }
  // Keeps the comparison from passing on positions with hardly a move in them.
  EXPECT_GT(recorded, 2000u);
}
