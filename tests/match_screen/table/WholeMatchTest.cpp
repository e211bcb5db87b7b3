/*
 * Drives the match screen by touches and drags, from the play button to the results, and then
 * checks its layout, settings and surrender. The whole match goes round by round: wait for the own
 * turn, compare the labels with the state of the match, lay a word, submit it and wait for the
 * points. The layout tests turn nodes into rectangles in screen pixels and compare these at
 * several screen sizes. The surrender tests read the backend's event counts or the sounds played,
 * so they first wait or run frames until the effects can have arrived.
 */
#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "engine/ui/Camera.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/flow/MatchState.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/table/AtTheTable.h"
#include "match_screen/touch/SharedPickATile.h"
#include "presentation/sound/MusicPlayer.h"
#include "presentation/sound/SoundPlayer.h"
#include "spells/cards/SharedSpell.h"
#include "support/Lobby.h"

using WholeMatch = Lobby;

TEST_F(WholeMatch, IsPlayedByTouchesFromThePlayButtonToTheResults) {
  Table table(game);
  // Counts the markers below the given node whose "begun/done" child is shown. At the start of
  // round 3 both sides must give 2, because the round being played is not done yet.
  auto roundsDone = [&](const char* markers) {
    int done = 0;
    for (const Node* marker : game.node(markers).children())
      done += marker->find("begun/done")->shown();
    return done;
  };
  arrive();
  for (const char* spell : {"1", "2", "3"}) game.give("spells", spell, {{"amount", 2}});
  game.touch("sharedPanelPlay/play");
  game.await("sharedMatchSearch");
  for (int round = 1; round <= RoundManager::Rounds; ++round) {
    table.awaitMyTurn();
    ASSERT_EQ(Context::Get<RoundManager>()->currentRound(), round);
    const bool isLast = round == RoundManager::Rounds;
    EXPECT_EQ(game.text("sharedPreRound/ribbon"),
              isLast ? "FINAL ROUND!" : "Round " + std::to_string(round));
    EXPECT_EQ(roundsDone("left/rounds"), round - 1);
    EXPECT_EQ(roundsDone("right/rounds"), round - 1);
    EXPECT_EQ(game.text("left/points"), std::to_string(table.me().points()));
    EXPECT_EQ(game.text("right/points"), std::to_string(table.them().points()));
    EXPECT_EQ(game.text("playing"), Game::Me->name() + "\nPlaying");
    EXPECT_EQ(game.text("left/name") + " " + game.text("right/name"),
              Game::Me->name() + " " + table.them().who()->name());
    // The points before the move are kept so that the gain can be worked out later: 20 before and
    // 34 after must have been announced as "+14".
    const int before = table.me().points();
    ASSERT_TRUE(table.layBestMove());
    // The sound may not have been played in an earlier round either, since the count covers the
    // whole match so far.
    EXPECT_EQ(game.played("stingFinalRound") > 0, isLast);
    // The promise is read before the word is submitted, while the move is still pending, and
    // compared once the points have arrived.
    const std::string promised = game.text("pending/points");
    table.submit();
    game.await([&] { return table.me().points() > before; }, 5);
    EXPECT_EQ(promised, "+" + std::to_string(table.me().points() - before));
    EXPECT_EQ(game.backend.row(game.me(), "users")["current_round"], round) << "his friends see it";
  }
  game.await([&] { return table.them().isMyTurn(); });
  game.run(1);
  EXPECT_EQ(game.node("inspireArea").scale().x, 0) << "no hint is sold after the last word";
  game.await("sharedPostGame", 120);
  EXPECT_GT(table.them().points(), 0);
  game.await([&] { return game.backend.count("GameAfter") == 1; });
  EXPECT_EQ(game.node("emotes").scale().x, 0) << "a new player has none";
}

// --- Shapes of the screen ---

static Rect onScreen(Vector low, Vector high) {
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

// Gives the node's rectangle in pixels. An element has corners of its own, of which 0 and 2 lie
// opposite each other. Another node is measured by a SpriteRenderer found below it, whose world
// box is projected to the screen, so such a node must have one.
static Rect areaOf(const Node& node) {
  if (node.isElement())
    return onScreen(node.toScreen(node.corners()[0]), node.toScreen(node.corners()[2]));
  const Box box = node.below<SpriteRenderer>()->worldBox();
  return onScreen(Stage::pixel(box.low()), Stage::pixel(box.high()));
}

// Both sides of the shared area must exceed one pixel. Neighbours that touch, or that meet by a
// rounding error such as 0.4 pixels, do not count as overlapping.
static bool overlap(Rect a, Rect b) {
  return a.intersection(b).width > 1 && a.intersection(b).height > 1;
}

using Shapes = AtTheTable;

TEST_F(Shapes, NothingOverlapsOrLeavesTheScreen) {
  const Vector screens[] = {{1080, 2340}, {1080, 1440}, {3413, 1920}, {1080, 2520}, {1080, 1920}};
  game.run(1);
  for (Vector size : screens) {
    SCOPED_TRACE(std::to_string(int(size.x)) + " x " + std::to_string(int(size.y)));
    game.screen(size.x, size.y);
    // The layout gets some frames to follow the new size before it is measured.
    game.run(0.2f);
    std::vector<const Node*> things{&game.node("sharedPlayerArea/rack"),
                                    table.them().tiles()[0]->visual->node().find("lifter/tilt")};
    for (const Spell* spell : table.me().spells()) things.push_back(&spell->visual->node());
    for (const char* path :
         {"shaker/frame", "sharedScoreboard/left", "sharedScoreboard/right", "timeBar",
          "inspireArea/inspire", "submitArea/submit", "shuffleArea/shuffle"})
      things.push_back(&game.node(path));
    for (const Node* thing : things) {
      const Rect area = areaOf(*thing);
      EXPECT_TRUE(area.x >= 0 && area.y >= 0 && area.right() <= size.x && area.top() <= size.y)
          << thing->path();
      // Each thing is compared with the whole list, so it has to skip itself. A pair that meets is
      // reported twice, once from either side.
      for (const Node* other : things)
        EXPECT_TRUE(other == thing || !overlap(area, areaOf(*other)))
            << thing->path() << " meets " << other->path();
    }
    const Rect backdrop = areaOf(game.node("sharedBackground/art"));
    // The rectangle has upright sides, so holding the origin and the opposite corner means that it
    // covers the whole screen.
    EXPECT_TRUE(backdrop.contains({}) && backdrop.contains(size));
    // A drag at each size shows that touches still reach the right slot and cell after the change.
    table.drag(slot(0), cell(8, 0));
    EXPECT_EQ(letterAt(8, 0), "L");
    // The tile goes back to its slot, so the next size starts with the same rack and an empty
    // cell.
    table.drag(cell(8, 0), slot(0));
  }
}

TEST_F(Shapes, AnInstructionHidesTheCardsBelowIt) {
  const Ref banner = SharedPickATile::Make();
  for (Vector size : {Vector{1080, 2340}, {1080, 1920}, {1536, 2048}}) {
    game.screen(size.x, size.y);
    game.run(0.4f);
    for (const Spell* spell : table.me().spells()) {
      const Rect sheet = areaOf(banner->node()), card = areaOf(spell->visual->node());
      // Two opposite corners are enough to show that the whole card lies inside the sheet.
      EXPECT_TRUE(sheet.contains({card.x, card.y}) && sheet.contains({card.right(), card.top()}))
          << size.y;
    }
  }
}

// --- Settings ---

using InGameSettings = AtTheTable;

TEST_F(InGameSettings, ShowAndSwitchSoundAndMusicAndAskBeforeASurrender) {
  // The mute state is static, so it is set before the settings open. One touch then turns the
  // sound on, while one touch on the other switch turns the music off.
  SoundPlayer::SetMute(true);
  game.touch("sharedScoreboard/settings");
  EXPECT_TRUE(SoundPlayer::Mute() && Scene::Find("sound/body/switch/StateOff"));
  game.touch("sound/body/switch");
  game.touch("music/body/switch");
  EXPECT_TRUE(!SoundPlayer::Mute() && MusicPlayer::Mute());

  game.touch("buttons/surrender");
  game.touch("modalConfirm/buttons/cancel");
  EXPECT_FALSE(get<MatchState>().over());
  // Cancelling only closes the question, so the surrender has to be touched again before it can be
  // confirmed.
  game.touch("buttons/surrender");
  game.touch("modalConfirm/buttons/okay");
  game.run(0.5f);
  EXPECT_TRUE(MonoModal::OpenModals().empty()) << "the settings come back over what follows";
  game.await("contextMain");
  EXPECT_EQ(game.backend.count("GameSurrender"), 1);
}

TEST_F(InGameSettings, ASurrenderSilencesTheClock) {
  // Leaves five seconds of the turn, in which the warning sound is played.
  game.pass(get<LocalTurnManager>().timeLeft() - 5);
  game.await([&] { return played("sfxOutofTimeDing") > 0; });
  get<MatchState>().skipToPostGame(MatchState::PostGameReason::ISurrendered);
  game.frame(2);
  // Counted two frames after the surrender, when the end of the match has been handled. A clock
  // still running would add dings during the next two seconds.
  const int dings = played("sfxOutofTimeDing");
  game.run(2);
  EXPECT_EQ(played("sfxOutofTimeDing"), dings);
}

TEST_F(WholeMatch, ASurrenderBeforeTheFirstTurnIsCarriedOutWhenThatBegins) {
  // Unlike in the whole match above, nothing here waits for the own turn before the settings are
  // touched. Reaching contextMain shows that the confirmed surrender was not lost, and the count
  // that it was sent once.
  arrive();
  Game::reloadScene("contextPlay");
  game.touch("sharedScoreboard/settings");
  game.touch("buttons/surrender");
  game.touch("modalConfirm/buttons/okay");
  game.await("contextMain");
  EXPECT_EQ(game.backend.count("GameSurrender"), 1);
}
