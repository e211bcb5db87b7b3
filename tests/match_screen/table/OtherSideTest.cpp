/*
 * Plays one side of a two-player match while the test itself acts as the rival, and checks both
 * what the local screen shows and which messages the local moves cause. The fixture starts the
 * game and waits until it is the local player's turn, so that is where each test begins. From
 * there, touches go in through the game and table helpers, rival messages through rivalSends, and
 * heard gives a running count for one message code. Animations need time to settle, so most checks
 * come after the clock has been run on.
 */
#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Image.h"
#include "match/board/TileSlot.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "match_screen/emotes/SharedEmote.h"
#include "social/chat/SharedChatClient.h"
#include "support/MatchScene.h"
#include "support/Table.h"

// What each of two players sees of the other's fingers.
class OtherSide : public MatchScene {
 protected:
  OtherSide() {
    game.start();
    game.give("stats", "plays", {{"c", 2}});
    playRival();
    table.awaitMyTurn();
  }
  // A tile that has just flown need not land on the exact spot, so less than one unit off counts
  // as lying there.
  bool lies(const Tile& tile, Vector place) const { return distance(Table::At(tile), place) < 1; }

  Table table{game};
};

TEST_F(OtherSide, HearsOfEveryMoveThatChangesSomething) {
  auto slot = [&](int id) { return Table::At(*me().tileSlots()[size_t(id)]); };
  // These counts run through the whole test and are not reset, so each expectation below includes
  // the moves before it.
  auto told = [&] {
    return std::vector{heard(Code::TileToSlot), heard(Code::TileToCell), heard(Code::Shuffle)};
  };
  const Vector start = Table::At(table.cell(4, 4));
  // Dropped 20 pixels from where it lay, the tile falls back into its own slot. Nothing has
  // changed, so nothing may be sent.
  table.drag(slot(5), slot(5) + Vector{20, 20});
  EXPECT_EQ(told(), (std::vector{0, 0, 0}));
  // Carried from slot 5 to slot 2, the tile pushes those of slots 2, 3 and 4 one place on. With
  // its own new place that makes four slot messages.
  game.press(slot(5));
  game.moveTo(slot(2));
  game.lift();
  game.run(0.5f);
  EXPECT_EQ(told(), (std::vector{4, 0, 0}));
  // The first drag lays a tile (one cell message), the second only nudges it, and the third lays
  // another tile on the same cell. That sends the first one home, so the totals rise by two cell
  // messages and one slot message: 4 + 1 = 5 and 0 + 2 = 2.
  table.drag(slot(0), start);
  table.drag(start, start + Vector{20, 20});
  table.drag(slot(1), start);
  EXPECT_EQ(told(), (std::vector{5, 2, 0}));
  game.touch("shuffleArea/shuffle");
  game.run(0.5f);
  EXPECT_EQ(told(), (std::vector{5, 2, 1}));
}

TEST_F(OtherSide, ShowsItsTilesFaceDownUntilTheyArePlayed) {
  ASSERT_TRUE(table.layBestMove());
  table.submit();
  awaitTurn(1, 2);
  const auto& tiles = them().tiles();
  // The second byte is the index of the tile, here tiles[3]. It is laid but not yet played, so it
  // must lie on the cell and still hide its letter.
  rivalSends(Code::TileToCell, Bytes{2, 3, uint8_t(table.cell(0, 0).id())});
  game.run(1.5f);
  EXPECT_TRUE(lies(*tiles[3], Table::At(table.cell(0, 0))));
  EXPECT_FALSE(tiles[3]->visual->revealed());

  // After the leading 2 come tile indices in slot order: slot 0 gets tiles[6] and slot 6 gets
  // tiles[0], hence the 6 - i below. The tile laid on the board before is called back into slot 3.
  rivalSends(Code::Shuffle, Ints{2, 6, 5, 4, 3, 2, 1, 0});
  game.run(1.5f);
  for (size_t i = 0; i < 7; ++i)
    EXPECT_TRUE(lies(*tiles[6 - i], Table::At(*them().tileSlots()[i]))) << i;

  rivalPlays();
  table.awaitMyTurn();
  // A tile shows its letter exactly when it has been played. One without a cell must have a slot,
  // since its place is read from there.
  for (const Tile* tile : tiles) {
    EXPECT_EQ(tile->visual->revealed(), tile->played());
    EXPECT_TRUE(lies(*tile, tile->cell() ? Table::At(*tile->cell()) : Table::At(*tile->slot())));
  }
  EXPECT_EQ(game.text("right/points"), std::to_string(them().points()));
}

TEST_F(OtherSide, EmotesGoBothWays) {
  std::shared_ptr<Sprite> picture;
  // Lets 0.6 seconds pass at each call, then names the side of each emote that is not scaled to
  // nothing. It also leaves the sprite of the last one in picture, so picture is only current
  // after a call.
  auto showing = [&] {
    game.run(0.6f);
    std::string sides;
    for (const SharedEmote* emote : Scene::All<SharedEmote>()) {
      const Node& view = emote->node();
      if (view.scale().x == 0) continue;
      sides += view.centre().x < 0 ? "left" : "right";
      picture = view.find("bubble/StateImage/image")->get<Image>()->sprite();
    }
    return sides;
  };
  game.touch("sharedScoreboard/emotes");
  EXPECT_EQ(std::ranges::count(game.node("popup/sheet").children(), "emote(Clone)", &Node::name),
            std::ptrdiff_t(TypeSelect::Select("emotes")->where("active", "=", 1)->count()));
  game.touch("popup/sheet/emote(Clone)");
  game.tap("sharedScoreboard/emotes");
  EXPECT_EQ(showing(), "left");
  EXPECT_EQ(game.node("sharedEmotes/popup").scale().x, 0) << "the button rests for a moment";
  EXPECT_EQ(heard(Code::Emote), 1);
  // Gives the player's own emote time to vanish, or the next call of showing would still say
  // "left".
  game.run(1.2f);

  rivalSends(Code::Emote, 9999);
  EXPECT_EQ(showing(), "");
  rivalSends(Code::Emote, 2);
  EXPECT_EQ(showing(), "right");
  EXPECT_EQ(picture, TypeSelect::Select("emotes", 2)->getSprite("sprite"));
  // Of the 31 characters 27 stay, and three dots make it 30. The accented letters take two bytes
  // each in UTF-8, so counting bytes would give other numbers.
  get<HumanInterfaceManager>().scoreboard()->injectChat("Très bien joué, vraiment: bravo");
  EXPECT_EQ(game.text("StateText"), "Très bien joué, vraiment: b...");
  game.run(2);
  them().toggleMuted();
  rivalSends(Code::Emote, 2);
  EXPECT_EQ(showing(), "");

  game.touch("sharedScoreboard/emotes");
  game.run(0.6f);
  game.tap(Table::At(table.cell(0, 0)));
  game.run(0.3f);
  EXPECT_EQ(game.node("sharedEmotes/popup").scale().x, 0) << "a tap beside the picker closes it";

  // The second toggle takes the mute back before the next chat line arrives.
  them().toggleMuted();
  get<HumanInterfaceManager>().scoreboard()->injectChat("Bravo");
  game.run(0.6f);
  game.tap(game.node("StateText").toScreen());
  game.await([] { return SharedChatClient::Singleton()->visible(); }, 2);
}

TEST_F(OtherSide, TheScreenTellsWhoseTurnItIsAndWhoHasLetItPass) {
  // Waits a second so that fades and scalings have ended, because the values are compared exactly.
  // They are the left glow, the right glow, the size of the submit area and that of the hint area.
  auto look = [&] {
    game.run(1);
    return std::vector{game.alpha("left/glowBox"), game.alpha("right/glowBox"),
                       game.node("submitArea").scale().x, game.node("inspireArea").scale().x};
  };
  EXPECT_EQ(look(), (std::vector<float>{1, 0, 1, 1}));
  ASSERT_TRUE(table.layBestMove());
  table.submit();
  awaitTurn(1, 2);
  game.await("sharedPreTurn", 2);
  EXPECT_EQ(game.text("sharedPreTurn"), "Opponent's\nTurn");
  EXPECT_EQ(look(), (std::vector<float>{0, 1, 0, 2})) << "the hint is the one thing to use";
  // The rival's turn ends here without a word from him, which the screen tells as time run out.
  rivalSends(Code::EndTurn, Mixed{1, 2, 1, now(), RoomValue()});
  game.await("sharedOutOfTime", 5);
  EXPECT_EQ(game.text("sharedOutOfTime/text"), them().who()->name() + " ran out of time");
}

TEST_F(OtherSide, SaysWhyNobodyPlays) {
  // He leaves before the move is submitted, so the turn passes to somebody who is not there.
  rivalLeaves();
  table.layBestMove();
  table.submit();
  awaitTurn(1, 2);
  game.run(0.2f);
  EXPECT_EQ(game.text("playing"), them().who()->name() + "\nis away");
  EXPECT_EQ(game.text("right/away"), "Away");
  EXPECT_TRUE(Scene::Find("sharedScoreboard/awaySign"));
}

TEST_F(OtherSide, WhoHasGivenUpIsNotWaitedFor) {
  // The surrender comes before the leaving. Once the flag is up, his absence must not raise the
  // away sign as well.
  rivalSends(Code::Surrender, {});
  rivalLeaves();
  game.run(0.5f);
  EXPECT_TRUE(Scene::Find("sharedScoreboard/surrenderFlag"));
  EXPECT_FALSE(Scene::Find("sharedScoreboard/awaySign"));
}

TEST_F(OtherSide, EmotesStayAboveTheResults) {
  rivalSends(Code::Surrender, {});
  // Opens a modal on purpose, so that there is one to be closed when the match ends.
  game.touch("sharedScoreboard/settings");
  runOutClock();
  game.await("sharedPostGame");
  EXPECT_TRUE(MonoModal::OpenModals().empty()) << "they would lie over the results";
  game.frame(2);
  EXPECT_EQ(game.text("sharedPostGame/result/banner"), "You Win!") << "without a point";
  game.touch("emotes");
  game.touch("popup/sheet/emote(Clone)");
  game.run(0.2f);
  EXPECT_EQ(heard(Code::Emote), 1);
}

// The move of an app that was killed counts as soon as it is back, before its scoreboard stands.
TEST_F(OtherSide, AScoreboardThatComesWhileATurnIsScoredShowsItAsPlayed) {
  table.layBestMove();
  table.submit();
  until([] { return get<MatchState>().betweenTurns(); });
  // Built between two turns, this scoreboard has missed the submit and must take the played turn
  // from the state of the match.
  const Node& late = SharedScoreboard::Make()->node();
  game.frame(3);
  // Searched below the new node itself, so that no other scoreboard can answer for it.
  EXPECT_TRUE(late.find("left/rounds/1/begun/done")->ownShown());
}

TEST_F(OtherSide, ARejoinedMatchLooksAsItWasLeft) {
  table.layBestMove();
  table.submit();
  awaitTurn(1, 2);
  rivalPlays();
  table.awaitMyTurn();
  // Laid but not submitted, so the restart must bring back an unfinished move too.
  table.layBestMove();
  // Puts points, round marks, glows, tile places and buttons into one string. Places are rounded
  // to whole units and hidden letters read "?". Each call looks everything up afresh, so it works
  // on the objects made after the restart as well.
  auto look = [&] {
    std::string seen = game.text("left/points") + " " + game.text("right/points") + " " +
                       game.text("pending/points");
    for (const char* path :
         {"left/rounds/1/begun/done", "left/rounds/2/begun", "right/rounds/2/begun"})
      seen += Scene::Find(path) ? " shown" : " hidden";
    for (const char* path : {"submit/glow", "left/glowBox", "right/glowBox"})
      seen += std::to_string(game.alpha(path));
    for (const Player* player : {&me(), &them()})
      for (const Tile* tile : player->tiles())
        seen += " " + std::to_string(std::lround(Table::At(*tile).x)) + "," +
                std::to_string(std::lround(Table::At(*tile).y)) +
                (tile->visual->revealed() ? tile->text() : "?");
    return seen +
           std::to_string(game.node("shuffle/recall").scale().x + game.node("emotes").scale().x);
  };
  const std::string before = look();
  restartApp(1);
  game.run(2.5f);
  EXPECT_EQ(look(), before);
}
