/*
 * Checks when the player is asked to rate the game, where his answers lead and what is reported to
 * the server. The tests set the stored state and its age, run the rating step as the queue would,
 * and tap through the dialog. Every path has to end by letting the queue go on exactly once, which
 * wentOn counts. The last test covers the older way, where the prompts are passed in as functions
 * and the whole game runs.
 */
#include "core/root/Context.h"
#include "engine/system/Device.h"
#include "main_screen/rating/ModalRating.h"
#include "main_screen/rating/PublishingRatings.h"
#include "main_screen/rating/RatingGet.h"
#include "main_screen/settings/ModalSupport.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "support/MainScreen.h"
#include "support/RealGame.h"

namespace {
class RatingTest : public MainScreen {
 protected:
  // Just past the 300 seconds before which nobody is asked; AsksInItsTime tries both sides of that
  // limit.
  RatingTest() { Clock::App().real = 301; }

  // Whether the dialog opens; else the queue has gone on.
  bool asks() {
    wentOn = 0;
    // The callback lets the queue go on. It must run at once if no dialog opens, and must wait for
    // the player if one does.
    Game::Context()->add<RatingGet>().run([this] { ++wentOn; });
    bool open = bool(Scene::First<ModalRating>());
    EXPECT_EQ(wentOn, open ? 0 : 1);
    return open;
  }
  void answered(int state, double daysAgo) {
    Game::Me->personal()->set("rating_state", state);
    // Parts of a day are allowed: 0.9 days ago are 77760 seconds.
    Game::Me->personal()->set("rating_time", ServerTime::Now() - int64_t(daysAgo * 86400));
  }
  void tap(const std::string& button) {
    stage.run(0.5f);
    stage.tap(std::string_view("modalRating/" + button));
  }
  // State and stars of every report, in order.
  std::string reports() {
    stage.run(0.2f);
    std::string all;
    // Stars of -1 stand for a report without a rating, so "2:-1 4:5 " reads as state 2 without
    // stars, then state 4 with five.
    for (const auto& form : stage.server().forms)
      if (form.command == "RatingStateUpdate")
        all += *form.fields["state"].toText() + ":" + *form.fields["rating"].toText() + " ";
    return all;
  }

  int wentOn = 0;
};
}  // namespace

TEST_F(RatingTest, AsksInItsTime) {
  Config::StorePage = "https://store.example/pellorin";
  // State 1 waits longer than two days, and state 2 is asked again after one: 0.9 is too early,
  // 1.1 is enough. States 3, 5, 6 and 8 are not asked even after 99 days.
  struct {
    int state;
    double daysAgo;
    bool asks;
  } cases[] = {{1, 2, false},  {1, 4, true},   {2, 0.9, false}, {2, 1.1, true}, {3, 99, false},
               {4, 1.1, true}, {5, 99, false}, {6, 99, false},  {7, 1.1, true}, {8, 99, false}};
  for (const auto& each : cases) {
    answered(each.state, each.daysAgo);
    EXPECT_EQ(asks(), each.asks) << each.state;
    MonoModal::CloseAll();
    stage.run(1);
  }
  answered(0, 0);
  Clock::App().real = 299;
  EXPECT_FALSE(asks());
  Clock::App().real = 301;
  EXPECT_EQ(reports(), "");
  // Who has a rating already is not asked. State 8 is reported instead, the one report of this
  // whole test.
  Game::Me->personal()->set("rating", 4);
  EXPECT_FALSE(asks());
  EXPECT_EQ(reports(), "8:-1 ");
}

TEST_F(RatingTest, LeadsHappyPlayersToTheStore) {
  Config::StorePage = "https://store.example/pellorin";
  ASSERT_TRUE(asks());
  EXPECT_FALSE(Scene::Find("modalRating/close")) << "it wants an answer";
  tap("buttons/StateEnjoyingGame/yes");
  EXPECT_TRUE(Scene::Find("modalRating/close"));
  tap("body/StateGiveRating/more/stars/star5");
  tap("buttons/StateShareRating/now");
  // One report for each tap: he enjoys the game, gives five stars, goes to the store.
  EXPECT_EQ(reports(), "2:-1 4:5 5:-1 ");
  EXPECT_EQ(stage.opened(), std::vector{Config::StorePage.get()});
  EXPECT_EQ(wentOn, 1);
}

TEST_F(RatingTest, ThanksForTheStarsWhereThereIsNoStore) {
  ASSERT_TRUE(asks());
  tap("buttons/StateEnjoyingGame/yes");
  tap("body/StateGiveRating/more/stars/star5");
  EXPECT_TRUE(Scene::Find("body/StateThankYou"));
  tap("close");
  EXPECT_EQ(reports(), "2:-1 4:5 ");
  EXPECT_EQ(wentOn, 1);
  // No store page is set here, so state 4 is not asked again after two days, although the table
  // above asks it after 1.1 days when there is a page.
  answered(4, 2);
  EXPECT_FALSE(asks());
}

TEST_F(RatingTest, AsksOthersWhatIsWrong) {
  ASSERT_TRUE(asks());
  tap("buttons/StateEnjoyingGame/yes");
  // Four stars already lead to the feedback and not to the store. State 3 is reported with them,
  // and a yes opens the support dialog.
  tap("body/StateGiveRating/more/stars/star4");
  tap("buttons/StateGiveFeedback/yes");
  EXPECT_EQ(reports(), "2:-1 3:4 ");
  EXPECT_EQ(wentOn, 1);
  EXPECT_TRUE(Scene::First<ModalSupport>());
}

TEST_F(RatingTest, MayBeClosedAtTheStars) {
  answered(2, 2);
  ASSERT_TRUE(asks());
  stage.run(0.5f);
  // Going back counts as an end too: nothing more is reported, but the queue goes on.
  MonoModal::Back();
  EXPECT_EQ(reports(), "2:-1 ");
  EXPECT_EQ(wentOn, 1);
}

// The older way, which asks the player's default row. What he answers must come back there.
TEST(RatingsOfTheStore, AreAskedForAgainAfterADay) {
  RealGame game;
  Device::ActAs("android");
  game.answer("Not now");
  game.start();
  std::string shown;
  // Both prompts answer at once, and shown records the order in which they were called.
  auto stars = [&](auto answer) {
    shown += "stars ";
    answer(5);
  };
  auto store = [&](auto answer) {
    shown += "store ";
    answer(PublishingRatings::ExternalPromptResponse::Later);
  };
  PublishingRatings::Start(stars, store, {}, "", "");
  EXPECT_TRUE(PublishingRatings::getRatings());
  game.run(1);
  EXPECT_EQ(shown, "stars store ");
  EXPECT_FALSE(PublishingRatings::getRatings()) << "later, as he said";
  // One second more than a day. Only the store prompt comes back, since the stars were given the
  // first time.
  game.pass(86401);
  EXPECT_TRUE(PublishingRatings::getRatings());
  EXPECT_EQ(shown, "stars store store ");
}
