// A player's day in a language that shows what was forgotten.
#include "club_board/panel/SharedPanelClub.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/Game.h"
#include "economy/achievements/ModalAchievements.h"
#include "economy/puzzles/ModalPuzzle.h"
#include "economy/rewards/ModalBonusCode.h"
#include "economy/tournaments/ModalAllTiers.h"
#include "economy/tournaments/ModalDailyTournament.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Text.h"
#include "main_screen/settings/ModalPrivacySettings.h"
#include "main_screen/settings/ModalSettings.h"
#include "main_screen/settings/ModalSupport.h"
#include "social/card/ModalPlayerCard.h"
#include "social/clubs/ModalAllianceCreate.h"
#include "social/clubs/ModalAllianceSearch.h"
#include "social/friends/ModalLeaders.h"
#include "social/friends/ModalUserSearch.h"
#include "social/inbox/ModalMessages.h"
#include "social/referrals/ModalReferrals.h"
#include "support/PretendLanguage.h"
#include "support/Table.h"

namespace {
// With PICTURES=1 the same day passes in French and leaves its pictures in build/pictures.
struct DayTest : testing::Test {
  // Lets the dialog settle before its picture is taken, then closes it and waits, so that the next
  // one opens on a clear screen.
  void open(const std::string& name, const std::function<void()>& make) {
    make();
    game.run(2);
    look(name);
    MonoModal::CloseAll();
    game.run(1);
  }
  void look(const std::string& name) {
    if (portrays) game.picture("day_" + name + ".png");
  }

  // Must stay above `language`, whose initializer reads it: members are initialized in the order
  // of their declaration. Any value of PICTURES counts, even 0, since only its presence is tested.
  const bool portrays = getenv("PICTURES");
  PretendLanguage language{!portrays};
  RealGame game;
};

TEST_F(DayTest, NothingIsPlainEnglish) {
  game.start();
  game.give("personal", "", {{"mainTutorial", 1}, {"tos_accepted", 1}});
  // Watching starts before the player enters, so that the texts of the first main screen are
  // examined too.
  language.watch(game);
  game.enter();
  game.goOnFor(6);
  for (const char* panel : {"Shop", "Spells", "Friends", "Club", "Play"}) {
    game.touch(std::string("sharedMainNavigator/button") + panel);
    game.goOnFor(3);
    look(panel);
  }
  open("settings", [] { ModalSettings::Make(); });
  open("privacy", [] { ModalPrivacySettings::Make(); });
  open("support", [] { ModalSupport::Make(); });
  open("achievements", [] { ModalAchievements::Make(); });
  open("puzzle", [] { ModalPuzzle::Make(); });
  open("code", [] { ModalBonusCode::Make(); });
  open("tiers", [] { ModalAllTiers::Make(); });
  open("tournament", [] { ModalDailyTournament::Make(); });
  open("foundClub", [] { ModalAllianceCreate::Make(); });
  open("findClub", [] { ModalAllianceSearch::Make(); });
  open("leaders", [] { ModalLeaders::Make(); });
  open("findPlayer", [] { ModalUserSearch::Make(); });
  open("inbox", [] { ModalMessages::Make(); });
  open("referrals", [] { ModalReferrals::Make(); });
  open("card", [] { ModalPlayerCard::Make("301", false); });

  Table table(game);
  table.begin();
  look("table");
  table.playToTheEnd();
  game.run(3);
  look("results");
  // The results lead back to the main screen, whose texts still belong to the day; the report is
  // taken only after that.
  game.goOnUntil([] { return Scene::Find("contextMain") != nullptr; });
  game.goOnFor(3);
  const std::string plain = language.report();
  // With pictures the game speaks real French instead of the pretended language, so the report
  // does not count.
  EXPECT_TRUE(portrays || plain.empty()) << "never translated:" << plain;
}

TEST_F(DayTest, SwitchingBackAndForthMixesNothingWhileAMatchWaits) {
  game.start();
  game.give("personal", "", {{"mainTutorial", 1}, {"tos_accepted", 1}});
  game.give("freebies", "1", {{"last", RealGame::Noon}});
  Table table(game);
  table.begin();
  // Leaves the table while the match is unfinished, which brings up the question whether to return
  // to it.
  Game::reloadScene("contextMain");
  game.await("modalConfirm");  // whether to go back to it
  language.watch(game);
  // Each round begins and ends with that question on the screen, because the change of language
  // brings it up again. So the second round can cancel it, and the touch after the loop can accept
  // it.
  for (const bool french : {false, true}) {
    game.touch("modalConfirm/buttons/cancel");
    game.goOnFor(3);
    game.touch("buttonSettings");
    game.touch("doors/language");
    game.run(0.6f);
    // The bool serves as an index: false taps the first language of the list, true the second. The
    // wait before it lets the list open, since the tap needs its place on the screen.
    game.tap(game.node("body/languages").child(french)->toScreen());
    game.await("modalConfirm");
    game.run(1);
    for (const Text* text : Scene::All<Text>())
      if (!french && text->node().shown()) {
        // In UTF-8 the letters from À to ÿ begin with the byte C3, é being C3 A9. Finding it in a
        // shown text after the change to English betrays leftover French.
        EXPECT_EQ(text->text().find('\xc3'), std::string::npos) << text->text();
      }
  }
  game.touch("modalConfirm/buttons/okay");
  game.goOnUntil(Table::IsMyTurn);
  game.run(3);
  EXPECT_EQ(portrays ? "" : language.report(), "");
}
}  // namespace
