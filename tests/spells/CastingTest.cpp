/*
 * Plays spell cards in a hosted match against a scripted rival and checks what they do to hands,
 * board, clock, stock and purse. A test deals itself cards with game.host(), drags or casts them,
 * runs the time on and picks what the effect asks for; expectAtRest() closes many of them. Whether
 * a card was paid for is read from the backend and not from the app. Some tests play the recorded
 * tape again on a watching device and compare the two final states, and others send calls in the
 * rival's name that must be refused.
 */
#include <algorithm>
#include <set>

#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "economy/shop/ChickletShopItem.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/WindowEvents.h"
#include "match/board/Loot.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedGameBoard.h"
#include "match_screen/board/SharedTile.h"
#include "spells/SpellMatch.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellImpact.h"
#include "spells/casting/SpellManager.h"
#include "spells/casting/SpellMediator.h"
#include "spells/casting/SpellSlot.h"
#include "spells/moments/StatePicking.h"

namespace {
class Casting : public testing::Test {
 protected:
  // Waits for the message, looks for the part in its body and closes it. The half second at the
  // end lets the dialog go before the next drag, which it would otherwise stand in front of.
  void expectMessage(const std::string& part) {
    game.await("modalMessage", 1);
    EXPECT_NE(game.text("modalMessage/body/body").find(part), std::string::npos) << part;
    game.touch("modalMessage/buttons/okay");
    game.run(0.5f);
  }
  // Read from the backend's row, so it tells what the server has booked, whatever the app shows.
  // The row must exist with a number in it, as the result is used unchecked.
  int stock(const std::string& effect) {
    return *game.backend
                .row(game.me(), "spells", std::to_string(SpellMatch::TypeOf(effect)))["amount"]
                .toInt();
  }
  void setStock(const std::string& effect, int amount) {
    game.give("spells", std::to_string(SpellMatch::TypeOf(effect)), {{"amount", amount}});
  }
  int purse(const char* currency) {
    return *game.backend.row(game.me(), "currencies", currency)["amount"].toInt();
  }
  // Lays other cells over the row of a spell type, to give a card another effect or other
  // parameters. Tests call it after host() and before the card is dragged.
  void design(const std::string& effect, const Map& cells) {
    TypeSelect::Select("spells", SpellMatch::TypeOf(effect))->setOverrides(cells);
  }

  SpellMatch game;

  // As after a time without a line: the room hears of the card when the turn has ended.
  Spell& castTooLate() {
    // apply() is called directly because a drag would be refused once the time is out. The card is
    // first moved away from its slot, so that it has a way to go back, and the four seconds in the
    // rival's turn give it time to do so.
    Spell& card = SpellMatch::card();
    card.visual->node().setWorldPosition({0, -1});
    Context::Get<LocalTurnManager>()->forceOutOfTime();
    card.impact()->apply({});
    game.await([] { return SpellMatch::opponent().isMyTurn(); });
    game.run(4);
    return card;
  }
};
}  // namespace

TEST_F(Casting, ATapShowsWhatACardDoesAndTheNextPutsItBack) {
  game.host({"AddTime", "HideTrap", "Theft"});
  game.pick(SpellMatch::card());
  game.run(1);
  game.look("description");
  // Each card must carry the picture of its own type, including those that were not picked.
  for (Spell* spell : SpellMatch::caster().spells()) {
    const Node* face = spell->visual->node().find("flipper/face");
    EXPECT_EQ(face->need<SpriteRenderer>().sprite(), SharedSpell::GetTexture(spell->typeId));
  }
  EXPECT_EQ(game.text("sharedSpellDescription/sheet/description"), "Adds 30 seconds to this turn.");
  game.tap(Vector{540, 200});
  for (int shakes = 0; shakes < 4; ++shakes) {  // a great word is celebrated meanwhile
    // The shaking falls into the time in which the card returns, and must not keep it from coming
    // to rest in its slot.
    SpellMatch::board().visual->shakeWorld();
    game.run(0.1f);
  }
  game.run(1);
  EXPECT_FALSE(Scene::Find("sharedSpellDescription"));
  EXPECT_FALSE(SpellMatch::card().casted);
  game.expectAtRest();
}

TEST_F(Casting, TheScreenTellsWhatWasCastAndWhatItDid) {
  game.host({"AddTime", "SetTurnDuration", "AddPointsToAllMine"});
  // told is only the beginning of the text, as the view may go on after it.
  const struct {
    const char *name, *view, *told;
  } cards[] = {{"Snooze", "extraTime", "+30"},
               {"Hurry Up", "crunchTime", "45"},
               {"Sunshine", "sharedWorldText", "+2"}};
  for (size_t slot = 0; const auto& card : cards) {
    game.drag(SpellMatch::card(slot++));
    // Once seen, each stays true: the name and the effect need not be on the screen at the same
    // moment.
    bool name = false, told = false;
    auto reads = [&](const char* view, const char* text) {
      // The view may not exist yet, so it is looked for before its text is read.
      return Scene::Find(view) && game.text(view).starts_with(text);
    };
    game.await(
        [&] {
          name |= reads("sharedSpellPlayed", card.name);
          told |= reads(card.view, card.told);
          return name && told;
        },
        6);
    game.run(6);
  }
}

TEST_F(Casting, ACardIsCaughtAsItComesButNotAsItGoes) {
  game.host({"AddTime", "Scatter"});
  game.drag(SpellMatch::card(1));
  game.run(0.3f);
  // The card was cast 0.3 seconds ago and is on its way out, so picking it must not open the
  // description.
  game.pick(SpellMatch::card(1));
  EXPECT_FALSE(Scene::Find("sharedSpellDescription"));

  // Kept before the discard, since card() need not name the same card afterwards. Its node is then
  // pressed and dragged while it leaves, which must have no effect on the hand.
  const Node& replaced = SpellMatch::card().visual->node();
  SpellMediator::Discard(SpellMatch::card());
  game.press(SpellMatch::pixel(replaced.worldPosition()));
  game.moveTo(SpellMatch::pixel({0, -4}));
  game.lift();

  SpellMatch::caster().spellToSlot(SpellMatch::TypeOf("Theft"), nullptr, true,
                                   Spell::DrawReason::Spell);
  game.run(0.9f);
  // Picked up while the new card is still arriving. Three seconds later it must still have its
  // raised size, so the arrival may not go on and set the scale back.
  game.pick(SpellMatch::card());
  game.run(3);
  EXPECT_FLOAT_EQ(SpellMatch::card().visual->node().scale().x, 1.5f)
      << "it stays above its description";
  game.tap(Vector{540, 200});
  game.run(1);
  game.expectAtRest();
}

TEST_F(Casting, ACardThatCannotBeCastFliesBackUnspent) {
  game.host({"AddTime", "Theft", "LockAllOppSpells"});
  SpellMatch::card(0).lockForTurns(1);
  EXPECT_TRUE(SpellMatch::card(0).visual->lockArt());
  game.drag(SpellMatch::card(0));
  expectMessage("Turns until unlock: 1");

  // With nothing left to lock the card has no target. The marks are taken back afterwards so that
  // the rival's hand is as before.
  for (Spell* theirs : SpellMatch::opponent().spells()) theirs->casted = true;
  game.drag(SpellMatch::card(2));
  expectMessage("has already cast every spell");
  for (Spell* theirs : SpellMatch::opponent().spells()) theirs->casted = false;
  // A card of the rival cannot be cast by dragging it.
  game.drag(*SpellMatch::opponent().spells()[0]);
  game.run(1);

  // Leaves 7 seconds on the clock, one fewer than the card needs.
  game.pass(Context::Get<LocalTurnManager>()->timeLeft() - 7);  // the raccoon needs 8 seconds
  game.drag(SpellMatch::card(1));
  game.run(1);

  game.endMyTurn();
  game.run(6);
  // The lock of one turn has run out, so the refusal that follows can only be about whose turn it
  // is.
  EXPECT_FALSE(SpellMatch::card(0).isLocked());
  game.drag(SpellMatch::card(0));
  expectMessage("only cast a spell on your turn");

  // None of the five drags may have spent anything, neither on the server nor in the count of
  // casts.
  EXPECT_EQ(game.backend.count("SpellConsume"), 0);
  EXPECT_EQ(Context::Get<SpellManager>()->castedCount, 0);
  game.expectAtRest();
}

TEST_F(Casting, ASecondCastBeforeTheRoomHasAnsweredDoesNothing) {
  game.host({"AddPointsToAllMine"});
  // Both casts fall into the same frame. One adds 2 and brings the S from 1 to 3; a second would
  // make it 5 and take another card from the stock.
  SpellMatch::card().cast();
  SpellMatch::card().cast();
  game.run(2);
  EXPECT_EQ(SpellMatch::tile(SpellMatch::caster(), 'S').value(), 3);
  EXPECT_EQ(stock("AddPointsToAllMine"), 1);
}

TEST_F(Casting, ACopiedCardCostsNothing) {
  game.host({"SpellCopy"});
  game.drag(SpellMatch::card());
  game.run(3);
  game.pick(*SpellMatch::opponent().spells().at(0));
  game.run(5);
  game.drag(SpellMatch::card());
  game.run(3);
  // The mirror has taken the type of the rival's first card, and the next drag casts it as that.
  EXPECT_EQ(SpellMatch::card().typeId, SpellMatch::TypeOf("Scatter"));
  EXPECT_TRUE(SpellMatch::card().casted);
  // The one consumed is the mirror itself; the cast of the copy adds none.
  EXPECT_EQ(game.backend.count("SpellConsume"), 1);
}

// Or two of them could copy each other for ever.
TEST_F(Casting, ACopiedMirrorIsAnotherCard) {
  game.host({"SpellCopy"});
  Player& rival = SpellMatch::opponent();
  SpellSlot& slot = *rival.spellSlots().front();
  SpellMediator::Discard(*slot.spell);
  // The mirror goes into the slot that was just emptied, so the rival holds as many cards as
  // before.
  Spell& mirror = rival.spellToSlot(SpellMatch::TypeOf("SpellCopy"), &slot, true, {});
  game.drag(SpellMatch::card());
  game.run(3);
  game.pick(mirror);
  game.run(2);
  EXPECT_EQ(SpellMatch::card().typeId, SpellMatch::TypeOf("RandomSpellSwap"));
}

TEST_F(Casting, TheLongerHandFindsPlacesOnTheOtherSide) {
  game.host({"BestOfBoth"});
  // The slot must exist before the letter is given: HELPING fills places 0 to 6, and the S goes to
  // 7.
  SpellMatch::opponent().addTileSlot();
  SpellMatch::opponent().giveTile(7, 'S', 1);
  game.drag(SpellMatch::card());
  game.run(2.5f);
  game.touch("sharedBestOfBoth/body/switch");
  game.run(4);
  // The caster had seven places and now holds eight letters, so the exchange has to make room for
  // the last one.
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()), "HELPINGS");
  game.expectAtRest();
}

TEST_F(Casting, NewStartsLieAwayFromWordsAndBonusCellsMoveOntoNoLoot) {
  game.host({"AddRandomStartLocations", "Scatter"});
  const auto& cells = SpellMatch::board().cells();
  // Loot goes on the plain cells away from the words, the very ones a moved bonus could otherwise
  // take. What is left for it are mostly cells beside words, where in turn no new start may lie.
  for (GameBoardCell* cell : cells)
    if (!cell->touchesPlayedTile() && cell->special() == GameBoardCell::Special::None)
      cell->setLoot(std::make_shared<Loot>(Loot::LootType::ClubTile), true);
  for (size_t slot : {0, 1}) {
    game.drag(SpellMatch::card(slot));
    game.run(3);
  }
  for (const GameBoardCell* cell : cells) {
    const bool isStart = cell->special() == GameBoardCell::Special::Start;
    // A start that already has a tile on it is left out, as words naturally touch that one.
    EXPECT_FALSE(isStart && !cell->tile() && cell->touchesPlayedTile()) << cell->id();
    EXPECT_FALSE(cell->hasMultiplier() && cell->loot()) << cell->id();
  }
}

TEST_F(Casting, ACardThatIsLostWithItsTurnGoesBackAndCanBeCastInTheNext) {
  game.host({"AddTime"});
  Spell& card = castTooLate();
  // The effect began after the time was out and was never accepted, so the card counts as not
  // cast.
  EXPECT_FALSE(card.casted);
  game.expectAtRest();

  game.peerPasses();
  game.awaitMyTurn();
  game.run(4);
  game.drag(card);
  game.run(4);
  EXPECT_TRUE(card.casted);
  // One for both attempts: the lost one must not have been charged.
  EXPECT_EQ(game.backend.count("SpellConsume"), 1);
}

// One that shows its caster something before the room has heard of it.
TEST_F(Casting, ACardThatHadBegunWhenItWasLostCanBeginAgain) {
  game.host({"Theft"});
  // This effect shows the rival's letters at once, so what had begun must be undone before the
  // card can be cast again.
  Spell& card = castTooLate();
  game.peerPasses();
  game.awaitMyTurn();
  game.run(4);
  game.drag(card);
  game.run(2);
  game.pick(SpellMatch::tile(SpellMatch::opponent(), 'L'));
  game.run(4);
  EXPECT_TRUE(card.casted);
  // The dot marks the place from which the L was taken.
  EXPECT_EQ(SpellMatch::rack(SpellMatch::opponent()), "HE.PING");
  game.expectAtRest();
}

TEST_F(Casting, EveryCardHasItsEffectAndWhatThatNeeds) {
  game.start();
  for (const TypeRow& row : TypeSelect::Select("spells"))
    EXPECT_TRUE(Spell(row.id(), nullptr).impact()) << row.getString("name");
}

namespace {
// Faults of effects in the making.
class NeverEnds : public SpellImpact {
 public:
  // rpc("act") below finds the method by this name, so the two must agree.
  NeverEnds() { answer("act", &NeverEnds::act); }

 private:
  void begin() override {
    // Spent at once and then left open: when a cell is picked, act() does nothing and done() is
    // never called.
    consume();
    toState<StatePicking>()->askForCell([this](GameBoardCell&) { rpc("act"); });
  }
  void act() {}
};
class IsNeverSpent : public SpellImpact {
  // The opposite fault: it ends without having called consume().
  void begin() override { done(); }
};
// Built before the tests run, so that the names are known when design() puts them into the impact
// cell.
const SpellImpact::Kinds faults{SpellImpact::KindOf<NeverEnds>("NeverEnds"),
                                SpellImpact::KindOf<IsNeverSpent>("IsNeverSpent")};
}  // namespace

TEST_F(Casting, AnEffectThatForgetsItsEndIsTold) {
  game.host({"AddTime", "Scatter"});
  design("AddTime", {{"impact", "IsNeverSpent"}});
  design("Scatter", {{"impact", "NeverEnds"}});
  game.expectError("(IsNeverSpent) is not spent: its effect never calls consume()");
  game.expectError("(NeverEnds) does not end: its effect never calls done()");
  game.drag(SpellMatch::card(0));
  game.run(1);
  game.drag(SpellMatch::card(1));
  // Waiting for the player is no fault, however long it takes, so only the first card has been
  // reported by now.
  game.run(10);  // as long as the player likes
  auto told = [this] {
    return std::ranges::count_if(game.log(), [](auto& line) { return line.starts_with("Spell "); });
  };
  EXPECT_EQ(told(), 1);
  // Once the cell is picked nothing is left to wait for, and within nine seconds the missing end
  // must be reported as well.
  game.pickCell(57);
  game.run(9);
  EXPECT_EQ(told(), 2);
}

TEST_F(Casting, AFaultyDesignRowSpendsNothing) {
  game.host({"AddTime", "CellBlock", "Scatter"});
  // Three different faults: no parameters at all, a word where a number belongs, and an effect
  // that does not exist.
  design("AddTime", {{"impact_params", "[]"}});
  design("CellBlock", {{"impact_params", "[\"many\",4]"}});
  design("Scatter", {{"impact", "Earthquake"}});
  game.expectError("AddTime needs the parameters \"n\"");
  game.expectError("CellBlock needs the parameters \"nt\"");
  game.expectError("no effect Earthquake; nearest: ");
  for (size_t slot : {0, 1, 2}) {
    game.drag(SpellMatch::card(slot));
    game.run(1);
    EXPECT_FALSE(SpellMatch::card(slot).casted);
  }
  // The first card is tried again and must not be reported a second time: four drags leave three
  // lines in the log.
  game.drag(SpellMatch::card());
  game.run(1);
  EXPECT_EQ(
      std::ranges::count_if(game.log(), [](auto& line) { return line.starts_with("Spell "); }), 3);
  EXPECT_EQ(game.backend.count("SpellConsume"), 0);
  game.expectAtRest();
}

TEST_F(Casting, ACardOutOfStockIsBoughtAndThenCast) {
  game.host({"AddTime"});
  setStock("AddTime", 0);
  game.give("currencies", "6", {{"amount", 5}});
  // The match is entered again so that it takes in the stock and the purse that were just changed.
  game.rejoin();
  game.run(4);
  Node& alert = *SpellMatch::card().visual->node().find("alert");
  EXPECT_TRUE(alert.shown());
  game.look("out_of_stock");

  // With none in stock the drag opens the inventory instead of casting.
  game.drag(SpellMatch::card());
  // The first purchase is refused. The dialog must stay open with its button working, as the next
  // touch buys again without another drag.
  game.backend.next("SpellBuy", RealServer::Trouble::Refusal);
  game.touch("modalSpellInventory/body/buy/body/pay");
  game.run(1);
  EXPECT_FALSE(SpellMatch::card().casted);

  game.touch("modalSpellInventory/body/buy/body/pay");
  game.run(4);
  EXPECT_TRUE(SpellMatch::card().casted);
  EXPECT_FALSE(alert.shown());
  EXPECT_FALSE(Scene::Find("modalSpellInventory"));
  // One card costs 3, so 5 becomes 2; the refused attempt took nothing.
  EXPECT_EQ(purse("6"), 2);
  // Bought and cast in one go: the stock goes from 0 to 1 and back to 0.
  EXPECT_EQ(stock("AddTime"), 0);
}

TEST_F(Casting, WithoutDustOrCreditsTheShopComesBetween) {
  auto buyInShop = [&](const std::string& name) {
    game.await("modalQuickBuy");
    game.run(0.5f);
    game.look("shop_" + name);
    // The items share one name, so the one wanted is found by its data and renamed, which gives
    // the touches below a path to it.
    for (ChickletShopItem* item : Scene::All<ChickletShopItem>())
      if (item->lastDataSource()->getString("name") == name) item->node().name = "wanted";
    for (const char* button : {"wanted/buy", "StateSkippable/skip", "StateDone/claim"})
      game.touch(button);
  };
  game.host({"AddTime"});
  setStock("AddTime", 0);
  game.give("currencies", "1", {{"amount", 800}});
  for (const char* currency : {"5", "6"}) game.give("currencies", currency, {{"amount", 0}});
  game.drag(SpellMatch::card());
  game.touch("modalSpellInventory/body/buy/body/pay");
  game.touch("modalQuickBuy/close");
  // Closing the shop gives up the purchase; nothing may have been sent for the card.
  EXPECT_EQ(game.backend.count("SpellBuy"), 0);

  game.touch("modalSpellInventory/body/buy/body/pay");
  buyInShop("10 paper dust");
  // Nobody touches pay again: once the dust is bought, the card is bought and cast by itself.
  game.await([] { return SpellMatch::card().casted; }, 5);
  EXPECT_EQ(purse("6"), 10 - 3);

  game.touch("inspireArea/inspire");
  buyInShop("5 hints");
  game.await("modalInspiration", 5);
  // Hints go the same way: five are bought and one is used at once.
  EXPECT_EQ(purse("5"), 5 - 1);
  // The two purchases take 750 together, which leaves 50.
  EXPECT_EQ(purse("1"), 800 - 500 - 250);
}

TEST_F(Casting, APurchaseAnsweredAfterTheMatchCastsNothing) {
  game.host({"AddTime"});
  setStock("AddTime", 0);
  game.give("currencies", "6", {{"amount", 5}});
  game.drag(SpellMatch::card());
  game.backend.next("SpellBuy", RealServer::Trouble::Delay);
  game.touch("modalSpellInventory/body/buy/body/pay");
  // The match is left while the answer is still on its way.
  game.enter();
  game.run(5);
  // The card was paid for and so stays in stock; it must not be spent in a match that is over.
  EXPECT_EQ(stock("AddTime"), 1);
}

TEST_F(Casting, AReplacedCardIsKnownOnBothDevices) {
  game.host({"AddTime", "Scatter", "Theft"});
  // With every spell at 0 there is nothing to exchange the card for, so the inventory must not
  // offer it.
  for (TypeRow& type : TypeSelect::Select("spells")) setStock(type.getString("impact"), 0);
  game.give("currencies", "1", {{"amount", 30}});
  game.drag(SpellMatch::card());
  game.await("modalSpellInventory");
  EXPECT_FALSE(Scene::Find("modalSpellInventory/body/replace"));
  game.touch("modalSpellInventory/close");
  game.run(1);

  // The only spell in stock, so the exchange can bring no other.
  setStock("SetAllTileValues", 1);
  game.drag(SpellMatch::card());
  game.run(1);
  game.look("inventory");
  EXPECT_EQ(game.reads("modalSpellInventory/body/buy"), "Buy one | and cast it now | 3");
  EXPECT_EQ(game.reads("modalSpellInventory/body/replace"),
            "Replace it | with a spell you own | 25");
  game.touch("modalSpellInventory/body/replace/body/pay");
  game.run(2);
  // The exchange costs 25 of the 30.
  EXPECT_EQ(purse("1"), 5);
  game.drag(SpellMatch::card());
  game.run(5);
  // The new card sets the seven letters of the hand to 5 each, which shows that it was the one
  // cast.
  EXPECT_EQ(SpellMatch::values(SpellMatch::caster()), std::vector(7, 5));
  game.expectAtRest();

  // The watching device gets only the tape, so it reaches the same state only if the exchange was
  // recorded with it.
  const std::string result = SpellMatch::state();
  game.watch(SpellMatch::Tape(game.tape()));
  game.run(5);
  EXPECT_EQ(SpellMatch::state(), result);
}

TEST_F(Casting, NoWallOnAStartCellAndNoStartCellOnAWall) {
  game.host({"CellBlock", "AddRandomStartLocations"});
  SpellMatch::board().getCell(57).setSpecial(GameBoardCell::Special::Start, true);
  game.drag(SpellMatch::card(0));
  game.run(2);
  EXPECT_EQ(game.text("sharedPickATile"), "Pick a Cell");
  game.pickCell(57);
  expectMessage("You cannot block a start cell!");
  // The refusal leaves the choice open: another cell can be picked without a new drag.
  game.pickCell(58);
  game.run(1);
  EXPECT_TRUE(!SpellMatch::board().getCell(57).blocked() &&
              SpellMatch::board().getCell(58).blocked());

  // Walls go on the plain cells except cell 1, which leaves a single place for a new start. The
  // starts are then 40, which the board has from the beginning, 57 from above, and 1.
  for (GameBoardCell* cell : SpellMatch::board().cells())
    if (cell->id() != 1 && cell->special() == GameBoardCell::Special::None)
      cell->setBlockedTurns(2, "3D/permanentBlocker");
  game.drag(SpellMatch::card(1));
  game.run(3);
  for (GameBoardCell* cell : SpellMatch::board().cells())
    EXPECT_EQ(cell->special() == GameBoardCell::Special::Start,
              std::set({1, 40, 57}).contains(cell->id()));
}

TEST_F(Casting, AWallStandsForFourTurns) {
  game.host({"CellBlock"});
  game.drag(SpellMatch::card());
  game.run(2);
  game.pickCell(57);
  game.run(1);
  for (int turn = 1; turn <= 4; ++turn) {
    EXPECT_TRUE(SpellMatch::board().getCell(57).blocked()) << turn;
    // Odd turns are the player's own, even ones the rival's.
    if (turn % 2)
      game.endMyTurn();
    else
      game.peerPasses();
    // Waits for round and player: after turn 1 it is round 2, player 2; after turn 2, round 3,
    // player 1; after turn 4, round 4, player 1.
    game.await([&] { return Context::Get<RoundManager>()->isRound(2 + turn / 2, 1 + turn % 2); });
  }
  EXPECT_FALSE(SpellMatch::board().getCell(57).blocked());
}

TEST_F(Casting, TheBroomStopsWhenTheBoardIsEmpty) {
  game.host({"RemoveTiles", "RemoveTiles"});
  // Five tiles may be taken but only C, A and T lie there, so the effect has to end early.
  design("RemoveTiles", {{"impact_params", "[5]"}});
  game.drag(SpellMatch::card(0));
  for (char letter : {'C', 'A', 'T'}) game.pick(SpellMatch::tile(SpellMatch::caster(), letter));
  expectMessage("No more tiles on the board!");
  game.drag(SpellMatch::card(1));
  expectMessage("There are no tiles on the board yet!");
  game.run(4);
  // Only the first card was spent; the second found an empty board and went back.
  EXPECT_EQ(stock("RemoveTiles"), 1);
  game.expectAtRest();
}

TEST_F(Casting, AMoveFoundAfterTheTurnIsNotLaid) {
  game.host({"SuggestBestMove"});
  SpellMatch::card().cast();
  // The turn ends before the search for a move has come back. The letters must stay in the hand,
  // though the card itself remains spent.
  game.endMyTurn();
  game.run(6);
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()), "DOGSRUN");
  EXPECT_TRUE(SpellMatch::card().casted);
  game.expectAtRest();
}

TEST_F(Casting, WithoutAMoveTheOwlSaysSo) {
  game.host({"SuggestBestMove"});
  // Locked letters cannot be laid, so there is no move to be found.
  for (Tile* tile : SpellMatch::caster().tilesInHand()) tile->lockForTurns(1);
  game.drag(SpellMatch::card());
  expectMessage("There are no possible moves to make!");
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()), ".OGSRUN");
}

TEST_F(Casting, LettersPlayedFromASwappedHandStayFaceUpOnTheOtherDevice) {
  game.host({"BestOfBoth", "SuggestBestMove"});
  game.drag(SpellMatch::card(0));
  game.run(1);
  game.tap("sharedBestOfBoth/body/switch");  // too early
  game.run(1.5f);
  // The early tap has changed nothing; the hands are exchanged only by the one that follows.
  EXPECT_EQ(SpellMatch::rack(SpellMatch::opponent()), "HELPING");
  game.touch("sharedBestOfBoth/body/switch");
  game.run(1);
  game.drag(SpellMatch::card(1));
  game.run(1);
  Context::Get<HumanInterfaceManager>()->tapEndTurn();
  game.await([] { return SpellMatch::opponent().isMyTurn(); });
  const std::string result = SpellMatch::state();

  // The other device plays the whole turn from the tape and must end with the same hands and
  // board.
  game.watch(SpellMatch::Tape(game.tape()));
  game.awaitMyTurn();
  game.run(4);
  EXPECT_EQ(SpellMatch::state(), result);
  game.expectAtRest();
}

TEST_F(Casting, AShownHandStaysInSightWhileItsOwnerSortsIt) {
  game.host({"Theft"});
  game.drag(SpellMatch::card());
  game.run(1);
  Tile& shown = SpellMatch::tile(SpellMatch::opponent(), 'L');
  const float height = shown.visual->node().worldPosition().y;
  // The rival moves the letter within his own hand while it is being shown. It may change its
  // place but not sink back to where his letters usually lie.
  game.peerSends(SocketQueue::EventCode::TileToSlot,
                 RoomValue::Bytes{2, uint8_t(shown.id()), 2, shown.holderId()});
  game.run(1);
  EXPECT_NEAR(shown.visual->node().worldPosition().y, height, 0.05f);
}

TEST_F(Casting, ATileIsStolenFromUnderTheFinger) {
  game.host({});
  game.endMyTurn();
  game.await([] { return SpellMatch::opponent().isMyTurn(); });
  game.run(4);
  // The rival gets the card only now, after the three he began with, so the calls below name it as
  // spell 3 of player 2.
  game.peerSends(SocketQueue::EventCode::GiveSpell,
                 RoomValue::List{2, 0, SpellMatch::TypeOf("Theft"), true, 0});
  Tile& tile = SpellMatch::tile(SpellMatch::caster(), 'S');
  game.press(SpellMatch::pixel(tile.visual->node().worldPosition()));
  // From here the finger holds the S, and it lets go only after the letter has been taken.
  game.moveTo(SpellMatch::pixel({2, -3}));
  game.frame(3);
  game.peerSends(SocketQueue::EventCode::SpellRPC, RoomValue::List{"liftOpponentTiles", 2, 3});
  game.run(1.5f);
  Context::Get<HumanInterfaceManager>()->tapShuffle();  // not while the hand is being looked at
  game.peerSends(SocketQueue::EventCode::SpellRPC,
                 RoomValue::List{"pickedTile", 2, 3, uint8_t(tile.id())});
  game.frame(5);
  // The finger goes on as if it still held the letter; letting go over the hand must not bring it
  // back.
  game.moveTo(SpellMatch::pixel({-3, -5.6f}));
  game.lift();
  game.run(3);
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()) + " " + SpellMatch::rack(SpellMatch::opponent()),
            "DOG.RUN HELPINGS");
  Context::Get<HumanInterfaceManager>()->tapShuffle();
  game.run(1);
  // The shuffle works again once the theft is over: the gap left by the S has moved to the end.
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()).back(), '.') << "he may sort it again";
  game.expectAtRest();
}

namespace {
// The parameter names an effect that waits for a choice of its caster, who lets the turn end
// without making it.
class OpenChoice : public Casting, public testing::WithParamInterface<const char*> {};
}  // namespace

TEST_P(OpenChoice, EndsWithTheTurnAndTheSpellStaysSpent) {
  game.host({GetParam()});
  game.drag(SpellMatch::card());
  game.run(2.5f);
  // This one asks for a letter of the hand first and only then opens the choice to be left unmade.
  if (GetParam() == std::string("Swapsies")) game.pick(SpellMatch::tile(SpellMatch::caster(), 'S'));
  // Makes sure that a choice is really open, or the checks below would hold for a card that had
  // done nothing.
  EXPECT_TRUE(SpellMatch::caster().isCasting());
  game.endMyTurn();
  game.run(8);
  EXPECT_EQ(stock(GetParam()), 1);
  // Neither hand has lost, gained or changed a letter.
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()) + SpellMatch::rack(SpellMatch::opponent()),
            "DOGSRUNHELPING");
  game.expectAtRest();
}

// The effect's name also becomes the name of the test, so it may hold only letters, digits and
// underscores, and no two may be the same.
INSTANTIATE_TEST_SUITE_P(Spells, OpenChoice,
                         testing::Values("BestOfBoth", "CellBlock", "HideTrap", "RemoveTiles",
                                         "SelectAndReplaceTiles", "SetTileValue", "SpellCopy",
                                         "Swapsies", "Theft"),
                         [](const auto& info) { return info.param; });

TEST_F(Casting, WhoPicksNoLetterCanStillUseHisOtherCards) {
  game.host({"Swapsies", "AddTime"});
  game.drag(SpellMatch::card());
  game.run(2.5f);
  game.pick(SpellMatch::tile(SpellMatch::caster(), 'S'));
  game.run(1);
  // Closes the choice of a letter without choosing.
  WindowEvents::OnBack();
  game.run(1);
  EXPECT_FALSE(Scene::Find("modalPickALetter"));
  game.drag(SpellMatch::card(1));
  game.run(12);
  // The caster must be free again after the abandoned choice, or this card could not be cast.
  EXPECT_TRUE(SpellMatch::card(1).casted);
  EXPECT_EQ(SpellMatch::rack(SpellMatch::caster()), ".OGSRUN");
  game.expectAtRest();
}

TEST_F(Casting, CallsThatDoNotFitChangeNothing) {
  using Args = RoomValue::List;
  using Ints = RoomValue::Ints;
  struct Hostile {
    const char *effect, *method;
    Args arguments;
  };
  // Each entry is one call that its effect must refuse: a method that belongs to another effect,
  // an argument missing or of the wrong kind, a number out of range, a tile named twice or held by
  // the wrong player, or a list whose length does not fit.
  const Hostile calls[] = {
      {"AddTime", "consume", {}},
      {"AddTime", "addTime", {1}},
      {"AddTime", "setValues", {}},
      {"StealTime", "stealTime", {9999}},
      {"AddPointsToAllMine", "boostPoints", {"2"}},
      {"AddRandomStartLocations", "addStartLocation", {81}},
      {"AddRandomStartLocations", "addStartLocation", {0}},  // where words count three times
      {"AddSpecialCells", "setSpecial", {1, 9, 0}},
      {"AddSpecialCells", "setSpecial", {0, 4, 0}},
      {"CellBlock", "blockCell", {-1}},
      {"CellBlock", "blockCell", {40}},  // the start
      {"HideLoot", "hideLoots", {Ints{1, 0, 2}}},
      {"HideLoot", "hideLoots", {Ints{1, 0, 2, 7}}},
      {"HideLoot", "hideLoots", {Ints{1, 0, 2, 0, 4, 0}}},
      {"Scatter", "moveSpecial", {Ints{0, 1, 8, 500}}},
      {"Scatter", "moveSpecial", {Ints{40, 1}}},
      {"SetTileValue", "setTileValue", {7, 6}},
      {"RandomSpellSwap", "doSwap", {999, 0}},
      {"SpellCopy", "copySpell", {3, 1}},
      {"Theft", "pickedTile", {uint8_t(0)}},  // a played one
      {"Theft", "pickedTile", {4}},
      {"RandomTileSwap", "doSwap", {Ints{3, 3}, Ints{0, 1}}},
      {"RandomTileSwap", "doSwap", {Ints{3, 4}, Ints{0}}},
      {"RandomTileSwap", "doSwap", {Ints{3, 4, 5, 6}, Ints{0, 1, 2, 3}}},
      {"LockOppTilesFor", "lockTileForTurns", {3, 0, 1}},
      {"RemoveTiles", "clearTile", {1, 5}},  // one in hand
      {"ReplaceAllTiles", "applyReplace", Args(1, Args{"A", 1, "", 1})},
      {"ReplaceAllTiles", "applyReplace", Args(1, Args{"A", 1, "B"})},
      {"ReplaceAllTiles", "applyReplace", Args(1, Args{"A", 100})},
      {"SelectAndReplaceTiles", "replace", {Ints{2, 0, 'A', 1, 2, 0, 'B', 3}}},
      {"SelectAndReplaceTiles", "replace", {Ints{1, 3, 'V', 4}}},  // of the other
      {"Swapsies", "changeTileLetter", {0, 9999}},
  };
  game.host({"SetAllTileValues"});
  // The calls come in the rival's name, so it has to be his turn, or they would be dropped for
  // that alone and prove nothing about their content.
  game.endMyTurn();
  game.await([] { return SpellMatch::opponent().isMyTurn(); });
  game.run(4);
  SpellSlot& slot = *SpellMatch::opponent().spellSlots().front();
  std::string before;
  // Deals the rival a fresh card of this effect in the same slot and remembers the state, which
  // the refused call must leave as it is.
  auto hold = [&](const char* effect) {
    SpellMediator::Discard(*slot.spell);
    SpellMatch::opponent().spellToSlot(SpellMatch::TypeOf(effect), &slot, true, {});
    before = SpellMatch::state();
  };
  auto expectDropped = [&](RoomValue content) {
    size_t lines = game.log().size();
    game.peerSends(SocketQueue::EventCode::SpellRPC, std::move(content));
    game.frame(4);
    // A refusal has to be told in the log as well; a call that vanishes without a line fails here.
    EXPECT_GT(game.log().size(), lines);
    EXPECT_EQ(SpellMatch::state(), before);
  };
  // The rival's first three cards are 0 to 2, and each hold() adds one, so the number goes up by
  // one with each call. An extra hold() in the loop would make the calls name the wrong card.
  for (int spellId = 3; const Hostile& call : calls) {
    SCOPED_TRACE(std::to_string(spellId) + " " + call.method);
    hold(call.effect);
    Args content{call.method, 2, spellId++};
    content.insert(content.end(), call.arguments.begin(), call.arguments.end());
    expectDropped(content);
  }
  hold("AddTime");
  // The list keeps the replaced cards too, so the newest one is at its end and its index is its
  // number.
  const int addTime = int(SpellMatch::opponent().spells().size()) - 1;
  slot.spell->lockForTurns(1);
  // Taken again because the lock itself may count as part of the state.
  before = SpellMatch::state();
  // Nothing is wrong with the call but the lock on its card.
  expectDropped(Args{"addTime", 2, addTime});
  hold("AddTime");
  expectDropped(Args{"addTime", 2, addTime});  // it was replaced
  expectDropped(Args{"setValues", 1, 0});      // in the name of the app's player
  expectDropped(Args{"doConsume", 2, 99});
  expectDropped(Args{"doConsume", 2});
  // Not even a list, so there is no method or card to be read from it.
  expectDropped(7);
  // No call may have been refused merely for coming out of turn, as that would hide whether its
  // content was checked.
  for (const std::string& line : game.log()) EXPECT_FALSE(line.ends_with("sender's turn"));

  game.peerPasses();
  game.awaitMyTurn();
  game.run(4);
  // After all the refused calls the match must still go on, with the player's own card castable as
  // usual.
  game.drag(SpellMatch::card());
  game.run(1);
  EXPECT_TRUE(SpellMatch::card().casted);
}
