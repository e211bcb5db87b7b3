#include "match/board/Loot.h"
#include "match/board/SmallTable.h"

using Move = SmallTable;

static std::string textsOf(const std::vector<TurnValidation::Word>& words) {
  std::string texts;
  for (const auto& word : words) texts += (texts.empty() ? "" : " ") + word.text();
  return texts;
}

TEST_F(Move, LiesInOneLineWithoutAGapAndIsConnected) {
  auto& validation = get<TurnValidation>();
  EXPECT_FALSE(validation.validTilePlacement());
  lay("CAT", 2, 3, true);
  submit();
  begin(2);
  struct {
    const char* word;
    int col, row;
    bool horizontal, valid;
  } cases[] = {{"C T", 3, 4, false, true},  {"C T", 5, 4, false, false},
               {"S   S", 1, 3, true, true}, {"S    S", 1, 3, true, false},
               {"AT", 6, 3, true, false},   {"AT", 7, 0, true, true},
               {"AT", 5, 2, true, false},   {"AT", 4, 2, true, true}};
  for (auto [word, col, row, horizontal, valid] : cases) {
    lay(word, col, row, horizontal);
    EXPECT_EQ(validation.validTilePlacement(), valid) << word << " at " << col << "," << row;
    takeBack();
  }
  lay("AT", 4, 2, true);
  lay("A", 5, 1, true);
  EXPECT_FALSE(validation.validTilePlacement());  // round a corner
  takeBack();

  lay("AT", 4, 2, true);
  Tile& tile = *board().getCell(5, 2)->tile();
  tile.lockForTurns(1);
  EXPECT_FALSE(validation.validTilePlacement()) << "with a locked tile";
  tile.lockForTurns(-1);
  EXPECT_TRUE(validation.validTilePlacement());
  board().getCell(5, 2)->setBlockedTurns(1, "");
  EXPECT_FALSE(validation.validTilePlacement()) << "through a wall";
}

TEST_F(Move, SpellsItsWordsAndScoresOnlyTheValidOnes) {
  lay("CAT", 2, 3, true);
  submit();
  EXPECT_EQ(player(1).points(), (3 + 2 * 1 + 2) * 3);
  begin(2);
  struct {
    const char* word;
    int col, row;
    bool horizontal;
    const char *valid, *invalid, *primary;
    int points;
    size_t extended;
  } cases[] = {{"S", 5, 3, true, "CATS", "", "CATS", 8, 3},  // the cells under CAT are spent
               {"OAT", 2, 2, false, "COAT", "", "COAT", (3 + 2 + 1 + 3 * 2) * 2, 1},
               {"A", 4, 4, true, "AT", "", "AT", 3, 1},  // one tile: the longer run
               {"TO", 3, 2, true, "TO TO AT", "", "TO", 4 + 4 + 3, 2},
               {"AT", 3, 2, true, "AT AA", "TT", "AT", 3 + 2, 1},
               {"XX", 5, 3, true, "", "CATXX", "CATXX", 0, 0},
               {"A", 8, 0, true, "", "", "A", 0, 0}};
  for (auto [word, col, row, horizontal, valid, invalid, primary, points, extended] : cases) {
    SCOPED_TRACE(word);
    lay(word, col, row, horizontal);
    auto words = get<TurnValidation>().placedWords();
    EXPECT_EQ(textsOf(words), valid);
    EXPECT_EQ(textsOf(words.invalidWords()), invalid);
    EXPECT_EQ(words.isValidMove(), *valid && !*invalid);
    EXPECT_EQ(words.primaryWord().text(), primary);
    EXPECT_EQ(words.points(), points);
    EXPECT_EQ(words.extendTiles().size(), extended);
    takeBack();
  }
}

TEST_F(Move, EarnsABonusForAWholeRack) {
  for (auto [word, points] : {std::pair{"CATKIN", 12}, {"CATTAIL", 13 + 40}}) {
    lay(word, 0, 2, true);
    EXPECT_EQ(get<TurnValidation>().placedWords().points(), points) << word;
    takeBack();
  }
}

TEST_F(Move, EarnsTheBonusOnceAndIsReportedWithItsCells) {
  lay("CATTAILS", 1, 3, true);
  get<TurnValidation>().placedWords().report();
  submit();
  EXPECT_EQ(turn->points(), (3 + 1 + 2 * 2 + 2 + 1 + 2 + 2 + 2) * 3 + 40);
  stage.frame(3);
  const Map& sent = stage.server().sent("GameTurnReport");
  for (auto [field, value] : Map{{"words", R"({"CATTAILS":91})"},
                                 {"primary_word", "CATTAILS"},
                                 {"total_points", "91"},
                                 {"primary_word_points", "91"},
                                 {"dl", "1"},
                                 {"dw", "0"},
                                 {"tl", "0"},
                                 {"tw", "1"}})
    EXPECT_EQ(sent[field].text(), value.text()) << field;

  begin(2);
  lay("TO", 2, 2, true);  // under the first A and T
  get<TurnValidation>().placedWords().report();
  stage.frame(3);
  const Map& crossing = stage.server().sent("GameTurnReport");
  EXPECT_EQ(crossing["primary_word_points"].text(), "4");
  EXPECT_EQ(crossing["total_points"].text(), "11") << "with the words that it crosses";
}

TEST_F(Move, KeepsItsLootButLosesItsPointsToATrap) {
  GameBoardCell& cell = *board().getCell(1, 3);
  cell.hideTrap();
  cell.setLoot(std::make_shared<Loot>(Loot::LootType::PuzzlePiece), true);
  lay("AT", 1, 3, true);
  submit();
  EXPECT_TRUE(turn->trapped());
  EXPECT_EQ(player(1).points(), 0);
  EXPECT_EQ(player(2).points(), 3);
  EXPECT_EQ(player(1).loot().size(), 1u);
  EXPECT_FALSE(cell.isTrapped() || cell.loot());
}
