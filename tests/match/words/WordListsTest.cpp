#include <gtest/gtest.h>

#include <algorithm>

#include "engine/scene/Resources.h"
#include "match/words/TurnValidation.h"
#include "support/Stage.h"

using Dictionaries = TurnValidation::Dictionaries;
using Words = std::vector<std::string>;

TEST(WordLists, FindsWordsAndTheirBeginnings) {
  Stage stage;
  TurnValidation::LoadDictionary("AB\r\nABA\nABS\n\nBA\n", "", "");
  struct {
    const char* text;
    bool word, prefix;
    int match;
  } cases[] = {{"AB", true, true, 2},   {"ABS", true, false, 2},  {"AC", false, false, 0},
               {"A", false, true, 1},   {"BAA", false, false, 0}, {"BA", true, false, 2},
               {"ab", false, false, 0}, {"AB ", false, false, 0}};
  for (auto& [text, word, prefix, match] : cases) {
    EXPECT_EQ(TurnValidation::IsWord(text), word) << text;
    EXPECT_EQ(TurnValidation::IsWordPrefix(text), prefix) << text;
    EXPECT_EQ(TurnValidation::IsWordOrWordPrefix(text), match) << text;
  }
  EXPECT_EQ(TurnValidation::FindAllWords("ABS", 2), (Words{"AB", "ABS", "BA"}));
  EXPECT_EQ(TurnValidation::FindAllWords("ABS", 3), Words{"ABS"});
  EXPECT_EQ(TurnValidation::FindAllWords("AAB", 3), Words{"ABA"});
  EXPECT_EQ(TurnValidation::FindAllWords("", 2), Words{});
}

TEST(WordLists, LeaveOutUnwantedWordsAndKeepTheComputersListApart) {
  Stage stage;
  TurnValidation::LoadDictionary("AB\nABA\nABA\nBA\n", "ZA\nBA\nAB\n", "NONE\nBA\nABA");
  EXPECT_EQ(TurnValidation::Dictionary(), (Words{"AB", "ABA"}));  // one copy for each line
  EXPECT_EQ(TurnValidation::Dictionary(Dictionaries::AI), (Words{"AB", "ZA"}));
  EXPECT_FALSE(TurnValidation::IsWord("ZA"));
  EXPECT_TRUE(TurnValidation::IsWord("ZA", Dictionaries::AI));
}

TEST(WordLists, ShipWithTheGame) {
  Stage stage;
  std::string main = *Resources::Read("words/main.txt"),
              computer = *Resources::Read("words/computer.txt");
  std::string unwanted = *Resources::Read("words/blacklist.txt");
  TurnValidation::LoadDictionary(main, computer, unwanted);
  const Words &all = TurnValidation::Dictionary(),
              &common = TurnValidation::Dictionary(Dictionaries::AI);
  EXPECT_TRUE(std::is_sorted(all.begin(), all.end()));
  EXPECT_TRUE(std::includes(all.begin(), all.end(), common.begin(), common.end()));
  EXPECT_GT(common.size(), 40000u);
  for (const char* word : {"QI", "HOUSE", "LETTERS", "WORDPLAY", "COLOUR", "COLOR", "CAFE", "APP",
                           "OK", "EW", "HM", "BIO", "CONGRATULATIONS"})
    EXPECT_TRUE(TurnValidation::IsWord(word)) << word;
  for (const char* word : {"Q", "LONDON", "KB", "DONT", "SHIT", "XYZZY", "FY", "AEQ", "REDSKINS"})
    EXPECT_FALSE(TurnValidation::IsWord(word)) << word;
  for (const char* word : {"PENIS", "RAPED", "TITS", "GYPSY", "MORONS", "SKANK"}) {
    EXPECT_TRUE(TurnValidation::IsWord(word) && !TurnValidation::IsWord(word, Dictionaries::AI))
        << word;
    EXPECT_EQ(std::ranges::count(TurnValidation::FindAllWords(word, 2), word), 0) << word;
  }
  EXPECT_EQ(std::ranges::count(TurnValidation::FindAllWords("PENIS", 5), "SPINE"), 1);
  for (const char* word : {"BUTTER", "SEXTANT", "COCKPIT"})
    EXPECT_TRUE(TurnValidation::IsWord(word, Dictionaries::AI)) << word;
  for (const std::string& word : all) {
    ASSERT_TRUE(word.size() >= 2 && word.size() <= 15) << word;
    ASSERT_EQ(word.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ"), word.npos) << word;
  }
}
