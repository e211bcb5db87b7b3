/*
 * Tests the crossword rules on small boards, and the word list by itself. A board is described by
 * its size and special cells, judge() takes the tiles of one move, and the points show whether it
 * was accepted and which bonuses counted.
 */
#include <gtest/gtest.h>

#include "backend/club_board/Crossword.h"
#include "backend/club_board/WordList.h"
#include "backend/store/Samples.h"
#include "support/ClubRoom.h"

TEST(Crossword, JudgesOnAnUnevenBoard) {
  const Value letters = backend::Samples::Read("tables/letter_tiles.json");
  // In special_cells "row" is the place across and "col" the height, so the start is at (1, 3) and
  // the double word at (4, 3). Heights run from 0 to 3, and words going down begin at the greater
  // one.
  const Map type{
      {"col", 7}, {"row", 4}, {"special_cells", R"([{"row": 1, "col": 3, "special": "Start"},
      {"row": 4, "col": 3, "special": "DoubleWord"}, {"row": 4, "col": 0, "special": "TripleLetter"}])"}};
  backend::Crossword rules(type, letters.map());
  auto points = [&](const ClubRoom::Tiles& tiles) {
    // A refused move has no Play; the empty one stands in, so 0 below means refused.
    return rules.judge(tiles).value_or(backend::Crossword::Play()).points;
  };

  // The C lies on the start and the S on the double word: 6 points become 12.
  EXPECT_EQ(points(ClubRoom::Word("CATS", 1, 3)), 12);
  EXPECT_EQ(points(ClubRoom::Word("CATS", 3, 1)), 0);        // no start cell
  EXPECT_EQ(points(ClubRoom::Word("CATS", 1, 4, true)), 0);  // begins above the board
  rules.locked = ClubRoom::Word("CATS", 1, 3);
  // Only the three new tiles are placed. S, E and A count 1 each and the T counts 3 on the triple
  // letter, which makes 6; a double word counted again would give 12.
  EXPECT_EQ(points(ClubRoom::Word(".EAT", 4, 3, true)),
            6);  // the bonus under the locked S is spent
  EXPECT_EQ(points(ClubRoom::Word("SEAT", 4, 3, true)), 0);  // a cell is taken
  // Makes SCATS with the locked tiles: 1 for the S and 6 for the rest, without the spent bonus.
  EXPECT_EQ(points(ClubRoom::Word("S", 0, 3)), 7);
  // HO gives 5, and the two words across it give 7.
  EXPECT_EQ(points(ClubRoom::Word("HO", 2, 2)), 12);   // AH and TO count as well
  EXPECT_EQ(points({{{0, 3}, 19}, {{6, 0}, 19}}), 0);  // not in one line
  EXPECT_EQ(points(ClubRoom::Word("TEAS", 1, 2)), 0);  // CT is no word
}

TEST(Crossword, ABonusCountsForItsLetterOrForTheWord) {
  const Value letters = backend::Samples::Read("tables/letter_tiles.json");
  // CATS is worth 6 and its C 3. A letter bonus adds 3, 6 or 9; a word bonus multiplies the 6.
  for (auto [bonus, points] : {std::pair("DoubleLetter", 9),
                               {"TripleLetter", 12},
                               {"QuadrupleLetter", 15},
                               {"DoubleWord", 12},
                               {"TripleWord", 18},
                               {"QuadrupleWord", 24}}) {
    // The start lies under the S, away from the bonus under the C, so that the move is allowed
    // without affecting the points.
    const std::string cells = R"([{"row": 3, "col": 0, "special": "Start"},
                                  {"row": 0, "col": 0, "special": ")" +
                              std::string(bonus) + R"("}])";
    const Map type{{"col", 4}, {"row", 1}, {"special_cells", cells}};
    const auto play = backend::Crossword(type, letters.map()).judge(ClubRoom::Word("CATS", 0, 0));
    EXPECT_EQ(play.value_or(backend::Crossword::Play()).points, points) << bonus;
  }
}

TEST(Crossword, KnowsTheWordsAtBothEndsOfTheList) {
  for (const char* word : {"AA", "GARDEN", "ZYZZYVAS"}) EXPECT_TRUE(backend::isWord(word)) << word;
  // These include the beginning of a listed word, something past the last one, and two words with
  // a line break, which a bare text search through lines could take for a match.
  for (const char* word : {"", "A", "GARDE", "ZZZZZ", "CAT\nCATS", "APESHIT"})
    EXPECT_FALSE(backend::isWord(word)) << word;
}
