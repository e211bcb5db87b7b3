/*
 * Plays arrivals on the main screen against a simulated server and checks which dialogs and
 * screens open, in what order, and what the player holds afterwards. A test first puts the
 * player's rows in place, through the game or straight into the server's world, and then enters
 * the main screen or comes back after some time away. From there watch() taps through whatever
 * opens and returns the names in order of appearance, which the tests compare with a list; an
 * empty list means that nothing came. Rows have to be set before the entry they are meant for,
 * because the arrival works from what it finds then.
 */
#include "backend/events/Events.h"
#include "club_board/board/ClubBoardSlots.h"
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/tables/TypeRow.h"
#include "economy/achievements/SharedAchievementToast.h"
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"
#include "economy/leagues/SharedEloTierReached.h"
#include "economy/puzzles/SharedPuzzleExchange.h"
#include "engine/ui/Button.h"
#include "main_screen/arrival/MainObservers.h"
#include "main_screen/events/EventSync.h"
#include "match/flow/PlayState.h"
#include "support/Lobby.h"

namespace {
using Screens = std::vector<std::string>;
using Trouble = RealServer::Trouble;
// In seconds, the unit in which comeBack() and the game's clock count.
constexpr double Day = 86400;

class ArrivalTest : public Lobby {
 protected:
  // Goes through whatever comes, as an impatient player does, until the screen is at rest. Answers
  // what came.
  Screens watch() {
    Screens seen;
    // Screens are told apart by node and not by name. One that stays open over many steps is
    // listed once, while two dialogs of the same name, such as two messages in a row, are listed
    // twice.
    std::vector<Ref<Node>> known;
    auto note = [&](Component* screen, const std::string& name) {
      if (!screen || std::ranges::count(known, Ref<Node>(screen->node()))) return;
      // Rewards that fly to their counters must have landed before the next screen opens, so each
      // new screen is checked at the moment it is first seen.
      EXPECT_FALSE(CanvasManager::GetLayerQuiet(CanvasManager::Layer::TopMost).find("flight"))
          << name << " opens under what still flies";
      known.push_back(screen->node());
      seen.push_back(name);
    };
    int quiet = 0;
    // Rest means fifteen calm steps in a row, and one busy step starts the count again, so a short
    // gap between two dialogs does not end the watch. The limit of 1500 steps ends a run that
    // hangs; the check after the loop then names the last screen seen.
    for (int step = 0; step < 1500 && quiet < 15; ++step) {
      for (const auto& dialog : MonoModal::OpenModals()) note(dialog.get(), dialog->node().name);
      note(Scene::First<SharedPuzzleExchange>(), "puzzle");
      note(Scene::First<SharedAnimatedLeaderboard>(), "leaderboard");
      note(Scene::First<SharedEloTierReached>(), "league");
      // A reference in known turns false when its node is gone. The screen therefore counts as
      // busy until the arrival is over and each noted screen has closed.
      const bool busy =
          !arrived() || std::ranges::any_of(known, [](const auto& screen) { return bool(screen); });
      quiet = busy ? 0 : quiet + 1;
      // While the arrival runs, the player must not be able to leave for the club, and achievement
      // toasts have to wait.
      if (!arrived()) {
        EXPECT_FALSE(game.node("buttonClub").need<Button>().interactable());
        EXPECT_FALSE(Scene::First<SharedAchievementToast>());
      }
      tapOnwards();
      game.frame(1, 0.1f);
    }
    EXPECT_EQ(quiet, 15) << "stuck at " << (seen.empty() ? "nothing" : seen.back());
    EXPECT_TRUE(game.node("buttonClub").need<Button>().interactable());
    return seen;
  }
  void tapOnwards() {
    // The order is a priority: at most one button is tapped in a step, and skip goes before claim.
    // If none can be touched, the step just lets time pass.
    for (auto path : {"skip", "claim", "continue", "okay", "modalSaleMainQueue/close"})
      if (RealGame::CanTouch(path)) return game.tap(path);
  }
  // Starts the game again after the given seconds away, signs in as a guest and returns what the
  // arrival showed.
  Screens comeBack(double seconds) {
    game.start(seconds);
    game.touch("guest");
    game.await("contextMain");
    return watch();
  }
  // Writes the entry straight into the server's world, for the tournament that runs at this
  // moment. Call it before time moves on: after a day away that tournament is over and its result
  // is due.
  void scoreInTournament() {
    backend::World& world = game.backend.world();
    auto today =
        backend::LiveEvent::Current(world.tables, backend::LiveEvent::Tournament, world.Now());
    backend::EventJoin{.event = today->id, .who = game.me(), .score = 900}.save(world);
  }
};

// The expected list is the order of the queue itself. Two unused purchases give the pair of
// message and items twice, and they come before the sale, the gift and the results.
TEST_F(ArrivalTest, EverythingThatWaitsComesOnceAndInItsOrder) {
  settleIn();
  scoreInTournament();
  game.give("iaps", "11", {{"buys", 2}, {"uses", 0}});
  game.give("stats", "wins", {{"c", 6}});
  game.give("currencies", "7", {{"amount", 100}});  // just enough
  game.give("currencies", "9", {{"amount", 300}});
  game.give("currencies", "3", {{"amount", 2}});
  EXPECT_EQ(comeBack(Day),
            (Screens{"modalMessage", "modalItemsReceived", "modalMessage", "modalItemsReceived",
                     "modalSaleMainQueue", "modalFreebie", "modalPreviousResults", "puzzle",
                     "modalPackOpen", "leaderboard", "league"}));
  // The toast is no part of the list, since watch() demands that it stays away until the arrival
  // is over.
  EXPECT_TRUE(Scene::First<SharedAchievementToast>()) << "for the wins";
  game.picture("arrived.png");
  EXPECT_EQ(Game::Me->getRowSet("collection_pieces").sum("amount"), 2);
  EXPECT_EQ(Game::Me->eloTier()->id(), 2);
  // A minute later nothing may come again: each thing shown the first time has to be used up at
  // the server too.
  EXPECT_EQ(comeBack(60), Screens());
}

TEST_F(ArrivalTest, WhoComesBackAfterADayAWeekAndAYearGetsWhatIsDueOnce) {
  arrive();
  // The days away add up, because each round carries on from the state that the last one left.
  // However long the absence, one gift and one result are due, not one for each day missed.
  for (double away : {Day, 7 * Day, 365 * Day}) {
    scoreInTournament();
    game.backend.restart();
    game.backend.next("MessageDelete", Trouble::Refusal);  // the opened letter stays in the inbox
    Screens seen = comeBack(away);
    std::erase(seen, "modalPackOpen");  // when the prize holds a pack
    EXPECT_EQ(seen, (Screens{"modalFreebie", "modalPreviousResults"})) << away;
    EXPECT_TRUE(EventSync::Current(EventSync::Tournament)->hasJoin());
    // Entering again with the letter still in the inbox must not open anything a second time.
    game.enter();
    EXPECT_EQ(watch(), Screens());
  }
}

TEST_F(ArrivalTest, WhatTheServerRefusesIsAskedForOnceAndNeverCelebrated) {
  settleIn();
  scoreInTournament();
  game.give("iaps", "11", {{"buys", 1}, {"uses", 0}});
  game.give("currencies", "9", {{"amount", 300}});
  game.give("currencies", "7", {{"amount", 120}});
  game.give("personal", "", {{"best_elo_tier", 2}});
  game.give("spell_packs", "1", {{"amount", 1}});
  // The last gift is dated to the day of the return, so that no new one is due.
  game.give("freebies", "1", {{"last", RealGame::Noon + Day}});
  const Screens refused{"SalePackagesRecover", "MessageOpenAttachment", "SpellConvertAll",
                        "EventsConvertPoints", "LobbyEloTierSet"};
  // This is asked for each command and holds until it is set back to nullptr, so a second attempt
  // would be refused as well and would show in the counts below.
  game.backend.trouble = [&](const std::string& command) {
    return std::ranges::count(refused, command) ? Trouble::Refusal : Trouble::None;
  };
  const Screens seen = comeBack(Day);
  // Exactly one: the game has to try, but must not repeat a refused command in the same arrival.
  for (const std::string& command : refused) EXPECT_EQ(game.backend.count(command), 1) << command;
  for (auto screen : {"modalItemsReceived", "leaderboard", "league"})
    EXPECT_EQ(std::ranges::count(seen, screen), 0);

  game.backend.trouble = nullptr;
  // With the server willing again, a changed amount, 300 to 400, is what brings the leaderboard.
  // The other refused steps stay silent because their rows are as before.
  game.give("currencies", "9", {{"amount", 400}});
  EXPECT_EQ(watch(), Screens{"leaderboard"}) << "until its rows change";
}

// The server gives the prizes when it is asked for the new day's events.
TEST_F(ArrivalTest, WhoWasInAMatchAtMidnightHearsOfHisPrizeRightAfterIt) {
  arrive();
  scoreInTournament();
  game.give("freebies", "1",
            {{"last", RealGame::Noon + Day}});  // no other dialog gives the answer time
  // Twelve times 3595 seconds are 43140, a minute short of the twelve hours from noon to midnight.
  // The match is thus entered on the old day, and the 120 seconds passed in it lead over into the
  // new one.
  for (int hour = 0; hour < 12; ++hour) game.pass(3595);
  Game::reloadScene("contextPlay");
  game.run(3);
  game.pass(120);
  Game::reloadScene("contextMain");
  game.frame(2);
  game.await("modalPreviousResults");
}

// The day's gift is the player's from the moment that the dialog shows it, or a lost line would
// cost him it.
TEST_F(ArrivalTest, AGiftCountsWhenItIsCollected) {
  settleIn();
  game.give("freebies", "1", {{"last", 0}});
  game.enter();
  game.await("modalFreebie");
  game.run(1);
  // The counter still shows the old 500 although the server's row already holds more. It may
  // change only after the claim.
  const std::string before = game.text("coinReceiver/amount");
  EXPECT_EQ(before, "500");
  EXPECT_GT(game.backend.row(game.me(), "currencies", "1")["amount"].toInt(), 500);
  game.touch("modalFreebie/buttons/claim");
  game.run(4);
  EXPECT_NE(game.text("coinReceiver/amount"), before);
}

TEST_F(ArrivalTest, AReloadInTheMiddleLosesNothing) {
  settleIn();
  game.give("iaps", "11", {{"buys", 2}, {"uses", 0}});
  game.enter();
  game.await("modalMessage");
  // Leaves the first message unanswered and enters anew, so the purchases have to be taken up
  // again from the server's rows.
  game.enter();
  watch();
  game.run(11);
  watch();
  // Both purchases are used, and the coins are the 500 from the start plus 10000. A purchase lost
  // in the reload would leave less, one paid twice would give more.
  EXPECT_EQ(game.backend.row(game.me(), "iaps", "11")["uses"], 2);
  EXPECT_EQ(Game::Me->getRowSet("currencies").get(1)->getInt("amount"), 10500);
}

TEST_F(ArrivalTest, TheNewDaysMissionsShowAlsoWhenASaleHoldsTheirReplyBack) {
  arrive();
  game.give("iaps", "11", {{"buys", 1}, {"uses", 0}});
  // Takes the missions above group 1 out of play, so that the badge cannot reach its four dots
  // with the old day's set.
  for (OstrandRow& mission : Game::Me->getRowSet("missions"))
    if (mission.getInt("group") > 1) game.give("missions", mission.rowKey(), {{"active", 0}});
  comeBack(Day);
  EXPECT_EQ(game.node("missionBadge/mission/dots").children().size(), 4u);
}

TEST_F(ArrivalTest, ARewardThatComesLaterOpensAtOnceUnlessPaused) {
  arrive();
  for (const char* spells : {"10", "11", "12"}) {  // of each rarity
    game.give("currencies", spells, {{"amount", 1}});
    // Three frames are all the time the dialog gets: outside an arrival a new reward opens at
    // once.
    game.frame(3);
    EXPECT_TRUE(Scene::Find("modalPackOpen"));
    EXPECT_EQ(watch(), Screens{"modalPackOpen"});
  }

  // The limit itself is still allowed. One tile more, at the end of this test, opens the dialog
  // that resolves the surplus.
  game.give("letter_tiles", "1", {{"amount", ClubBoardSlots::HandMaximum()}});
  EXPECT_EQ(watch(), Screens()) << "a full hand";
  auto observers = Context::Get<MainObservers>();
  // Pauses are counted. After two of them the first unpause() must not open anything yet, and the
  // reward given meanwhile is kept until the second.
  observers->pause();
  observers->pause();
  game.give("currencies", "10", {{"amount", 1}});
  observers->unpause();
  EXPECT_EQ(watch(), Screens());
  observers->unpause();
  EXPECT_EQ(watch(), Screens{"modalPackOpen"});
  game.give("letter_tiles", "1", {{"amount", ClubBoardSlots::HandMaximum() + 1}});
  game.await("modalTileResolver");
}

TEST_F(ArrivalTest, RewardsWaitForTheirTurnWhenASaleIsNotBought) {
  settleIn();
  game.give("stats", "wins", {{"c", 6}});
  game.give("spell_packs", "1", {{"amount", 1}});
  game.enter();
  game.answer("Cancel");
  game.touch("modalSaleMainQueue/body/buy");
  EXPECT_EQ(message(), "There was an issue trying to complete this purchase.");
  EXPECT_FALSE(Scene::Find("modalPackOpen"));
  // The sale is listed again because it is still open after the cancelled purchase and each
  // watch() starts with an empty memory. The pack follows once the sale is closed.
  EXPECT_EQ(watch(), (Screens{"modalSaleMainQueue", "modalPackOpen"}));
}

TEST_F(ArrivalTest, WhatIsBoughtOnTheWayIsClaimedBeforeTheNextGiftComes) {
  settleIn();
  game.give("stats", "wins", {{"c", 6}});
  game.give("freebies", "1", {{"last", 0}});
  game.enter();
  game.answer("Buy");
  game.touch("modalSaleMainQueue/body/buy");
  game.await("modalItemsReceived");
  // Gives the gift a second in which it could wrongly open over the bought items. The last touch
  // then shows that it does come after the claim.
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalFreebie"));
  game.touch("modalItemsReceived/StateSkippable/skip");
  game.touch("modalItemsReceived/StateDone/claim");
  game.touch("modalFreebie/buttons/claim");
}

TEST_F(ArrivalTest, NobodyIsLedBackIntoAMatchThatHasEndedOnAnotherDevice) {
  settleIn();
  // Changes the server's row directly, as another device would, after the player has been told
  // that he is in a room.
  const auto endElsewhere = [&] {
    game.backend.change([&](backend::Rows& rows) {
      rows.row(backend::player(game.me()), "personal", "").set("in_room", "0");
    });
  };
  game.give("personal", "", {{"in_room", "left"}});
  game.enter();
  game.await("modalConfirm");
  // The room ends while the question is open, so agreeing to it must leave him on the main screen.
  endElsewhere();
  game.touch("modalConfirm/buttons/okay");
  game.await([] { return !Scene::Find("modalConfirm"); });
  game.run(2);
  ASSERT_TRUE(Scene::Find("contextMain") && arrived());

  // The same again by way of the play button: here he does reach the match screen, but without the
  // match that has ended.
  game.give("personal", "", {{"in_room", "left"}});
  endElsewhere();
  game.touch("sharedPanelPlay/play");
  game.await("contextPlay");
  EXPECT_FALSE(PlayState::MatchIsRunning()) << "it looks for another one";
}

TEST_F(ArrivalTest, AHookSkipsItsStep) {
  game.start();
  game.give("personal", "", {{"mainTutorial", 1}});
  // The queue belongs to the main screen's context, which is built anew on entering. The hook is
  // therefore added from the context change, and the listener has to be in place before enter().
  Game::OnContextChange->listen(nullptr, [](Node*, Node* context) {
    context->need<MainQueue>().getHook(MainQueue::Step::Freebies).add(nullptr, [](Hook hook) {
      hook.halt();
    });
  });
  game.enter();
  EXPECT_EQ(watch(), Screens());
}
}  // namespace
