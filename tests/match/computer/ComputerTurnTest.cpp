/*
 * Plays whole matches against the computer in a real game with its backend, and watches what it
 * lays, casts and shows. The fixture starts a match with rigged letters and holds the computer
 * back, so that a test can prepare the board, the spells or the player's records before it calls
 * begin. Most tests then wait for the end of the turn and look at its reason, the points and the
 * tiles. Some cut the connection or start the game again in the middle of it.
 */
#include <gtest/gtest.h>

#include "core/root/Context.h"
#include "core/root/Game.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "match/board/LetterBagManager.h"
#include "match/board/Loot.h"
#include "match/board/Tile.h"
#include "match/computer/AITurnManager.h"
#include "match/events/SocketQueue.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/emotes/SharedEmote.h"
#include "spells/casting/SpellManager.h"
#include "support/Table.h"

namespace {
// The computer is player 1, without spells, and waits before its first turn until begin().
class ComputerTurnTest : public testing::Test {
 protected:
  ComputerTurnTest() {
    game.start();
    game.give("stats", "plays", {{"c", 3}});  // newcomers see no emotes
    // Set before play, or the computer could already move while the match is being set up.
    AITurnManager::StartTurns = false;
    AITurnManager::ThinkingTime = 1;
    play("DRAWN");
  }

  // The match settings must stand before the scene is loaded. The managers exist only some frames
  // afterwards, so spells are switched off and letters rigged then, and the call returns once the
  // first turn is active.
  void play(const char* letters) {
    PlayState::LocalMultiplayerSettings = LocalMultiplayerSettings(
        OstrandAuthorityServer::Singleton().get<User>("301"), false, Game::Me, true);
    Game::reloadScene("contextPlay");
    game.frame(2);
    Context::Get<SpellManager>()->disableSpells();
    Context::Get<LetterBagManager>()->rigBag(1, letters);
    game.await([] { return Context::Get<MatchState>()->currentTurnActive(); });
  }

  static Player& computer() { return Context::Get<LocalPlayerManager>()->player1(); }
  static void begin() { AITurnManager::StartTurns = true; }
  static bool showsFeelings() {
    // An emote may be in the scene without being seen, at scale 0, so it is the scale that counts
    // and not whether there is one.
    return std::ranges::any_of(Scene::All<SharedEmote>(),
                               [](auto* emote) { return emote->node().scale().x > 0; });
  }
  static void feelAboutEverything() {
    for (int setting : {78, 90})
      TypeSelect::Select("settings", setting)->setOverrides({{"value", 1}});
  }
  // Counts the computer's tiles for which cell() is not null, so tiles played in earlier turns are
  // included.
  static int laidTiles() { return int(std::ranges::count_if(computer().tiles(), &Tile::cell)); }
  // Waits until the turn has been closed but the next has not begun, so that the current turn is
  // still the one that ended.
  Turn& awaitEnd() {
    game.await([] { return Context::Get<RoundManager>()->postTurnEntered(); });
    return *Context::Get<MatchState>()->currentTurn();
  }
  // The spell arrives as an event, like one from the room, with player 1 first in the list. The
  // two frames let the event be handled before the test goes on.
  void giveSpell(int slot, int type) {
    Context::Get<SocketQueue>()->send(SocketQueue::EventCode::GiveSpell,
                                      RoomValue::List{1, slot, type, true, 0}, true);
    game.frame(2);
  }
  // Changes the ai column of the first spell with this impact and returns its id. As the tests use
  // it, 0 keeps the computer from casting, 1 allows it, and 2 marks a spell that is also held back
  // while AllowStrongSpells is off.
  static int spellFor(int use, const char* impact) {
    auto spell = TypeSelect::Select("spells")->where("impact", "=", impact)->first();
    spell->setOverrides({{"ai", use}});
    return spell->id();
  }

  RealGame game;
};
}  // namespace

TEST_F(ComputerTurnTest, LaysOneTileASecondScoresAndRefills) {
  game.run(3);
  EXPECT_EQ(laidTiles(), 0);
  begin();
  // The first tile comes only after more than 1.6 seconds. After it the test looks again at 0.9
  // seconds, just short of the second that lies between two tiles.
  game.run(1.6f);
  EXPECT_EQ(laidTiles(), 0) << "it thinks first";
  game.await([] { return laidTiles() == 1; });
  game.run(0.9f);
  EXPECT_EQ(laidTiles(), 1);
  Turn& turn = awaitEnd();
  EXPECT_EQ(turn.reason(), Turn::EndTurnReason::Submission);
  EXPECT_GT(computer().points(), 0);
  EXPECT_TRUE(
      TurnValidation::IsWord(computer().playedWords().at(0), TurnValidation::Dictionaries::AI));
  game.await([] { return Context::Get<RoundManager>()->isRound(1, 2); });
  EXPECT_EQ(computer().tilesInHand().size(), 7u);
}

TEST_F(ComputerTurnTest, SparesNewcomers) {
  int points[2];
  for (int weak : {0, 1}) {
    AITurnManager::SuckForGames = weak;
    // begin set this to true in the round before, so it must be cleared before the next match.
    // Both matches get the same seven letters, which makes the points comparable.
    AITurnManager::StartTurns = false;
    game.give("personal", "", {{"in_room", "0"}});  // another match
    play("DRAWNER");
    game.run(1);  // the server has told how strong it is
    game.give("personal", "", {{"ai_level", 99}});
    begin();
    awaitEnd();
    points[weak] = computer().points();
  }
  EXPECT_LT(points[1], points[0]);
}

TEST_F(ComputerTurnTest, FindsItsWayAroundWalls) {
  // Three of the four neighbours of cell (4, 4) are closed and only (4, 5) above it stays open.
  // Nine turns keep them closed for the whole test.
  for (auto [col, row] : {std::pair{3, 4}, {5, 4}, {4, 3}})
    Context::Get<GameBoardManager>()->gameBoard().getCell(col, row)->setBlockedTurns(
        9, "3D/permanentBlocker");
  begin();
  EXPECT_EQ(awaitEnd().reason(), Turn::EndTurnReason::Submission);
}

TEST_F(ComputerTurnTest, PassesWhenItHasNoFreeTileAndTriesNoLockedCard) {
  // With all tiles locked no word can be laid, and such a pass shows as OutOfTime.
  for (Tile* tile : computer().tiles()) tile->lockForTurns(1);
  giveSpell(0, spellFor(1, "Scatter"));
  computer().spells()[0]->lockForTurns(1);
  begin();
  EXPECT_EQ(awaitEnd().reason(), Turn::EndTurnReason::OutOfTime);
  EXPECT_FALSE(Scene::Find("modalMessage")) << "which would tell the player that it is locked";
  EXPECT_EQ(computer().points(), 0);
}

TEST_F(ComputerTurnTest, LaysTheWordOfATutorialWhenItIsLetTo) {
  AITurnManager::PlayWords = AITurnManager::AIPoints = false;
  // The word runs down column 4 from row 6, so its D lies in row 3. While PlayWords is off nothing
  // is laid, and with AIPoints off the word later brings no points.
  Context::Get<AITurnManager>()->forceWord("WAND", 4, 6, false);
  begin();
  game.run(5);
  EXPECT_EQ(laidTiles(), 0);
  AITurnManager::PlayWords = true;
  awaitEnd();
  EXPECT_EQ(Context::Get<GameBoardManager>()->gameBoard().getCell(4, 3)->tile()->letter(), 'D');
  EXPECT_EQ(computer().playedWords(), std::vector<std::string>{"WAND"});
  EXPECT_EQ(computer().points(), 0);

  game.frame(3);
  game.start(3);
  Game::reloadScene("contextPlay");
  game.frame(2);
  game.await([] { return Context::Get<MatchState>()->started(); });
  // The word must come back after the restart as well, though no points tell of it.
  EXPECT_EQ(computer().playedWords(), std::vector<std::string>{"WAND"});
}

TEST_F(ComputerTurnTest, CastsOnlyWhatItMay) {
  giveSpell(0, spellFor(0, "Scatter"));
  giveSpell(1, spellFor(2, "HideLoot"));
  giveSpell(2, spellFor(1, "AddSpecialCells"));
  AITurnManager::AllowStrongSpells = false;
  // A forced spell that the computer does not hold must neither stop its turn nor lead to another
  // cast.
  Context::Get<AITurnManager>()->forceSpell(9999);  // which it does not hold
  begin();
  awaitEnd();
  std::vector<bool> cast;
  for (Spell* spell : computer().spells()) cast.push_back(spell->casted);
  // In the order of the slots: use 0 is not cast, use 2 is held back with the strong spells, and
  // only use 1 is cast.
  EXPECT_EQ(cast, (std::vector{false, false, true}));
}

TEST_F(ComputerTurnTest, WaitsForItsSpellWhileTheLineIsCut) {
  giveSpell(0, spellFor(1, "ReplaceAllTiles"));
  game.backend.reachable = false;
  // Cutting the sockets ends the open connection, and the backend being out of reach keeps a new
  // one from being made.
  game.backend.cutSockets();
  begin();
  game.run(9.5f);
  // The spell would change the tiles, so none may be laid before its cast has gone through. When
  // the line is back the turn ends as usual.
  EXPECT_EQ(laidTiles(), 0);
  game.backend.reachable = true;
  awaitEnd();
  EXPECT_TRUE(computer().spells().at(0)->casted);
}

TEST_F(ComputerTurnTest, IsProudOfAGoodMoveAndSadAfterOneOfThePlayer) {
  feelAboutEverything();
  begin();
  game.run(1);
  EXPECT_FALSE(showsFeelings()) << "the player has not moved yet";
  awaitEnd();
  game.await(showsFeelings, 3);

  Table table(game);
  table.awaitMyTurn();
  // The computer's own emote must be gone by now, or the wait below would be met by the old one.
  EXPECT_FALSE(showsFeelings());
  ASSERT_TRUE(table.layBestMove());
  table.submit();
  game.await([] { return computer().isMyTurn(); });
  game.await(showsFeelings, 1);
}

TEST_F(ComputerTurnTest, ShowsNoFeelingsToANewcomer) {
  feelAboutEverything();
  // One play fewer than the 3 of the fixture is enough to count as a newcomer.
  game.give("stats", "plays", {{"c", 2}});
  begin();
  awaitEnd();
  // Looks every tenth of a second for three seconds, so that an emote shown only briefly is
  // noticed too.
  for (int i = 0; i < 30; ++i, game.run(0.1f)) ASSERT_FALSE(showsFeelings());
}

TEST_F(ComputerTurnTest, GoesOutOfItsWayForLoot) {
  for (int setting : {74, 77})
    TypeSelect::Select("settings", setting)->setOverrides({{"value", 1000}});
  game.run(1);  // the server has told how strong it is
  game.give("personal", "", {{"ai_level", 999}});
  auto& cell = *Context::Get<GameBoardManager>()->gameBoard().getCell(7, 4);
  cell.setLoot(std::make_shared<Loot>(Loot::LootType::ClubTile), true);
  begin();
  awaitEnd();
  EXPECT_TRUE(cell.hasPlayedTile());
}

TEST_F(ComputerTurnTest, GoesOnWithItsMoveAfterARestart) {
  giveSpell(0, spellFor(1, "Scatter"));
  giveSpell(1, spellFor(1, "HideLoot"));
  begin();
  game.await([] { return laidTiles() == 1; });
  game.frame(2);
  Tile* first = *std::ranges::find_if(computer().tiles(), &Tile::cell);
  // Kept as numbers, because the restart makes new tiles and the pointer would no longer hold.
  int tileId = first->id(), cellId = first->cell()->id();

  game.start(3);
  Game::reloadScene("contextPlay");
  game.frame(2);
  EXPECT_EQ(awaitEnd().reason(), Turn::EndTurnReason::Submission);
  EXPECT_EQ(computer().tiles()[size_t(tileId)]->holderId(), cellId);
  // Of the two spells it could cast, only one may be used in the turn. The restart must not make
  // the computer forget that it has cast.
  EXPECT_EQ(std::ranges::count_if(computer().spells(), &Spell::casted), 1);
}
