#include "engine/system/Device.h"
#include "engine/ui/Input.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/board/GameBoardManager.h"
#include "match/board/TileMediator.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/table/AtTheTable.h"
#include "match_screen/touch/PlayTouchManager.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"

using Dragging = AtTheTable;

TEST_F(Dragging, BeginsBeyondTenPixelsAndTheTileIsUnderTheFingerInTheSameFrame) {
  Tile& tile = table.inSlot(3);
  const Vector start = slot(3);
  game.press(start);
  game.moveTo(start + Vector{0, 9.9f});
  EXPECT_EQ(played("sfxTilePickup"), 0);
  for (Vector finger : {start + Vector{0, 10.5f}, cell(2, 2), cell(7, 6)}) {
    game.moveTo(finger);
    EXPECT_NEAR(Table::At(tile).x, finger.x, 0.1f);
    EXPECT_NEAR(Table::At(tile).y, finger.y, 0.1f);
  }
  game.run(0.3f);
  auto art = [&](int col, int row) {
    return table.cell(col, row).visual->transform().need<SpriteRenderer>().alpha();
  };
  EXPECT_FLOAT_EQ(art(7, 6), 0.5f);
  EXPECT_FLOAT_EQ(art(2, 2), 1);

  game.lift();
  game.run(0.4f);
  EXPECT_EQ(letterAt(7, 6), "T");
  EXPECT_FLOAT_EQ(art(7, 6), 1);
  EXPECT_EQ(played("sfxTilePickup"), 1);
  EXPECT_EQ(played("sfxTilePlayThud"), 1);
  expectTilesAtHome();
}

// A phone reports a finger more often than the game draws, and the last movement comes together
// with the lift.
TEST_F(Dragging, AQuickFingerLetsGoWhereItIsLifted) {
  auto flick = [&](Vector from, std::vector<Vector> way) {  // at 20 frames a second
    constexpr float pixelsPerFrame = 3000 / 20, reports = 5;
    Input::Press(Input::MouseFinger, from);
    Vector at = from;
    for (int report = 0; Vector to : way) {
      while (distance(at, to) > pixelsPerFrame / reports) {
        at += (to - at).normalised() * (pixelsPerFrame / reports);
        Input::Move(Input::MouseFinger, at);
        if (++report % int(reports) == 0) game.frame(1, 0.05f);
      }
    }
    Input::Move(Input::MouseFinger, way.back());
    Input::Lift(Input::MouseFinger, way.back());
    game.frame(1, 0.05f);
    game.run(0.6f);
    expectTilesAtHome();
  };
  flick(slot(0), {cell(4, 4)});
  EXPECT_EQ(letterAt(4, 4), "L");
  flick(slot(1), {cell(4, 0)});
  EXPECT_EQ(letterAt(4, 0), "A") << "a short way, within two frames";
  flick(slot(2), {cell(5, 2), slot(5)});
  EXPECT_EQ(letterAt(5, 2), "") << "let go over the rack, past a cell";

  Spell& spell = *table.me().spellSlots()[0]->spell;
  flick(Stage::pixel(spell.visual->node().worldPosition()), {Stage::pixel({0, -1})});
  game.run(1);
  EXPECT_TRUE(spell.casted);
}

TEST_F(Dragging, ACardIsNotCastWhenTheSystemTakesTheFingerThatHoldsIt) {
  Device::ActAs("android");
  Spell& spell = *table.me().spellSlots()[0]->spell;
  for (const bool taken : {true, false}) {
    game.press(Stage::pixel(spell.visual->node().worldPosition()));
    game.moveTo(Stage::pixel({0, -1}));
    if (taken) Input::Cancel();
    game.lift();
    game.run(1);
    EXPECT_EQ(spell.casted, !taken);
  }
}

TEST_F(Dragging, APalmOnTheGlassDisturbsNothing) {
  Device::ActAs("android");
  Input::Press(0, slot(0));
  game.frame();
  Input::Move(0, cell(2, 2));
  game.frame();
  Input::Press(1, cell(7, 7));
  game.frame();
  Input::Move(0, cell(4, 4));
  Input::Lift(0, cell(4, 4));
  game.frame();
  Input::Lift(1, cell(7, 7));
  game.run(0.6f);
  EXPECT_EQ(letterAt(4, 4) + "/" + letterAt(2, 2), "L/");
  expectTilesAtHome();
}

TEST_F(Dragging, AThumbMayRestOnTheGlassBeforeAFingerDrags) {
  Device::ActAs("android");
  const Vector onAButton = game.node("sharedPlayerUI").toScreen();
  const std::pair<Vector, const char*> rests[] = {
      {cell(8, 8), "a cell"}, {slot(6), "another tile"}, {onAButton, "the interface"}};
  for (auto [thumb, where] : rests) {
    Input::Press(0, thumb);
    game.frame(5);
    Input::Press(1, slot(0));
    game.frame();
    for (Vector at : {cell(2, 2), cell(4, 4)}) {
      Input::Move(1, at);
      Input::Move(0, thumb + Vector{3, 0});
      game.frame();
    }
    Input::Lift(1, cell(4, 4));
    game.frame(5);
    Input::Lift(0, thumb);
    game.run(0.6f);
    EXPECT_EQ(letterAt(4, 4), "L") << "the thumb lies on " << where;
    table.drag(cell(4, 4), slot(0));
  }
}

TEST_F(Dragging, TwoThumbsDragOneAfterTheOther) {
  Device::ActAs("android");
  Input::Press(0, slot(0));
  game.frame();
  Input::Move(0, cell(4, 4));
  game.frame();
  Input::Press(1, slot(1));  // before the first one has let go
  game.frame();
  Input::Lift(0, cell(4, 4));
  game.frame(3);
  Input::Move(1, cell(5, 4));
  game.frame();
  Input::Lift(1, cell(5, 4));
  game.run(0.6f);
  EXPECT_EQ(letterAt(4, 4) + letterAt(5, 4), "LA");
  expectTilesAtHome();
}

TEST_F(Dragging, TheRackMakesRoomAndTilesChangePlaces) {
  auto jump = [&](Vector from, Vector to) {  // within one frame
    game.press(from);
    game.moveTo(to);
    game.lift();
    game.run(0.6f);
    expectTilesAtHome();
    return rack();
  };
  EXPECT_EQ(jump(slot(5), slot(2)), "LARNTES");
  EXPECT_EQ(jump(slot(1), cell(4, 4)), "L.RNTES");
  EXPECT_EQ(jump(slot(5), cell(5, 4)), "L.RNT.S");
  EXPECT_EQ(jump(cell(4, 4), cell(5, 4)), "L.RNT.S");
  EXPECT_EQ(letterAt(4, 4) + letterAt(5, 4), "EA");
  EXPECT_EQ(jump(cell(4, 4), slot(3)), "LRNET.S") << "of two gaps equally far the left one is used";
  EXPECT_EQ(jump(slot(0), cell(5, 4)), ".RNETAS")
      << "the tile that lay there takes the nearest empty slot";
  EXPECT_EQ(jump(cell(5, 4), Stage::pixel({0, -4.9f})), "LRNETAS")
      << "let go between board and rack";
}

TEST_F(Dragging, RefusedTilesFlyBack) {
  table.drag(Table::At(*table.them().tiles()[0]), cell(4, 4));
  EXPECT_EQ(letterAt(4, 4), "") << "the opponent's";
  table.cell(0, 0).setBlockedTurns(2, "3D/permanentBlocker");
  auto wallStands = [] { return Scene::Find("permanentBlocker") != nullptr; };
  table.drag(slot(0), cell(0, 0));
  EXPECT_EQ(rack(), "LANTERS") << "a wall";
  EXPECT_TRUE(wallStands());

  get<GameBoardManager>().ghostWord("LANE", 4, 4, true, true);
  table.drag(slot(0), cell(5, 4));
  table.drag(slot(0), cell(1, 1));
  EXPECT_EQ(rack(), "LANTERS") << "not its letter of a forced word";
  table.lay("LANE", 4, 4);
  EXPECT_EQ(rack(), "...T.RS");
  EXPECT_EQ(played("sfxBookSlam"), 3);

  table.submit();
  game.await([] { return !get<LocalTurnManager>().isMyTurn(); });
  game.run(2);
  table.drag(cell(4, 4), cell(4, 5));
  EXPECT_EQ(letterAt(4, 4), "L") << "played";
  table.drag(slot(3), Stage::pixel({0, -3.6f}));
  EXPECT_FALSE(Scene::Find("sharedClubMaxTiles"));
  table.drag(slot(3), cell(8, 2));
  EXPECT_EQ(letterAt(8, 2), "");
  EXPECT_EQ(game.text("sharedClubMaxTiles"), "It's not your turn!");

  table.awaitMyTurn();
  EXPECT_FALSE(wallStands());
  const std::string before = rack();
  table.drag(slot(0), cell(4, 4));
  EXPECT_EQ(rack(), before) << "on a played tile";
  expectTilesAtHome();
}

TEST_F(Dragging, ALockedTileStaysAndTellsForHowLong) {
  Tile& tile = table.inSlot(2);
  tile.lockForTurns(5);
  for (const char* ending :
       {"Turns until unlock: 5", "It will be locked for the rest of the game."}) {
    table.drag(slot(2), cell(4, 4));
    EXPECT_EQ(rack(), "LANTERS");
    EXPECT_EQ(game.text("modalMessage/body"), std::string("Locked by a spell.\n\n") + ending);
    game.touch("modalMessage/buttons/okay");
    game.run(0.5f);
    tile.lockForTurns(1);
  }
}

TEST_F(Dragging, NoTileIsLeftInTheAirWhateverHappensMeanwhile) {
  const std::function<void()> interruptions[] = {
      [&] { get<PlayTouchManager>().selectCell([](GameBoardCell*) {}); },
      [&] { table.inSlot(0).lockForTurns(1); },
      [&] { get<HumanInterfaceManager>().tapShuffle(); },
      [&] { get<LocalTurnManager>().forceOutOfTime(); },
  };
  for (const auto& interrupt : interruptions) {
    if (table.inSlot(0).isLocked()) table.drag(slot(1), slot(0));
    table.carry(slot(0), cell(4, 4));
    interrupt();
    game.run(0.5f);
    game.lift();
    game.run(0.6f);
    expectTilesAtHome();
    if (table.cell(4, 4).tile()) get<HumanInterfaceManager>().tapShuffle();
    game.run(0.6f);
  }
  EXPECT_EQ(letterAt(4, 4), "");
}

TEST_F(Dragging, ATileThatIsStillBeingDealtCanBeCaught) {
  Tile& tile = table.inSlot(6);
  tile.visual->moveToHome();
  game.run(0.3f);
  table.drag(Table::At(tile), cell(4, 4));
  game.run(1.5f);
  EXPECT_EQ(letterAt(4, 4), "S");
  expectTilesAtHome();
}

TEST_F(Dragging, TheButtonRecallsFromLeftToRightAndShufflesOtherwise) {
  auto showsRecall = [&] { return game.node("shuffle/recall").scale().x > 0.5f; };
  table.drag(slot(1), cell(5, 4));
  table.drag(slot(3), cell(8, 4));
  table.drag(slot(4), cell(2, 4));
  EXPECT_TRUE(showsRecall());
  get<HumanInterfaceManager>().disallowShuffle();
  game.touch("shuffleArea/shuffle");
  EXPECT_EQ(rack(), "L.N..RS");
  get<HumanInterfaceManager>().allowShuffle();
  game.touch("shuffleArea/shuffle");
  game.run(0.6f);
  EXPECT_EQ(rack(), "LENATRS");
  EXPECT_FALSE(showsRecall());

  TileMediator::DiscardTile(table.inSlot(3), true);
  game.touch("shuffleArea/shuffle");
  game.run(0.6f);
  EXPECT_TRUE(std::ranges::is_permutation(rack(), std::string("LENTRS.")));
  EXPECT_EQ(rack().back(), '.');
  EXPECT_NE(rack(), "LENTRS.");
  expectTilesAtHome();
}

TEST_F(Dragging, AShuffleThatDoesNotFitTheRackChangesNothing) {
  TileMediator::DiscardTile(table.inSlot(6), true);
  const std::vector<int> shuffles[] = {{}, {3, 0}, {1, 1, 99}, {1, 1, -2}, {1, 1, 1}, {1, 1, 6}};
  for (const auto& shuffle : shuffles) {
    get<HumanInterfaceManager>().applyShuffle(shuffle);
    EXPECT_EQ(rack(), "LANTER.") << testing::PrintToString(shuffle);
  }
}
