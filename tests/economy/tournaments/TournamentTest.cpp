/*
 * Checks the daily tournament from the list of leaders and the tiers to the prize on the next
 * morning. A score is written straight into the server's tables, and the dialogs then fetch it
 * like any other standing. The tests of the prize share arriveAfterTournament(), which wins the
 * day, restarts the app a day later and waits for the results. From there they disturb the opening
 * of the letter that holds the prize, and compare the coins and messages that remain.
 */
#include "backend/events/Events.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRowSet.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "economy/tournaments/ModalDailyTournament.h"
#include "economy/tournaments/ModalPreviousResults.h"
#include "economy/tournaments/SharedTierBadge.h"
#include "economy/tournaments/TierReport.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "support/Lobby.h"

class Tournaments : public Lobby {
 protected:
  Tournaments() {
    arrive();
    wait(1);  // the standings move at the full hour, which it is
  }

  // Needs a tournament that is running at the server's present time, and has to be called before
  // the standings are asked for.
  void score(int64_t points) {
    backend::World& world = game.backend.world();
    auto today =
        backend::LiveEvent::Current(world.tables, backend::LiveEvent::Tournament, world.Now());
    backend::EventJoin{today->id, game.me(), points}.save(world);
  }
  Node& leaders() { return game.node("modalDailyTournament/body/leaders/content"); }
  // The rows arrive from the server after the dialog has opened; the half second lets the list
  // settle before it is read or tapped.
  void awaitLeaders() {
    game.await([&] { return leaders().count() > 0; });
    game.run(0.5f);
  }
  bool usable(const std::string& arrow) {
    return game.node("modalDailyTournament/body/days/" + arrow).need<Button>().usable();
  }

  // The next morning.
  void arriveAfterTournament() {
    // Enough points for the first rank, so the prize is that of the top tier.
    score(100000);
    game.start(86400);
    // Marks the freebies as taken at the new time, so that they do not come up before the results.
    game.give("freebies", "1", {{"last", RealGame::Noon + 86400}});
    game.enter();
    game.await("modalPreviousResults");
  }
  int coins() { return game.backend.row(game.me(), "currencies", "1")["amount"].toInt().value(); }
};

TEST_F(Tournaments, APlayerBehindTheLeadersComesLastAndCanLeafThroughTheDays) {
  score(700);
  game.touch("sharedPanelPlay/tournament/view");
  awaitLeaders();
  game.picture("tournament.png");
  // The 30 leaders and, as the player is not among them, the player's own row at index 30.
  ASSERT_EQ(leaders().count(), 31u);
  EXPECT_TRUE(leaders().child(30)->find("body/StateHighlight")->shown());
  // A name of its own lets the row be found by a path below.
  leaders().child(30)->name = "mine";
  EXPECT_TRUE(game.reads("leaders").starts_with("#1 | Hugo | 3,678 | #2 | "));
  EXPECT_TRUE(game.reads("leaders/content/mine").ends_with(" | " + Game::Me->name() + " | 700"));
  EXPECT_EQ(game.text("modalDailyTournament/body/tier/StateLoaded/name"), "Rosette");
  EXPECT_EQ(game.node("tier/StateLoaded/cup").need<Image>().sprite()->name,
            "icons/rank/cup_rosette");
  EXPECT_FALSE(usable("right"));

  game.touch("days/left");
  // The arrows are locked while a day is loading, so this has to be checked before the leaders are
  // there.
  EXPECT_FALSE(usable("left"));
  awaitLeaders();
  EXPECT_NE(game.text("days/title"), "Today's Leaders");

  // A day that fails to load must not trap the player. The refused step still counts: from two
  // days back, one tap on the right arrow leads to yesterday and the next to today.
  game.backend.next("EventLeaders", RealServer::Trouble::Refusal);
  game.touch("days/left");
  game.await([&] { return usable("right"); });
  game.touch("days/right");
  awaitLeaders();
  game.touch("days/right");
  awaitLeaders();
  EXPECT_EQ(game.text("days/title"), "Today's Leaders");

  MonoModal::CloseAll();
  game.frame();
  std::string missing;
  TierReport::Ask(false, [&](const TierReport& report) {
    missing = Numbers::Grouped(report.next()->enterScore - 700) + " to Medal!";
  });
  ModalDailyTournament::Make();
  awaitLeaders();
  EXPECT_EQ(game.text("StateLoaded/next/text"), missing);
  // Seven steps back are possible. In the eighth round the arrow is locked and nothing is tapped.
  for (int day = 1; day <= 8; ++day) {
    EXPECT_EQ(usable("left"), day <= 7) << "a week is kept";
    if (day <= 7) game.touch("days/left");
    awaitLeaders();
  }

  // The dialog is still open, seven days back, when the day changes. It has to return to today by
  // itself, where the player has no points yet.
  game.pass(86400);
  game.await([&] { return game.text("days/title") == "Today's Leaders"; });
  awaitLeaders();
  EXPECT_TRUE(game.text("StateLoaded/next/text").ends_with(" to Rosette!")) << "from 0 again";
}

TEST_F(Tournaments, TheLeaderHasReachedTheTopTier) {
  score(100000);
  ModalDailyTournament::Make();
  auto badge = SharedTierBadge::Make();
  awaitLeaders();
  // The player is one of the 30 now, so no row is added at the end.
  EXPECT_EQ(leaders().count(), 30u);
  EXPECT_EQ(game.text("StateLoaded/next/text"), "Top tier reached!");
  EXPECT_FALSE(
      game.node("modalDailyTournament").find("body/tier/StateLoaded/next/points")->shown());
  game.run(0.1f);
  EXPECT_EQ(badge->node().find("progress")->need<Image>().fill(), 1);
  EXPECT_EQ(badge->node().find("StateReady")->need<Image>().sprite()->name, "icons/rank/cup_crown");
}

TEST_F(Tournaments, AllTiersShowWhereThePlayerAndTheFriendsAre) {
  score(2600);
  for (int id = 300; id < 308; ++id)
    game.give("friends", std::to_string(id), {{"state", "Friend"}});
  game.give("friends", "308", {{"state", "Pending"}});  // no friend yet
  ModalDailyTournament::Make();
  game.touch("StateLoaded/allTiers");
  Node& tiers = game.await("modalAllTiers/body/tiers/content");
  game.await([&] { return tiers.count() == 7; });
  game.run(0.5f);
  game.picture("tiers.png");
  // The badge is compared with the progress in the report, so the test does not depend on the
  // limits of the tiers.
  float way = 0;  // through the player's tier
  TierReport::Ask(false, [&](const TierReport& report) { way = report.mine()->progress; });
  auto badge = SharedTierBadge::Make();
  game.run(1);
  EXPECT_GT(way, 0);
  EXPECT_NEAR(badge->node().find("progress")->need<Image>().fill(), way, 0.01f);

  // One letter for each tier from the top: p is still ahead, H is the player's own and d is done.
  // Four are ahead and two lie below.
  std::string states;
  size_t friends = 0;
  for (Node* tier : tiers.children()) {
    states += tier->find("StateHere")->shown()        ? "H"
              : tier->find("tier/StateDone")->shown() ? "d"
                                                      : "p";
    friends += tier->find("friends/list")->count();
    EXPECT_EQ(tier->find("friends")->shown(), tier->find("friends/list")->count() > 0);
  }
  EXPECT_EQ(states, "ppppHdd");
  EXPECT_TRUE(game.reads("modalAllTiers/body/tiers")
                  .starts_with("Crown | Top 1% | 1,200 | 1 | 25 | 1,078 needed | Gold | "));
  // Friends 300 to 307 appear once each; the pending one is not counted.
  EXPECT_EQ(friends, 8u);
}

TEST_F(Tournaments, ThePrizeIsPaidOnceDespiteTwoTapsAndALostAnswer) {
  arriveAfterTournament();
  const int before = coins();
  game.await([] { return RealGame::CanTouch("modalPreviousResults/continue"); }, 3);
  game.run(1);
  game.picture("previousResults.png");
  const std::string result = game.reads("modalPreviousResults/sheet");
  EXPECT_TRUE(
      result.starts_with("Crown | Wednesday, January 7, 2026 | Score | 100,000 | Rank | 1 | "
                         "Your prize | 1,200 | 1 | 25 | Leaders | 1 | "))
      << result;
  EXPECT_EQ(game.node("standings/leaders/content").count(), 25u) << "friends or not";
  // The server pays, but the app does not hear of it and has to ask again. Together with the
  // second tap this gives two chances to be paid twice.
  game.backend.next("MessageOpenAttachment", RealServer::Trouble::LostAnswer);
  game.touch("modalPreviousResults/continue");
  game.tap("modalPreviousResults/continue");
  game.await([] {
    return !Scene::Find("modalPreviousResults") && Game::Me->getRowSet("messages").count() == 0;
  });
  EXPECT_EQ(coins(), before + 1200);
}

TEST_F(Tournaments, AfterThePrizeTheTokensFinishThePuzzle) {
  const RunningPuzzle puzzle = RunningPuzzle::Now().value();
  // Pieces 1 to 8, one each, so that a single kind is still missing.
  for (int index = 1; index < 9; ++index)
    game.give("collection_pieces", OstrandRowSet::toKey(puzzle.id(), index, puzzle.eventKey()),
              {{"amount", 1}});
  game.backend.change([&](backend::Rows& rows) {
    rows.row(backend::player(game.me()), "currencies", "3").set("amount", 3);
  });
  // A fixed seed makes the drawn pieces the same in each run, with the missing one among them.
  Random::App().seed(1);
  arriveAfterTournament();
  const int before = coins();
  game.touch("modalPreviousResults/continue");
  game.await("sharedPuzzleExchange");
  EXPECT_FALSE(Scene::Find("modalPreviousResults"));
  game.await([] { return !Scene::Find("sharedPuzzleExchange"); });
  // 8 pieces and one for each of the 3 tokens. That is more than the puzzle needs, hence the
  // extras.
  EXPECT_EQ(Game::Me->getRowSet("collection_pieces").sum("amount"), 11);
  EXPECT_FALSE(RunningPuzzle::Now()->extras().empty());
  game.touch("modalPackOpen/StateSkippable/skip");
  game.touch("modalPackOpen/StateDone/claim");

  game.touch("claimPuzzle");
  game.touch("page/StateReady/claim");
  game.await("modalItemsReceived");
  EXPECT_EQ(coins(), before + 1200 + 250 + 150)
      << "the prize, the puzzle, and the achievement of a first one";
}

TEST_F(Tournaments, ARefusedPrizeIsKept) {
  arriveAfterTournament();
  game.backend.next("MessageOpenAttachment", RealServer::Trouble::Refusal);
  game.touch("modalPreviousResults/continue");
  game.touch("modalMessage/buttons/okay");
  // Leaves time for a mistaken deletion of the letter to reach the server before the count is
  // checked.
  game.run(3);
  EXPECT_FALSE(Scene::Find("modalPreviousResults"));
  EXPECT_EQ(game.backend.count("MessageDelete"), 0);
  // Still unopened in the app too, so the prize can be collected later.
  EXPECT_EQ(Game::Me->getRowSet("messages").first()->getInt("att_opened"), 0);
}

TEST_F(Tournaments, APrizeThatTheOtherDeviceHasTakenIsNotSaidToWait) {
  arriveAfterTournament();
  // The id has to be read now, as the other device deletes the letter below.
  const Map letter{{"messageId", Game::Me->getRowSet("messages").first()->getString("id")}};
  Client other = game.backend.client();
  // Takes over the player and the session of the app, so the server sees the same player on a
  // second device.
  other.user = game.me();
  other.token = OstrandAuthorityServer::Singleton().auth;
  for (const char* command : {"MessageOpenAttachment", "MessageDelete"})
    EXPECT_EQ(other.send(command, letter)["code"], 1);
  // The app still shows the prize and knows nothing of the other device, so it learns from the
  // server's answer that the prize is gone.
  game.touch("modalPreviousResults/continue");
  game.await("modalMessage");
  EXPECT_NE(game.reads("modalMessage").find("You have already collected this."), std::string::npos);
}
