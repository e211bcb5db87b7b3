/*
 * Checks where the player stands among the others of an event, first in the bare list of rows and
 * then in the lobby, where his row moves to its new place. Climb puts him into the scores with his
 * points before and now. The fixture earns points on the server, starts the animation and writes
 * down in `steps` what happens, so that one string proves both the order and the figures.
 */
#include "core/dialogs/MonoModal.h"
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"
#include "server/commands/Server.h"
#include "support/Lobby.h"

// The player has two rows when somebody stands between his old and his new points, as 700 and 500
// do between 200 and 800. From 710 to 800 nobody does, and the old row is enough.
TEST(Climb, RanksThePlayerTwiceOrOnce) {
  auto entry = [](Value id, int rank, int points) {
    return Map{{"objectid", id}, {"rank", rank}, {"delta", points}};
  };
  const List others{entry("1", 4, 900), entry("2", 5, 700), entry("3", 6, 500),
                    entry("4", 20, 100)};
  List withMe = others;
  // His own entry is left out of the others, even though its id is a number here and is asked for
  // as text, so the result is that of the first case.
  withMe.push_back(entry(1000, 5, 800));
  const List confused{entry("1", 4, 900), entry("2", 4, 700), entry("3", 2, 500)};
  const struct {
    const List& scores;
    float before, now;
    const char* rows;  // rank:points, the player's with a star
  } cases[] = {
      {others, 200, 800, "4:900 5:800* 6:700 7:500 8:200* 20:100 "},
      {withMe, 200, 800, "4:900 5:800* 6:700 7:500 8:200* 20:100 "},
      {others, 600, 700, "4:900 5:700* 6:700 7:600* 8:500 20:100 "},
      {others, 710, 800, "4:900 5:710* 6:700 7:500 20:100 "},
      {others, 0, 0, "4:900 5:700 6:500 20:100 21:0* "},
      {confused, 950, 990, "1:950* 4:900 5:700 6:500 "},
  };
  for (const auto& c : cases) {
    std::string rows;
    for (const Value& row : Climb(c.scores, c.before, c.now, "1000", "Mira").rows)
      rows +=
          *row["rank"].toText() + ":" + *row["delta"].toText() + (row["me"] == true ? "* " : " ");
    EXPECT_EQ(rows, c.rows);
  }
}

class Leaderboard : public Lobby {
 protected:
  void earn(int points) {
    game.backend.change([&](backend::Rows& rows) {
      rows.row(backend::player(game.me()), "currencies", "9").set("amount", points);
    });
    Server::EventsConvertPoints();
    // Must come before the board is made, whose callbacks append to it.
    steps.clear();
    SharedAnimatedLeaderboard::MakeForCurrentEvent(
        2, float(points),
        [this](SharedAnimatedLeaderboard& made) {
          board = made;
          // This hook is kept and not resumed, so the board waits until the rows have come and
          // earn() lets it go.
          made.hookBeforeSlideIn.add(nullptr, [this](Hook hook) { held = hook; });
          made.hookBeforeSlideOut.add(nullptr, [this](Hook hook) {
            steps += game.text("myChicklet/body/rank") + ": ";
            steps += game.text("myChicklet/body/score") + " ";
            hook.resume();
          });
          made.callback = [this] { steps += "gone"; };
        },
        [this] { steps += "rows "; });
    game.await([&] { return steps == "rows "; });
    held.resume();
  }

  Ref<SharedAnimatedLeaderboard> board;
  Hook held;
  std::string steps;
};

TEST_F(Leaderboard, CarriesThePlayersRowToItsNewPlace) {
  arrive();
  wait(1);  // the standings move at the full hour, which it is
  earn(1500);
  game.run(3.9f);
  game.picture("standings.png");
  // The reference turns empty once the board has gone.
  game.await([&] { return !board; });
  EXPECT_EQ(steps, "rows 22: 1,500 gone");
  earn(1);
  game.await([&] { return !board; });
  // The new point was added to the 1,500 of the event, though the currency was set to 1.
  EXPECT_EQ(steps, "rows 22: 1,501 gone");
  EXPECT_FALSE(Scene::Find("myChicklet"));
}

// It is lifted over all dialogs.
TEST_F(Leaderboard, TheRowThatMovesOpensNoCard) {
  arrive();
  earn(300);
  const char* avatar = "TopMost/middle/myChicklet/body/avatar";
  game.await(avatar);
  game.run(0.3f);
  game.tap(game.node(avatar).toScreen());
  EXPECT_TRUE(MonoModal::OpenModals().empty());
}

TEST_F(Leaderboard, GoesAtOnceWithoutStandings) {
  arrive();
  // Set only after the arrival, which needs its answers. No place is recorded below, as the board
  // goes without sliding out.
  game.backend.trouble = [](const std::string&) { return RealServer::Trouble::Refusal; };
  earn(1500);
  EXPECT_EQ(steps, "rows gone");
}
