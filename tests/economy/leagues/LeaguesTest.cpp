/*
 * Checks the list of leagues and the celebration of a new one, with trophies written straight into
 * the player's currencies. The first test looks for the row that is marked as his, the second lets
 * the celebration run to its callback and then compares the league the client holds.
 */
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "economy/leagues/ModalLeagueInfo.h"
#include "economy/leagues/SharedEloTierReached.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "support/Lobby.h"

using Leagues = Lobby;

TEST_F(Leagues, ThePlayerStandsInTheOneLeagueThatHisTrophiesHaveEarned) {
  arrive();
  for (auto [trophies, name] :
       {std::pair{0, "Hatchling League"}, {999, "Duck League"}, {1000, "Owl League"}}) {
    game.give("currencies", "7", {{"amount", trophies}});
    auto dialog = ModalLeagueInfo::Make(Game::Me);
    game.run(0.6f);
    // All marked rows are collected, so that a second one fails the test as well as none.
    std::vector<std::string> current;
    for (Node* row : dialog->node().find("body/leagues/content")->children())
      if (row->find("StateCurrent")->shown()) {
        current.push_back(row->find("StateCurrent/name")->need<Text>().text());
        // The parent of the content is the part that can be seen; the centre of the row must lie
        // within it.
        const Node& window = *row->above<Scroll>()->content->parent();
        EXPECT_TRUE(window.rect().contains(window.toLocal(row->centre()))) << "scrolled into view";
      }
    EXPECT_EQ(current, std::vector<std::string>{name});
    if (trophies == 1000) game.picture("leagues.png");
    game.touch("modalLeagueInfo/close");
  }
}

TEST_F(Leagues, TheCelebrationEndsWhateverTheServerAnswers) {
  arrive();
  // The same league 6 is celebrated twice. With 1399 trophies the player stays in league 1, with
  // 1412 he gets it, and the callback must come either way.
  for (auto [trophies, league] : {std::pair{1399, 1}, {1412, 6}}) {
    game.give("currencies", "7", {{"amount", trophies}});
    bool done = false;
    SharedEloTierReached::Make(TypeSelect::Select("elo_tiers", 6), [&] { done = true; });
    game.run(5.5f);
    game.picture("leagueReached.png");
    EXPECT_EQ(game.reads("sharedEloTierReached"), "New Frame! | 0 | Swan League");
    EXPECT_TRUE(std::ranges::any_of(
        game.node("sharedEloTierReached").allBelow<Image>(), [](const Image* image) {
          return image->sprite() && image->sprite()->name == "stamp_league_6_swan_large";
        }));
    EXPECT_FALSE(done);
    game.await([&] { return done; }, 2);
    EXPECT_EQ(Game::Me->eloTier()->id(), league);
    EXPECT_FALSE(Scene::Find("sharedEloTierReached"));
  }
}
