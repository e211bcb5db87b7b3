/*
 * Submits words of chosen worth and checks the points, sounds, banners and glows that follow, up
 * to the start of the next turn. The tests set a tile's value or prepare a cell, lay a word and
 * submit it, then wait for a node or a turn before they compare. The celebration tests repeat one
 * script for several point thresholds. Others cover invalid words, traps, loot, long names, a
 * resized window and a turn that runs out of time.
 */
#include <set>

#include "base/Files.h"
#include "base/Json.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Image.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Text.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Loot.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match/turns/TurnTimeManager.h"
#include "match_screen/board/SharedGameBoardLoot.h"
#include "match_screen/controls/SharedPlayerUI.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "match_screen/table/AtTheTable.h"

// One strength of word, together with the show that is expected for it.
struct Celebration {
  int setting, beyond;  // the word is worth so much more than that threshold
  // The look is the name of a node below "container" and is built into the paths that the test
  // searches.
  const char *look, *sound;
  // The fireworks are an upper limit, with half of it as the lower one; the smashes must match
  // exactly.
  int fireworks, smashes;
  float secondsToRead;  // for which nothing covers the word before the next banner comes
};
// GoogleTest finds this function by its name and uses it to describe the parameter when a case
// fails.
static void PrintTo(const Celebration& c, std::ostream* out) {
  *out << "setting " << c.setting << " + " << c.beyond;
}

class Celebrating : public AtTheTable, public testing::WithParamInterface<Celebration> {};
// The first two cases stand on either side of one threshold: a point below setting 78 the word is
// plain, and exactly at it the word is good.
INSTANTIATE_TEST_SUITE_P(Words, Celebrating,
                         testing::Values(Celebration{78, -1, "plain", "sfxPointsScored", 0, 0, 3},
                                         Celebration{78, 0, "good", "sfxAdvancedWord", 4, 3, 1},
                                         Celebration{79, 0, "good", "sfxSuperiorWord", 9, 3, 1},
                                         Celebration{85, 0, "splendid", "sfxhundredpointword", 9, 3,
                                                     1}));

TEST_P(Celebrating, GrowsWithThePointsAndLeavesTheTableAsItWas) {
  const Celebration& expected = GetParam();
  const int worth = SettingHelpers::settingInt(expected.setting) + expected.beyond;
  const std::string points = std::to_string(worth);
  // Kept to prove at the end that the camera is back where it was.
  const Matrix view = Camera::Main()->toClip();
  // N and T are worth one point each, so the A takes the rest. For a word of 40 it would be set to
  // 38.
  table.inSlot(1).setPointValue(worth - 2);
  table.lay("ANT", 3, 4);
  EXPECT_EQ(game.text("pending/points"), "+" + points);
  table.submit();
  game.await(std::string("container/") + expected.look);
  game.run(0.6f);
  EXPECT_EQ(game.text(std::string("container/") + expected.look + "/points"), "+" + points);

  const Node& seal = game.node(std::string("container/") + expected.look + "/art");
  // Half a tile in width and 50 pixels in height, by which the seal's box is widened below. The
  // seal then counts as covering a letter when it only touches its edge.
  const Vector letter = (cell(4, 4) - cell(3, 4)) / 2 + Vector{0, 50};
  auto covers = [&](int col) {
    const Vector low = seal.toScreen(seal.corners()[0]) - letter,
                 high = seal.toScreen(seal.corners()[2]) + letter, at = cell(col, 4);
    // A seal shrunk to nothing would still leave a box of twice this margin, so it must be wider
    // than that to cover anything.
    return high.x - low.x > 2 * letter.x + 1 && at.x > low.x && at.x < high.x && at.y > low.y &&
           at.y < high.y;
  };
  // Starts at 36 because the 0.6 seconds run above are 36 frames at 60 a second. Each frame in
  // which a letter is covered sets it back to 0, so in the end it holds the uncovered frames just
  // before the banner: more than 180 for the plain word.
  int free = 36;  // frames, with those since the seal has come
  for (; !Scene::Find("sharedPreTurn"); game.frame())
    free = covers(3) || covers(4) || covers(5) ? 0 : free + 1;
  EXPECT_GT(float(free) / 60, expected.secondsToRead);
  game.await([] { return get<RoundManager>().isRound(1, 2); });
  game.frame(2);
  EXPECT_GT(get<TurnTimeManager>().timeLeft(), get<RoundManager>().baseTurnDuration() - 1.1)
      << "the celebration takes nothing of the next player's time";
  EXPECT_EQ(game.text("left/points"), points);
  EXPECT_GT(played(expected.sound), 0);
  EXPECT_LE(played("sfxFirework"), expected.fireworks);  // two at one instant are heard as one
  EXPECT_GE(played("sfxFirework"), expected.fireworks / 2);
  EXPECT_EQ(played("sfxFiftyPointTileSmash"), expected.smashes);
  EXPECT_EQ(played("sfxRuneAllocation"), 3);
  // If the camera had stayed moved or zoomed, this point would land elsewhere on the screen.
  EXPECT_EQ(Camera::Main()->toClip().point({3, 5}), view.point({3, 5}));
  expectTilesAtHome();
}

using Scoring = AtTheTable;

TEST_F(Scoring, SubmitLightsUpForAWordAndWhatIsNoneShakesItsHead) {
  auto lit = [&] { return game.alpha("submit/glow") > 0.5f; };
  auto shines = [](const Tile& tile, const std::string& light) {
    return frontOf(tile).find(light)->get<SpriteRenderer>()->alpha() > 0.5f;
  };
  EXPECT_TRUE(shines(table.inSlot(0), "turnGlow")) << "these can be laid";
  table.lay("LAN", 3, 4);
  table.lay("TS", 6, 4);
  // The R in front of LANTS makes the row no word, so neither the button nor the pending points
  // may show.
  table.drag(slot(5), cell(2, 4));
  EXPECT_FALSE(lit());
  EXPECT_TRUE(shines(*table.cell(3, 4).tile(), "invalidGlow"));
  EXPECT_EQ(game.alpha("pending"), 0);
  // The refused tiles shake, and two frames later they must be out of their resting position.
  table.submit();
  game.frame(2);
  EXPECT_NE(
      table.cell(3, 4).tile()->visual->node().find("lifter/tilt/tumble/body/rotator")->position(),
      Vector());
  EXPECT_EQ(played("sfxClubTileBuzzer"), 1) << "not once for each tile";

  // With letters on the board this button takes them back, which frees the cells for LANE.
  game.touch("shuffleArea/shuffle");
  game.run(0.6f);
  table.lay("LANE", 3, 4);
  EXPECT_TRUE(lit());
  EXPECT_TRUE(shines(*table.cell(3, 4).tile(), "validGlow"));
  EXPECT_EQ(game.alpha("pending"), 1);
  // A valid word still lies there, so this switch alone must darken the button and keep the turn
  // from ending.
  SharedPlayerUI::AllowSubmit = false;
  table.submit();
  game.run(0.3f);
  EXPECT_TRUE(get<LocalTurnManager>().isMyTurn());
  EXPECT_FALSE(lit()) << "what does nothing looks like it";
}

TEST_F(Scoring, NoNameThatTheGameGivesIsCutOnTheScoreboard) {
  constexpr float smallest = 0.8f;  // share of its size to which a name shrinks
  const Value names = *Json::Read(*Files::Read(Files::App() / "backend/data/inhabitants.json"));
  // The name is stored before each board is made, and two frames let the label be laid out. A name
  // 200 wide passes if its label is at least 160 wide. Each board is destroyed again so that they
  // do not pile up.
  for (auto [id, name] : names.map()) {
    Game::Me->getOrCreateDefaultRow()->set("name", name);
    Ref<SharedScoreboard> board = SharedScoreboard::Make();
    game.frame(2);
    const Text& shown = *board->node().find("left/name")->get<Text>();
    EXPECT_LE(shown.preferredSize().x * smallest, shown.node().width()) << name.text();
    destroy(board->node());
  }
}

TEST_F(Scoring, AfterASplendidWordTheBoardFitsAWindowThatWasResizedMeanwhile) {
  table.inSlot(1).setPointValue(SettingHelpers::settingInt(Setting::SplendidMovePoints));
  table.lay("ANT", 3, 4);
  table.submit();
  // Stops in the middle of the celebration, so the window changes while the camera may be moved.
  game.run(1.5f);
  game.screen(1080, 2340);
  game.await("sharedPreTurn");
  // On a window 1080 wide this keeps the first column more than a twentieth from the left edge. A
  // view put back from before the resize could fail here.
  EXPECT_GT(cell(0, 0).x, 54);
}

TEST_F(Scoring, ATrappedWordCountsForTheOpponent) {
  // ANT will cover columns 3 to 5, so its N lands on the trap.
  table.cell(4, 4).hideTrap();
  game.run(2);
  table.lay("ANT", 3, 4);
  table.submit();
  game.await("sharedPopupText/StateNegative");
  game.await("sharedTileToScore");
  Vector star;
  // Notes the star's place each frame until it is gone, which leaves the last place it was seen.
  for (; const Node* view = Scene::Find("sharedTileToScore/container"); game.frame())
    star = view->toScreen();
  EXPECT_LT(distance(star, game.node("rightPointsRec").toScreen()), 60) << "where the stars land";
  game.await([] { return get<RoundManager>().isRound(1, 2); });
  EXPECT_EQ(game.text("left/points"), "0");
  EXPECT_EQ(game.text("right/points"), "3");
}

TEST_F(Scoring, EachMatchHidesAClubTileAndAPuzzlePiece) {
  std::multiset<Loot::LootType> hidden;
  // A multiset keeps duplicates, so two pieces of the same kind would fail as surely as a missing
  // one.
  for (const GameBoardCell* cell : get<GameBoardManager>().gameBoard().cells())
    if (cell->loot()) hidden.insert(cell->loot()->lootType());
  EXPECT_EQ(hidden, (std::multiset{Loot::LootType::ClubTile, Loot::LootType::PuzzlePiece}));
}

TEST_F(Scoring, WhatIsFoundFliesToTheFinderAndHisLettersTakeHisColour) {
  // The test holds its own pointer, so it can still ask where the loot is after it has been found.
  auto loot = std::make_shared<Loot>(Loot::LootType::ClubTile);
  table.cell(4, 4).setLoot(loot, true);
  table.lay("ANT", 3, 4);
  table.submit();
  game.await([] { return get<RoundManager>().isRound(1, 2); });
  game.run(1);
  auto from = [&](const char* stash) {
    return distance(loot->visual->node().worldPosition(), game.node(stash).worldPosition());
  };
  EXPECT_LT(from("myStash"), from("theirStash"));

  // Waits through the rival's turn, so that his played tiles are checked for their colour along
  // with the local player's.
  table.awaitMyTurn();
  for (const Player* player : {&table.me(), &table.them()})
    for (const Tile* tile : player->tiles())
      if (tile->played()) {
        const Node& face = frontOf(*tile);
        EXPECT_EQ(face.get<SpriteRenderer>()->sprite()->name,
                  player == &table.me() ? "tile_p1" : "tile_p2");
        EXPECT_EQ(face.find("validGlow")->get<SpriteRenderer>()->alpha(), 0);
      }
}

TEST_F(Scoring, TheLastSecondsRingUnlessTimeIsBoughtAndThenTheTurnIsLost) {
  auto& turn = get<LocalTurnManager>();
  // Skips whole seconds while more than one too many is left, then goes on until the mark is
  // reached, so it does not jump past it. From 30.2 down to 10.5 it skips to 11.2 and waits out
  // the rest.
  auto runDownTo = [&](double seconds) {
    while (turn.timeLeft() > seconds + 1) game.pass(1);
    game.await([&] { return turn.timeLeft() <= seconds; });
  };
  const Image& bar = *game.node("timeBar/fill").get<Image>();
  EXPECT_EQ(bar.sprite()->name, "progress_fill_marigold");
  runDownTo(10.5);
  EXPECT_EQ(game.alpha("sharedTurnEnding"), 0);
  EXPECT_NEAR(bar.fill(), 10.5 / get<RoundManager>().baseTurnDuration(), 0.02);
  EXPECT_EQ(bar.sprite()->name, "progress_fill_coral");
  // The warning is still dark at 10.5 seconds and has to appear within the next two.
  game.await([&] { return game.alpha("sharedTurnEnding") > 0.1f; }, 2);
  game.run(3);
  EXPECT_GT(played("sfxOutofTimeDing"), 0);
  turn.addTime(20);
  // A short wait before counting, so that a ding already on its way is not taken for a new one.
  game.run(0.5f);
  const int dings = played("sfxOutofTimeDing");
  game.run(3);
  EXPECT_EQ(played("sfxOutofTimeDing"), dings);

  // The word is laid but not submitted, so running out of time must earn nothing for it.
  table.lay("ANT", 3, 4);
  runDownTo(1);
  game.await("sharedOutOfTime");
  EXPECT_EQ(game.text("sharedOutOfTime/text"), "You ran out of time");
  game.run(0.5f);
  EXPECT_EQ(game.alpha("sharedPointsEarnedAlert"), 0) << "no seal for no points";
  game.await("sharedPreTurn");
  EXPECT_EQ(game.text("sharedPreTurn/whose"), "Opponent's\nTurn");
  EXPECT_EQ(game.alpha("sharedTurnEnding"), 0);
  EXPECT_EQ(rack().find('.'), std::string::npos);
}
