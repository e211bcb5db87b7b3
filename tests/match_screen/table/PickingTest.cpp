/*
 * Checks what a touch means while the game waits for a particular choice, and how cards and the
 * guiding hand answer to fingers. A test gives PlayTouchManager a callback, with the allowed
 * candidates where there are any, then taps and drags on the screen and looks at what the callback
 * noted. The other tests follow a card from rest to cast, take a finger away midway, and lay a
 * ghost word letter by letter.
 */
#include "engine/system/Device.h"
#include "engine/ui/Input.h"
#include "match/board/GameBoardManager.h"
#include "match_screen/table/AtTheTable.h"
#include "match_screen/touch/PlayTouchManager.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"

using Picking = AtTheTable;

TEST_F(Picking, OnlyWhatIsAskedForCanBePicked) {
  auto& touch = get<PlayTouchManager>();
  std::string picked;
  // The rack reads LANTERS, so slot 4 holds the E. Tapping the L and dragging the A must neither
  // answer the request nor move a tile, which the unchanged rack proves.
  touch.selectTile([&](Tile* tile) { picked += tile ? tile->text() : "none"; }, {&table.inSlot(4)});
  game.tap(slot(0));
  table.drag(slot(1), slot(4));
  game.tap(slot(4));
  EXPECT_EQ(picked, "E");
  EXPECT_EQ(rack(), "LANTERS");

  table.lay("L", 4, 4);
  GameBoardCell* chosen = nullptr;
  touch.selectCell([&](GameBoardCell* cell) { chosen = cell; });
  // The first tap hits the cell where the L lies and must be ignored, leaving the request open for
  // the empty cell.
  game.tap(cell(4, 4));
  game.tap(cell(0, 8));
  EXPECT_EQ(chosen, &table.cell(0, 8));

  Spell* theirs = table.them().spellSlots()[1]->spell;
  Spell* copied = nullptr;
  touch.selectSpell([&](Spell* spell) { copied = spell; }, {theirs});
  // Taps each of the opponent's cards, though only one was offered as a candidate.
  for (const Spell* spell : table.them().spells())
    game.tap(Stage::pixel(spell->visual->node().centre()));
  EXPECT_EQ(copied, theirs);

  int taps = 0;
  // The request ends with the first tap, so the second no longer reaches the callback.
  touch.catchAll([&] { ++taps; });
  game.tap(cell(1, 1));
  game.tap(cell(1, 1));
  EXPECT_EQ(taps, 1);
}

TEST_F(Picking, SeveralTilesAreTickedUntilDone) {
  auto& touch = get<PlayTouchManager>();
  // No value means the callback was not called; an empty string means it was called with no tiles.
  std::optional<std::string> picked;
  auto ask = [&](const PlayTouchManager::Tiles& candidates) {
    picked.reset();
    auto note = [&](const auto& tiles) {
      picked = "";
      for (const Tile* tile : tiles) *picked += tile->text();
    };
    touch.selectMultipleTiles(note, candidates, "Select tiles to replace");
    game.frame();
  };
  ask(table.me().tilesInHand());
  EXPECT_EQ(game.text("sharedSelectMultipleTiles/text"), "Select tiles to replace");
  // Slot 1 is ticked and then unticked, which leaves slots 5 and 3. They come in the order of
  // ticking, R then T, where slot order would give "TR".
  for (int id : {5, 1, 3, 1}) game.tap(slot(id));
  EXPECT_TRUE(table.inSlot(5).visual->node().find("lifter/tilt/tumble/body/selected")->shown());
  game.touch("sharedSelectMultipleTiles/done");
  EXPECT_EQ(picked, "RT");
  EXPECT_FALSE(table.inSlot(5).selected());

  ask(table.me().tilesInHand());
  game.tap(slot(2));
  // Going idle drops the request: the callback stays silent, the tick goes and the prompt closes.
  touch.toIdle();
  game.frame();
  EXPECT_FALSE(picked || table.inSlot(2).selected() || Scene::Find("sharedSelectMultipleTiles"));

  // With nothing to choose from, the answer is an empty list at once, without a prompt.
  ask({});
  EXPECT_EQ(picked, "");
  EXPECT_FALSE(Scene::Find("sharedSelectMultipleTiles"));
}

TEST_F(Picking, ACardIsLookedAtByATapAndCastWhenDraggedHighEnough) {
  Spell& spell = *table.me().spellSlots()[0]->spell;
  Node& card = spell.visual->node();
  const Vector rest = card.centre();
  game.tap(Stage::pixel(rest));
  game.run(0.5f);
  EXPECT_EQ(card.centre(), (Vector{0, 1, -2}));
  EXPECT_TRUE(Scene::Find("sharedSpellDescription"));
  game.tap(slot(0));
  game.run(0.6f);
  EXPECT_EQ(card.centre(), rest);
  EXPECT_FALSE(Scene::Find("sharedSpellDescription"));

  // The height that casts lies between -3.32 and -3.28. Let go at the lower one the card returns
  // to rest, and at the higher one, further down, it is cast.
  table.carry(Stage::pixel(rest), Stage::pixel({1, -3.32f}));
  game.run(0.2f);
  // The factor {1, 1} drops the depth, so only the place on the screen is compared.
  EXPECT_LT(distance(Stage::pixel(card.centre()) * Vector{1, 1},
                     Stage::pixel({1, -3.32f}) * Vector{1, 1}),
            0.1f);
  game.lift();
  game.run(0.6f);
  EXPECT_EQ(card.centre(), rest);
  EXPECT_FALSE(spell.casted || table.me().isCasting());
  const Spell& theirs = *table.them().spellSlots()[0]->spell;
  game.tap(Stage::pixel(theirs.visual->node().centre()));
  game.run(0.3f);
  EXPECT_FALSE(Scene::Find("sharedSpellDescription")) << "his cards are secret";
  table.drag(Stage::pixel(theirs.visual->node().centre()), cell(4, 4));
  EXPECT_FALSE(theirs.casted || table.them().isCasting());
  table.drag(Stage::pixel(rest), Stage::pixel({1, -3.28f}));
  EXPECT_TRUE(spell.casted || table.me().isCasting());
  game.run(5);
  table.carry(Stage::pixel(rest), cell(4, 4));
  EXPECT_LT(distance(card.centre(), rest), 0.1f) << "it is used up";
}

// As when a call comes.
TEST_F(Picking, AFingerThatTheSystemTakesCastsAndPicksNothing) {
  Device::ActAs("android");
  // Presses, moves and then cancels before the finger lifts. The lift still arrives, but must not
  // count as a drop or a tap.
  auto lose = [&](Vector from, Vector to) {
    Input::Press(1, from);
    game.frame();
    Input::Move(1, to);
    game.frame();
    Input::Cancel();
    Input::Lift(1, to);
    game.run(0.6f);
  };
  Spell& spell = *table.me().spellSlots()[0]->spell;
  const Vector rest = spell.visual->node().centre();
  lose(Stage::pixel(rest), cell(4, 4));
  EXPECT_FALSE(spell.casted || table.me().isCasting());
  EXPECT_EQ(spell.visual->node().centre(), rest);

  std::string picked;
  get<PlayTouchManager>().selectTile([&](Tile* tile) { picked += tile->text(); },
                                     {&table.inSlot(0), &table.inSlot(4)});
  // Without the cancel this would be a tap on a candidate. The request outlives it, as the tap on
  // slot 4 shows.
  lose(slot(0), slot(0));
  EXPECT_EQ(picked, "");
  game.tap(slot(4));
  EXPECT_EQ(picked, "E");
}

TEST_F(Picking, TheHandLeadsFromOneGhostLetterToTheNextEmptyOne) {
  get<GameBoardManager>().ghostWord("ANT", 4, 4, true, false);
  get<GameBoardManager>().ghostDragonatorAll();
  // True if the hand starts at the given slot and 2.2 seconds later is at the given column of row
  // 4, each within two pixels.
  auto handLeads = [&](int fromSlot, int toCol) {
    game.frame(2);
    auto near = [&](Vector place) {
      return distance(
                 (game.node("sharedGhostDragonator/container").toScreen() - place) * Vector{1, 1},
                 {}) < 2;
    };
    const bool begins = near(slot(fromSlot));
    game.run(2.2f);
    return begins && near(cell(toCol, 4));
  };
  // The ghost A, N and T stand in columns 4, 5 and 6. First the A of slot 1 is wanted at column 4;
  // once N and A are laid, the hand skips the filled column 5 and leads the T of slot 3 to column
  // 6.
  EXPECT_TRUE(handLeads(1, 4));
  table.lay("N", 5, 4);
  EXPECT_FALSE(table.cell(5, 4).visual->transform().find("sharedCellGhost")->shown());
  table.lay("A", 4, 4);
  EXPECT_TRUE(handLeads(3, 6));
  table.lay("T", 6, 4);
  EXPECT_FALSE(Scene::Find("sharedGhostDragonator"));
}
