/*
 * Checks the rules of the board, the tiles and the letter bag on the small uneven board of
 * SmallTable. Most tests deal tiles to the player of the current turn, lay them on cells and then
 * submit, or step the turn by hand through MatchState and RoundManager. The expected numbers
 * follow from the tables that the fixture registers, so a change of its special cells or letter
 * weights shifts them. Several tests also check that a refused action throws and leaves the board
 * as it was.
 */
#include <set>

#include "match/board/LetterBagManager.h"
#include "match/board/Loot.h"
#include "match/board/SmallTable.h"

using Board = SmallTable;
using Placements = GameBoardManager::Placements;
using Special = GameBoardCell::Special;

// Keeps the order of the cells, so the tests fix not only which neighbours there are but also
// their order: left, right, below, above.
static std::vector<int> idsOf(const GameBoard::Cells& cells) {
  std::vector<int> ids;
  for (const GameBoardCell* cell : cells) ids.push_back(cell->id());
  return ids;
}

TEST_F(Board, CountsItsCellsRowByRowFromBelow) {
  // An id is row times 9 plus column: 2 * 9 + 3 = 21. With swapped axes it would be another
  // number.
  EXPECT_EQ(board().getCell(3, 2)->id(), 21);
  EXPECT_EQ(idsOf(board().getCell(21).neighbors()), (std::vector{20, 22, 12, 30}));
  EXPECT_EQ(idsOf(board().getCell(8).neighbors()), (std::vector{7, 17}));
  EXPECT_EQ(board().getCell(2, 3)->special(), Special::Start);  // the later entry decides
  EXPECT_EQ(board().getCell(3, 3)->special(), Special::DoubleLetter);
  EXPECT_EQ(board().getCell(3, 2)->special(), Special::None);
  // Coordinates off the board give null, whereas an id off the board throws. The 45 cells have the
  // ids 0 to 44.
  EXPECT_FALSE(board().getCell(0, 5) || board().getCell(9, 0) || board().getCell(-1, 1));
  EXPECT_ANY_THROW(board().getCell(45));
}

TEST_F(Board, FindsOnlyCellsThatQualify) {
  lay("CA", 0, 4, true);
  submit();
  lay("T", 7, 4, true);
  board().getCell(8, 4)->setLoot(std::make_shared<Loot>(Loot::LootType::ClubTile), true);

  // Of 45 cells 6 are special; 12 plain ones lie on the middle row or column.
  EXPECT_EQ(board().findCellsForHiding(99).size(), 45u - 6 - 12 - 2 - 1);
  EXPECT_EQ(board().findRandomCellsWithNoSpecial(99).size(), 45u - 6 - 3);
  EXPECT_EQ(board().findRandomCellsWithNoSpecialOrLoot(99).size(), 45u - 6 - 3 - 1);
  EXPECT_EQ(board().findCellsForHiding(0).size(), 1u);
  // 33 cells qualify. If the draws are even, a thousand of them miss one of these less than once
  // in a billion runs, so the set can be compared by its size.
  std::set<int> found;
  for (int i = 0; i < 1000; ++i)
    found.insert(board().findRandomCellWithNoSpecialOrAdjacent()->id());
  EXPECT_EQ(found.size(), 45u - 6 - 3 - 3);
}

TEST_F(Board, BlocksCountAllTurnsAndLocksOnlyTheOwners) {
  GameBoardCell& cell = board().getCell(5);
  cell.setBlockedTurns(3, "");
  // The later call replaces the 3 instead of adding to it or keeping the greater. The cell is
  // therefore free after two turns, whoever has them, while the tile, also at 2, waits for the
  // second turn of player 1.
  cell.setBlockedTurns(2, "");
  Tile& tile = deal('A');
  tile.lockForTurns(2);
  for (auto [playerId, blocked, locked] :
       {std::tuple{1, true, true}, {2, false, true}, {1, false, false}}) {
    begin(playerId);
    get<MatchState>().onPostTurn(*turn);
    get<RoundManager>().turnOver([] {});
    EXPECT_EQ(cell.blocked(), blocked);
    EXPECT_EQ(tile.isLocked(), locked);
  }
}

TEST_F(Board, TileValuesRoundHalvesToEven) {
  for (auto [base, factor, value] :
       {std::tuple{3, 0.5f, 2}, {4, 0.5f, 3}, {5, 0.5f, 4}, {1, 1e38f, 1000000}}) {
    Tile& tile = deal('A');
    // This factor must vanish with setPointValue, or all values below would be nine times as
    // large.
    tile.addPointMultiplier(9);
    tile.setPointValue(base);
    tile.addPointMultiplier(factor);
    tile.addPointBoost(2);  // counts before the factor, whenever it came
    // Base and boost are added first: (3 + 2) * 0.5 = 2.5 gives 2, (4 + 2) * 0.5 = 3, and (5 + 2)
    // * 0.5 = 3.5 gives 4. The huge factor ends at the upper limit of 1000000.
    EXPECT_EQ(tile.value(), value);
    tile.changeLetter(3);
    // A new letter brings its own value from the table, 8 for Ñ, and both boost and factor are
    // gone.
    EXPECT_EQ(tile.text() + std::to_string(tile.value()), "Ñ8");
  }
}

TEST_F(Board, TheMoverKeepsTileAndHolderInAgreement) {
  Tile &first = deal('A'), &second = deal('C'), &third = deal('T');
  TileMediator::PlaceTileIn(first, &board().getCell(4));
  EXPECT_EQ(player(1).findASlot()->id(), 0);
  // Three refusals follow: a cell the tile already lies on, a slot that is taken, and playing a
  // tile that is still in a slot. The first tile must lie where it was afterwards.
  EXPECT_ANY_THROW(TileMediator::PlaceTileIn(first, &board().getCell(4)));
  EXPECT_ANY_THROW(TileMediator::PlaceTileIn(first, second.slot()));
  EXPECT_ANY_THROW(TileMediator::WasPlayed(second));
  EXPECT_EQ(board().getCell(4).tile(), &first);
  // Slot 2 is taken by the third tile, so the new one goes to slot 0, which the first tile left.
  // After that no slot is free, and the next tile is made without one.
  EXPECT_EQ(player(1).giveTile(2, 'S', 1).slot()->id(), 0);
  EXPECT_EQ(player(1).giveTile(2, 'S', 1).slot(), nullptr);

  second.lockForTurns(1);
  TileMediator::ChangeOwner(second, player(2));
  // Tile ids are places in the owner's list. When the second tile leaves, the third moves up from
  // 2 to 1, and the second starts at 0 with its new owner.
  EXPECT_EQ(third.id(), 1);
  EXPECT_EQ(second.id(), 0);
  get<MatchState>().onPostTurn(*turn);
  EXPECT_TRUE(second.isLocked());  // it now waits for its new owner's turn
}

TEST_F(Board, PlacementsPutEveryTileWhereTheWriterHadIt) {
  auto& manager = get<GameBoardManager>();
  EXPECT_EQ(manager.serializeTilePlacements(), (Placements{1, 255, 2, 255}));
  Tile &a = deal('A'), &c = deal('C');
  begin(2);
  deal('T');
  TileMediator::PlaceTileIn(a, &board().getCell(40));
  // For each player come the id, three bytes per tile and 255 as the end. The three are tile id,
  // kind of holder (1 a slot, 2 a cell, 0 none) and holder id, so 0, 2, 40 puts tile 0 on cell 40.
  EXPECT_EQ(manager.serializeTilePlacements(),
            (Placements{1, 0, 2, 40, 1, 1, 1, 255, 2, 0, 1, 0, 255}));

  Placements swapped{1, 0, 1, 1, 1, 2, 40, 255, 2, 0, 0, 0, 255};
  // With a player given, only that player's part is applied, so the tile of player 2 keeps its
  // slot although the bytes take it away. Both tiles of player 1 trade places, so each target is
  // still taken when the work begins.
  manager.setTilePlacements(swapped, &player(1));
  EXPECT_EQ(board().getCell(40).tile(), &c);
  EXPECT_TRUE(player(2).tiles()[0]->slot());
  manager.setTilePlacements(swapped);
  EXPECT_EQ(manager.serializeTilePlacements(), swapped);
}

TEST_F(Board, PlacementsThatDoNotFitMoveNothing) {
  lay("AT", 2, 3, true);  // tiles 0 and 1, on cells 30 and 29
  submit();
  TileMediator::DiscardTile(deal('S'), false);
  deal('C');
  auto& manager = get<GameBoardManager>();
  Placements before = manager.serializeTilePlacements();
  const Placements tails[] = {{},               // no end
                              {3, 1},           // half an entry
                              {255, 3, 255},    // unknown player
                              {255, 2},         // a player without an end
                              {4, 0, 0, 255},   // unknown tile
                              {3, 3, 0, 255},   // unknown kind of holder
                              {3, 1, 4, 255},   // unknown slot
                              {3, 2, 45, 255},  // unknown cell
                              {3, 2, 29, 255},  // onto a played tile
                              {0, 1, 0, 255},   // a played tile
                              {2, 1, 0, 255}};  // a discarded tile
  for (const Placements& tail : tails) {
    // Every case opens with a move that is fine by itself, tile 3 to cell 7. The bytes must
    // therefore be checked to the end before anything moves, or that tile would have left its slot
    // when the bad tail is met.
    Placements bytes{1, 3, 2, 7};
    bytes.insert(bytes.end(), tail.begin(), tail.end());
    EXPECT_FALSE(manager.validTilePlacements(bytes)) << testing::PrintToString(tail);
    EXPECT_ANY_THROW(manager.setTilePlacements(bytes));
    EXPECT_EQ(manager.serializeTilePlacements(), before);
  }
}

TEST_F(Board, AForcedGhostWordAllowsNothingElse) {
  lay("AT", 2, 3, true);
  submit();
  auto& manager = get<GameBoardManager>();
  // The word runs downwards from row 4. Its A falls on the A already played in row 3, so only C
  // and T are shown as ghosts.
  manager.ghostWord("CAT", 2, 4, false, true);
  EXPECT_EQ(board().getCell(2, 4)->ghostLetter(), u'C');
  EXPECT_FALSE(board().getCell(2, 3)->ghostLetter());
  EXPECT_EQ(board().getCell(2, 2)->ghostLetter(), u'T');

  lay("T", 2, 2, false);
  // The T lies rightly on its ghost, but the forced word still lacks its C, so the turn cannot be
  // submitted until that is laid too.
  EXPECT_TRUE(get<TurnValidation>().validTilePlacement());
  EXPECT_FALSE(get<TurnValidation>().validPlacement());
  EXPECT_TRUE(manager.hasGhostedLetters(1));
  EXPECT_FALSE(manager.hasGhostedLetters(2));
  lay("C", 2, 4, false);
  EXPECT_TRUE(get<TurnValidation>().validPlacement());

  get<RoundManager>().reportPostTurnEntered(*turn);
  EXPECT_FALSE(manager.isForceGhosting() || board().getCell(2, 4)->ghostLetter());
}

TEST_F(Board, TheBagGivesRiggedLettersFirstAndFillsItselfAgain) {
  auto& bag = get<LetterBagManager>();
  auto draw = [&](int playerId, int count, bool forceVowel) {
    std::string letters;
    while (count--) letters += Letters::Text(bag.pick(player(playerId), forceVowel).letter);
    return letters;
  };
  // Only Ñ and C are kept for player 1: the space, the question mark and Z, which belongs to
  // another language, are passed over. Ñ has weight 0, so a rigged letter need not be in the bag.
  bag.rigBag(1, "Ñ Z?C");
  // Player 2 is not rigged and gets the only A as the forced vowel. With no vowel left, the second
  // draw is an ordinary letter.
  EXPECT_EQ(draw(2, 2, true), "AC");
  EXPECT_EQ(draw(1, 2, true), "ÑC");
  deal('C');  // every tile made takes a copy of its letter along
  // Of four copies of C one was drawn and one left with the dealt tile, while the rigged C took
  // none. Two remain, then the bag fills itself and can give the vowel A again.
  EXPECT_EQ(draw(1, 4, true), "CCAC");
}
