#include <gtest/gtest.h>

#include "backend/club_board/Crossword.h"
#include "backend/club_board/WordList.h"
#include "backend/store/Samples.h"
#include "support/ClubRoom.h"

TEST(Crossword, JudgesOnAnUnevenBoard) {
  const Value letters = backend::Samples::Read("tables/letter_tiles.json");
  const Map type{
      {"col", 7}, {"row", 4}, {"special_cells", R"([{"row": 1, "col": 3, "special": "Start"},
      {"row": 4, "col": 3, "special": "DoubleWord"}, {"row": 4, "col": 0, "special": "TripleLetter"}])"}};
  backend::Crossword rules(type, letters.map());
  auto points = [&](const ClubRoom::Tiles& tiles) {
    return rules.judge(tiles).value_or(backend::Crossword::Play()).points;
  };

  EXPECT_EQ(points(ClubRoom::Word("CATS", 1, 3)), 12);
  EXPECT_EQ(points(ClubRoom::Word("CATS", 3, 1)), 0);        // no start cell
  EXPECT_EQ(points(ClubRoom::Word("CATS", 1, 4, true)), 0);  // begins above the board
  rules.locked = ClubRoom::Word("CATS", 1, 3);
  EXPECT_EQ(points(ClubRoom::Word(".EAT", 4, 3, true)),
            6);  // the bonus under the locked S is spent
  EXPECT_EQ(points(ClubRoom::Word("SEAT", 4, 3, true)), 0);  // a cell is taken
  EXPECT_EQ(points(ClubRoom::Word("S", 0, 3)), 7);
  EXPECT_EQ(points(ClubRoom::Word("TEAS", 1, 2)), 0);  // CT is no word
}

TEST(Crossword, KnowsTheWordsAtBothEndsOfTheList) {
  for (const char* word : {"AA", "GARDEN", "ZYZZYVAS"}) EXPECT_TRUE(backend::isWord(word)) << word;
  for (const char* word : {"", "A", "GARDE", "ZZZZZ", "CAT\nCATS"})
    EXPECT_FALSE(backend::isWord(word)) << word;
}
