// The whole app in French.
#include <gtest/gtest.h>

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/ui/Text.h"
#include "support/RealGame.h"

namespace {
struct FrenchTest : testing::Test {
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
  const std::string asked = Localization::KICK_PLAYER_CONFIRM;
  EXPECT_EQ(localized(asked, {"Ann"}), "Are you sure you want to kick Ann? This cannot be undone.");
  for (int turn = 0; turn < 2; ++turn) {
    speak(french);
    EXPECT_EQ(spell(13), "Bombe à encre");
    EXPECT_EQ(localized(asked, {"Ann"}), "Veux-tu vraiment exclure Ann\u202f? C'est définitif.");
    Ref<Node> dialog = FactoryHelpers::create("modal/modalAllianceNewsUpdated");
    std::vector<std::string> texts;
    for (Text* text : dialog->allBelow<Text>()) texts.push_back(text->text());
    EXPECT_TRUE(std::ranges::count(texts, "D'accord")) << testing::PrintToString(texts);
    destroy(dialog);
    speak(english);
    EXPECT_EQ(spell(13), "Ink Bomb");
  }
}
}  // namespace
