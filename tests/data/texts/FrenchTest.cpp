// The whole app in French.
#include <gtest/gtest.h>

#include <algorithm>

#include "backend/people/Inbox.h"
#include "base/Dates.h"
#include "base/Numbers.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "core/assets/FactoryHelpers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/text/TextLayout.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "social/chat/ChatMarkup.h"
#include "social/inbox/ChickletMessage.h"
#include "support/Table.h"

namespace {
struct FrenchTest : testing::Test {
  // Returns only after the callback has come, so what follows can rely on the change being done,
  // and `done` outlives its use.
  void speak(int language) {
    bool done = false;
    LocalizationLoader::ChangeLanguage(language, [&] { done = true; });
    game.await([&] { return done; });
  }
  static std::string spell(int id) { return TypeSelect::Select("spells", id)->getString("name"); }

  static constexpr int english = 1, french = 2;
  RealGame game;
};

TEST_F(FrenchTest, TablesTemplatesAndCodeFollowThePlayer) {
  game.enter();
  // A copy of the English text, which is the key for both languages; it must not change with them.
  const std::string asked = Localization::KICK_PLAYER_CONFIRM;
  EXPECT_EQ(localized(asked, {"Ann"}),
            "Do you want to remove Ann from the club?\n\nAnn loses the rank, and the share of this "
            "week's prize.");
  // The second turn shows that going back to English spoils neither language for the next change.
  for (int turn = 0; turn < 2; ++turn) {
    speak(french);
    EXPECT_EQ(spell(13), "Bombe à encre");
    EXPECT_EQ(localized(asked, {"Ann"}),
              "Veux-tu exclure Ann du club\u202f?\n\nAnn perdra son rang, et sa part du prix de la "
              "semaine.");
    // The dialog is made anew after each change to French, so its texts must be translated as it
    // is built from its template.
    Ref<Node> dialog = FactoryHelpers::create("modal/modalAllianceNewsUpdated");
    std::vector<std::string> texts;
    for (Text* text : dialog->allBelow<Text>()) texts.push_back(text->text());
    EXPECT_TRUE(std::ranges::count(texts, "D'accord")) << testing::PrintToString(texts);
    destroy(dialog);
    speak(english);
    EXPECT_EQ(spell(13), "Ink Bomb");
  }
}

TEST_F(FrenchTest, TheFirstScreenSpeaksAsTheLastPlayerDid) {
  game.enter();
  speak(french);
  game.run(2);
  // The app begins again and nobody enters, so the French has to come from what the last run left
  // behind.
  game.launch(5);
  EXPECT_EQ(localized("Play as guest"), "Jouer en invité");
}

TEST_F(FrenchTest, AmountsTimesAndDatesFollowToo) {
  game.enter();
  auto shown = [] {
    // Asks for a text before anything is formatted, as happens on a real screen. Its result is not
    // needed.
    const std::string label = localized(Localization::OKAY);  // as any view has one
    return std::vector{Numbers::Grouped(1234567.5, 1),
                       Numbers::Brief(1234567),
                       FormatHelpers::TimeToHuman(183600),
                       FormatHelpers::KiloFormat(12345),
                       Dates::Local(RealGame::Noon, DateForm::Long),
                       Numbers::Fixed(1234.5, 1)};
  };
  speak(french);
  const auto there = shown();
  // French groups digits with the narrow space U+202F and puts a comma before the fraction.
  // Numbers::Fixed keeps its point in either case.
  EXPECT_EQ(there,
            (std::vector<std::string>{"1\u202f234\u202f567,5", "1,2\u202fM", "2\u202fj 3\u202fh",
                                      "12\u202fk", "mercredi 7 janvier 2026", "1234.5"}));
  EXPECT_EQ(Numbers::Ungrouped("1\u202f234\u202f567"), "1234567");
  // Noon falls on 7 January, so six days earlier is the first of the month, the day that French
  // writes as "1er".
  constexpr double newYear = RealGame::Noon - 6 * 86400;
  EXPECT_EQ(Dates::Local(newYear, DateForm::Named), "1er janvier 2026");
  speak(english);
  const auto here = shown();
  // The first four are compared exactly, while the English date need only name its month.
  EXPECT_EQ(std::vector(here.begin(), here.begin() + 4),
            (std::vector<std::string>{"1,234,567.5", "1.2M", "2d 3h", "12K"}));
  EXPECT_NE(here[4].find("January"), std::string::npos) << here[4];
}

TEST_F(FrenchTest, LettersAndNewsAreReadInTheReadersLanguage) {
  game.enter();
  game.backend.change([&](backend::Rows& rows) {
    // The name goes into the letter in all languages, so the letter can be shown in whichever one
    // the reader speaks at that moment.
    const Value name = game.backend.world().tables.inAllLanguages("Tournament");
    backend::Inbox::Deliver(rows, game.me(), 2, {{"event", name}, {"rank", 1234}, {"score", 56}});
  });
  // Fetches the player again, since the letter was put in on the server's side; it reaches
  // Game::Me during the run that follows.
  ServerBase::GetMe{};
  game.run(1);
  auto letter = [] {
    for (const OstrandRow& row : Game::Me->getRowSet("messages"))
      if (row.getString("body") == "2") return ChickletMessage::RenderMessageBody(row);
    return std::string("none");
  };
  // Both messages hold finished English sentences, as they come over the chat. To translate them,
  // the name "Ann" and the piece "B2" must be recognized inside them and kept.
  const SocketManager::Quote news{
      nullptr, Map{{"send_type", "System"}, {"message", "Ann has joined the club!"}}};
  const SocketManager::Quote request{
      nullptr, Map{{"send_type", "User"}, {"message", "I need these puzzle pieces! B2."}}};
  speak(french);
  EXPECT_NE(ChatMarkup::Line(request, {}).find("Il me faut ces pièces de puzzle\u202f! B2."),
            std::string::npos);
  EXPECT_TRUE(letter().starts_with(
      "Tournoi\u00a0: c'est fini. Tu termines en position 1\u202f234 avec 56 points."))
      << letter();
  EXPECT_NE(ChatMarkup::Line(news, {}).find("Ann a rejoint le club\u202f!"), std::string::npos);
  // Nothing is delivered again: the same row now has to read in English.
  speak(english);
  EXPECT_TRUE(
      letter().starts_with("The Tournament is over. You came in at number 1,234 with 56 points."))
      << letter();
}

TEST_F(FrenchTest, TheClubBoardIsLabelledAnew) {
  game.enter();
  auto labels = [&] {
    std::set<std::string> labels;
    const ClubBoard* board = nullptr;
    // Waits until a board exists and is built, because its cells are read right afterwards.
    game.goOnUntil([&] { return (board = Scene::First<ClubBoard>()) && board->built(); });
    for (const auto& column : board->cells)
      for (const auto& cell : column)
        labels.insert(cell->sharedCell->node().find("label")->need<Text>().text());
    return labels;
  };
  EXPECT_TRUE(labels().contains("DW"));
  speak(french);
  // The labels are set when the board is built, so the scene is loaded again. The run after it
  // keeps labels() from accepting the old board while the change is under way.
  Game::reloadScene("contextMain");
  game.run(1);
  const auto there = labels();
  EXPECT_TRUE(there.contains("MD"));
  EXPECT_FALSE(there.contains("DW"));
}

TEST_F(FrenchTest, AMatchEndsInTheLanguageItBeganWith) {
  game.start();
  game.give("personal", "", {{"mainTutorial", 1}, {"tos_accepted", 1}});
  Table(game).begin();
  // The change is reported as done during the match, yet all texts and tables stay English until
  // the match is left.
  speak(french);
  EXPECT_EQ(localized(Localization::OKAY), "Okay");
  EXPECT_EQ(spell(13), "Ink Bomb");
  Game::Singleton->toContext("contextMain");
  // No frame passes in between, so toContext() itself must bring in the waiting language.
  EXPECT_EQ(localized(Localization::OKAY), "D'accord");
}

TEST(Localization, KnowsWhatWasPutIntoAText) {
  const char* news = "{0} came in at {1}. +{2} points!";
  // The fixed parts of the pattern divide the text, so the dot in "Ann B." stays with the name,
  // and the + and the dots of the pattern count as plain characters.
  EXPECT_EQ(Localization::ArgumentsOf(news, "Ann B. came in at 3. +1,200 points!"),
            (List{"Ann B.", "3", "1,200"}));
  EXPECT_EQ(Localization::ArgumentsOf("{0} to {1}", "7 to Gold"), (List{"7", "Gold"}));
  // A text that ends early or has something left over matches not at all, rather than in part.
  EXPECT_EQ(Localization::ArgumentsOf(news, "Ann came in at 3."), std::nullopt);
  EXPECT_EQ(Localization::ArgumentsOf("Okay", "Okay!"), std::nullopt);
}

TEST(Localization, AForgottenArgumentIsTold) {
  Stage stage;
  stage.expectError("Nothing fills");
  localized("{0} letters");
  // One argument for two places leaves {1} unfilled. Together with the line above that makes two
  // complaints, which the count below expects.
  localized("{0} sent to {1}.", {"Coins"});
  stage.frame();
  EXPECT_EQ(
      std::ranges::count_if(
          stage.log(), [](const std::string& line) { return line.starts_with("Nothing fills"); }),
      2);
}

TEST(Localization, ANameThatRunsToTheLeftTurnsNoSentenceRound) {
  const std::string text = Localization::Localize("{0} ran out of time", {"שרה"});
  const TextLayout layout(text, TextForm(), {});
  const auto& letters = layout.characters();
  // A line that begins with Hebrew would by the usual rules run from right to left as a whole. The
  // last letter of "time" must still stand to the right of the name.
  EXPECT_GT(letters.back().place.x, letters[1].place.x) << "the name stands before the rest";
}
}  // namespace
