#include <algorithm>
#include <set>

#include "core/dialogs/ModalMessage.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedTile.h"
#include "spells/Duel.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellManager.h"
#include "spells/casting/SpellSlot.h"

namespace {
class Casting : public testing::Test {
 protected:
  void expectMessage(const std::string& part) {
    duel.await("modalMessage", 1);
    EXPECT_NE(duel.text("modalMessage/body/body").find(part), std::string::npos) << part;
    duel.touch("modalMessage/buttons/okay");
    duel.run(0.5f);
  }
  int stock(const std::string& effect) {
    return *duel.backend.row(duel.me(), "spells", std::to_string(Duel::TypeOf(effect)))["amount"].toInt();
  }
  void setStock(const std::string& effect, int amount) {
    duel.give("spells", std::to_string(Duel::TypeOf(effect)), {{"amount", amount}});
  }
  int purse(const char* currency) { return *duel.backend.row(duel.me(), "currencies", currency)["amount"].toInt(); }
  void design(const std::string& effect, const Map& cells) {
    TypeSelect::Select("spells", Duel::TypeOf(effect))->setOverrides(cells);
  }
  // The pictures are for whoever wants to look.
  void look(const std::string& name) {
    if (std::getenv("PICTURES")) duel.picture("spell_" + name + ".png");
  }

  Duel duel;
};
}  // namespace

TEST_F(Casting, ATapShowsWhatACardDoesAndTheNextPutsItBack) {
  duel.host({"AddTime", "HideTrap", "Theft"});
  duel.pick(Duel::card());
  duel.run(1);
  look("description");
  EXPECT_EQ(duel.text("sharedSpellDescription/sheet/description"), "Adds 30 seconds to this turn.");
  duel.tap(Vector{540, 200});
  duel.run(1);
  EXPECT_FALSE(Scene::Find("sharedSpellDescription"));
  EXPECT_FALSE(Duel::card().casted);
  duel.expectAtRest();
}

TEST_F(Casting, ACardThatCannotBeCastFliesBackUnspent) {
  duel.host({"AddTime", "Theft", "LockAllOppSpells"});
  Duel::card(0).lockForTurns(1);
  duel.drag(Duel::card(0));
  expectMessage("Turns until unlock: 1");

  for (Spell* theirs : Duel::opponent().spells()) theirs->casted = true;
  duel.drag(Duel::card(2));
  expectMessage("any uncasted spells");
  for (Spell* theirs : Duel::opponent().spells()) theirs->casted = false;

  duel.pass(Context::Get<LocalTurnManager>()->timeLeft() - 7);  // the raccoon needs 8 seconds
  duel.drag(Duel::card(1));
  duel.run(1);

  duel.endMyTurn();
  duel.run(6);
  EXPECT_FALSE(Duel::card(0).isLocked());
  duel.drag(Duel::card(0));
  expectMessage("only cast a spell on your turn");

  EXPECT_EQ(duel.backend.count("SpellConsume"), 0);
  EXPECT_EQ(Context::Get<SpellManager>()->castedCount, 0);
  duel.expectAtRest();
}

TEST_F(Casting, ASecondCastBeforeTheRoomHasAnsweredDoesNothing) {
  duel.host({"AddPointsToAllMine"});
  Duel::card().cast();
  Duel::card().cast();
  duel.run(2);
  EXPECT_EQ(Duel::tile(Duel::caster(), 'S').value(), 3);
  EXPECT_EQ(stock("AddPointsToAllMine"), 1);
}

TEST_F(Casting, AFaultyDesignRowSpendsNothing) {
  duel.host({"AddTime", "CellBlock", "Scatter"});
  design("AddTime", {{"impact_params", "[]"}});
  design("CellBlock", {{"impact_params", "[\"many\",4]"}});
  design("Scatter", {{"impact", "Earthquake"}});
  for (size_t slot : {0, 1, 2}) {
    duel.expectError("unknown effect or lacks a parameter");
    duel.drag(Duel::card(slot));
    duel.run(1);
    EXPECT_FALSE(Duel::card(slot).casted);
  }
  EXPECT_EQ(duel.backend.count("SpellConsume"), 0);
  duel.expectAtRest();
}

TEST_F(Casting, ACardOutOfStockIsBoughtAndThenCast) {
  duel.host({"AddTime"});
  setStock("AddTime", 0);
  duel.give("currencies", "6", {{"amount", 5}});
  duel.rejoin();
  duel.run(4);
  Node& alert = *Duel::card().visual->node().find("alert");
  EXPECT_TRUE(alert.shown());
  look("out_of_stock");

  duel.drag(Duel::card());
  duel.backend.next("SpellBuy", RealServer::Trouble::Refusal);
  duel.touch("modalSpellInventory/body/buy/body/pay");
  duel.run(1);
  EXPECT_FALSE(Duel::card().casted);

  duel.touch("modalSpellInventory/body/buy/body/pay");
  duel.run(4);
  EXPECT_TRUE(Duel::card().casted);
  EXPECT_FALSE(alert.shown());
  EXPECT_FALSE(Scene::Find("modalSpellInventory"));
  EXPECT_EQ(purse("6"), 2);
  EXPECT_EQ(stock("AddTime"), 0);
}

TEST_F(Casting, APurchaseAnsweredAfterTheMatchCastsNothing) {
  duel.host({"AddTime"});
  setStock("AddTime", 0);
  duel.give("currencies", "6", {{"amount", 5}});
  duel.drag(Duel::card());
  duel.backend.next("SpellBuy", RealServer::Trouble::Delay);
  duel.touch("modalSpellInventory/body/buy/body/pay");
  duel.enter();
  duel.run(5);
  EXPECT_EQ(stock("AddTime"), 1);
}

TEST_F(Casting, AReplacedCardIsKnownOnBothDevices) {
  duel.host({"AddTime", "Scatter", "Theft"});
  for (TypeRow& type : TypeSelect::Select("spells")) setStock(type.getString("impact"), 0);
  duel.give("currencies", "1", {{"amount", 30}});
  duel.drag(Duel::card());
  duel.await("modalSpellInventory");
  EXPECT_FALSE(Scene::Find("modalSpellInventory/body/replace"));
  duel.touch("modalSpellInventory/close");
  duel.run(1);

  setStock("SetAllTileValues", 1);
  duel.drag(Duel::card());
  duel.run(1);
  look("inventory");
  duel.touch("modalSpellInventory/body/replace/body/pay");
  duel.run(2);
  EXPECT_EQ(purse("1"), 5);
  duel.drag(Duel::card());
  duel.run(5);
  EXPECT_EQ(Duel::values(Duel::caster()), std::vector(7, 5));
  duel.expectAtRest();

  const std::string result = Duel::state();
  duel.watch(Duel::Tape(duel.tape()));
  duel.run(5);
  EXPECT_EQ(Duel::state(), result);
}

TEST_F(Casting, NoWallOnAStartCellAndNoStartCellOnAWall) {
  duel.host({"CellBlock", "AddRandomStartLocations"});
  Duel::board().getCell(57).setSpecial(GameBoardCell::Special::Start, true);
  duel.drag(Duel::card(0));
  duel.run(2);
  duel.pickCell(57);
  expectMessage("You cannot block a start cell!");
  duel.pickCell(58);
  duel.run(1);
  EXPECT_TRUE(!Duel::board().getCell(57).blocked() && Duel::board().getCell(58).blocked());

  for (GameBoardCell* cell : Duel::board().cells())
    if (cell->id() != 1 && cell->special() == GameBoardCell::Special::None)
      cell->setBlockedTurns(2, "3D/permanentBlocker");
  duel.drag(Duel::card(1));
  duel.run(3);
  for (GameBoardCell* cell : Duel::board().cells())
    EXPECT_EQ(cell->special() == GameBoardCell::Special::Start, std::set({1, 40, 57}).contains(cell->id()));
}

TEST_F(Casting, TheBroomStopsWhenTheBoardIsEmpty) {
  duel.host({"RemoveTiles", "RemoveTiles"});
  design("RemoveTiles", {{"impact_params", "[5]"}});
  duel.drag(Duel::card(0));
  for (char letter : {'C', 'A', 'T'}) duel.pick(Duel::tile(Duel::caster(), letter));
  expectMessage("No more tiles on the board!");
  duel.drag(Duel::card(1));
  expectMessage("There are no tiles on the board yet!");
  duel.run(4);
  EXPECT_EQ(stock("RemoveTiles"), 1);
  duel.expectAtRest();
}

TEST_F(Casting, AMoveFoundAfterTheTurnIsNotLaid) {
  duel.host({"SuggestBestMove"});
  Duel::card().cast();
  duel.endMyTurn();
  duel.run(6);
  EXPECT_EQ(Duel::rack(Duel::caster()), "DOGSRUN");
  EXPECT_TRUE(Duel::card().casted);
  duel.expectAtRest();
}

TEST_F(Casting, WithoutAMoveTheOwlSaysSo) {
  duel.host({"SuggestBestMove"});
  for (Tile* tile : Duel::caster().tilesInHand()) tile->lockForTurns(1);
  duel.drag(Duel::card());
  expectMessage("There are no possible moves to make!");
  EXPECT_EQ(Duel::rack(Duel::caster()), ".OGSRUN");
}

TEST_F(Casting, LettersPlayedFromASwappedHandStayFaceUpOnTheOtherDevice) {
  duel.host({"BestOfBoth", "SuggestBestMove"});
  duel.drag(Duel::card(0));
  duel.run(1);
  duel.tap("sharedBestOfBoth/body/switch");  // too early
  duel.run(1.5f);
  EXPECT_EQ(Duel::rack(Duel::opponent()), "HELPING");
  duel.touch("sharedBestOfBoth/body/switch");
  duel.run(1);
  duel.drag(Duel::card(1));
  duel.run(1);
  Context::Get<HumanInterfaceManager>()->tapEndTurn();
  duel.await([] { return Duel::opponent().isMyTurn(); });
  const std::string result = Duel::state();

  duel.watch(Duel::Tape(duel.tape()));
  duel.awaitMyTurn();
  duel.run(4);
  EXPECT_EQ(Duel::state(), result);
  duel.expectAtRest();
}

TEST_F(Casting, ATileIsStolenFromUnderTheFinger) {
  duel.host({});
  duel.endMyTurn();
  duel.await([] { return Duel::opponent().isMyTurn(); });
  duel.run(4);
  duel.peerSends(SocketQueue::EventCode::GiveSpell, RoomValue::List{2, 0, Duel::TypeOf("Theft"), true, 0});
  Tile& tile = Duel::tile(Duel::caster(), 'S');
  duel.press(Duel::pixel(tile.visual->node().worldPosition()));
  duel.moveTo(Duel::pixel({2, -3}));
  duel.frame(3);
  duel.peerSends(SocketQueue::EventCode::SpellRPC, RoomValue::List{"liftOpponentTiles", 2, 3});
  duel.run(1);
  duel.peerSends(SocketQueue::EventCode::SpellRPC, RoomValue::List{"pickedTile", 2, 3, uint8_t(tile.id())});
  duel.frame(5);
  duel.moveTo(Duel::pixel({-3, -5.6f}));
  duel.lift();
  duel.run(3);
  EXPECT_EQ(Duel::rack(Duel::caster()) + " " + Duel::rack(Duel::opponent()), "DOG.RUN HELPINGS");
  duel.expectAtRest();
}

namespace {
class OpenChoice : public Casting, public testing::WithParamInterface<const char*> {};
}  // namespace

TEST_P(OpenChoice, EndsWithTheTurnAndTheSpellStaysSpent) {
  duel.host({GetParam()});
  duel.drag(Duel::card());
  duel.run(2.5f);
  if (GetParam() == std::string("Swapsies")) duel.pick(Duel::tile(Duel::caster(), 'S'));
  EXPECT_TRUE(Duel::caster().isCasting());
  duel.endMyTurn();
  duel.run(8);
  EXPECT_EQ(stock(GetParam()), 1);
  EXPECT_EQ(Duel::rack(Duel::caster()) + Duel::rack(Duel::opponent()), "DOGSRUNHELPING");
  duel.expectAtRest();
}

INSTANTIATE_TEST_SUITE_P(Spells, OpenChoice,
                         testing::Values("BestOfBoth", "CellBlock", "HideTrap", "RemoveTiles", "SelectAndReplaceTiles",
                                         "SetTileValue", "SpellCopy", "Swapsies", "Theft"),
                         [](const auto& info) { return info.param; });

TEST_F(Casting, CallsThatDoNotFitChangeNothing) {
  using Args = RoomValue::List;
  using Ints = RoomValue::Ints;
  struct Hostile {
    const char *effect, *method;
    Args arguments;
  };
  const Hostile calls[] = {
      {"AddTime", "consume", {}},
      {"AddTime", "addTime", {1}},
      {"AddTime", "setValues", {}},
      {"StealTime", "stealTime", {9999}},
      {"AddPointsToAllMine", "boostPoints", {"2"}},
      {"AddRandomStartLocations", "addStartLocation", {81}},
      {"AddSpecialCells", "setSpecial", {1, 9, 0}},
      {"CellBlock", "blockCell", {-1}},
      {"HideLoot", "hideLoots", {Ints{1, 0, 2}}},
      {"HideLoot", "hideLoots", {Ints{1, 0, 2, 7}}},
      {"Scatter", "moveSpecial", {Ints{0, 1, 8, 500}}},
      {"SetTileValue", "setTileValue", {7, 6}},
      {"RandomSpellSwap", "doSwap", {999, 0}},
      {"SpellCopy", "copySpell", {3, 1}},
      {"Theft", "pickedTile", {uint8_t(0)}},  // a played one
      {"Theft", "pickedTile", {4}},
      {"RandomTileSwap", "doSwap", {Ints{3, 3}, Ints{0, 1}}},
      {"RandomTileSwap", "doSwap", {Ints{3, 4}, Ints{0}}},
      {"LockOppTilesFor", "lockTileForTurns", {3, 0, 1}},
      {"RemoveTiles", "clearTile", {1, 5}},  // one in hand
      {"ReplaceAllTiles", "applyReplace", Args(1, Args{"A", 1, "", 1})},
      {"ReplaceAllTiles", "applyReplace", Args(1, Args{"A", 1, "B"})},
      {"SelectAndReplaceTiles", "replace", {Ints{2, 0, 'A', 1, 2, 0, 'B', 1}}},
      {"Swapsies", "changeTileLetter", {0, 9999}},
  };
  duel.host({"SetAllTileValues"});
  for (const Hostile& call : calls) Duel::opponent().spellToSlot(Duel::TypeOf(call.effect), nullptr, true, {});
  const std::string before = Duel::state();

  auto expectDropped = [&](RoomValue content) {
    size_t lines = duel.log().size();
    duel.peerSends(SocketQueue::EventCode::SpellRPC, std::move(content));
    duel.frame(4);
    EXPECT_GT(duel.log().size(), lines);
    EXPECT_EQ(Duel::state(), before);
  };
  for (int spellId = 3; const Hostile& call : calls) {
    SCOPED_TRACE(std::to_string(spellId) + " " + call.method);
    Args content{call.method, 2, spellId++};
    content.insert(content.end(), call.arguments.begin(), call.arguments.end());
    expectDropped(content);
  }
  expectDropped(Args{"setValues", 1, 0});  // in the name of the app's player
  expectDropped(Args{"doConsume", 2, 99});
  expectDropped(Args{"doConsume", 2});
  expectDropped(7);

  duel.drag(Duel::card());
  duel.run(1);
  EXPECT_TRUE(Duel::card().casted);
}
