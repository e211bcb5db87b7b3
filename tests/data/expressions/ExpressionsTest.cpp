/*
 * Puts expressions to the test: JSON lists of tokens that compare a cell or a row set of the
 * player with a target. The fixture defines the player's row sets and then sets Game::Me, whose
 * rows the expressions read and change. Many tests build a one-token expression with coins(),
 * change the amount through purse(), and ask the expression for its progress, target or events.
 * Others merge expressions, watch them with a triggerable component, or read them inside JSON
 * trees.
 */
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/expressions/OstrandMLTriggerable.h"
#include "data/formats/OstrandJSON.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "server/transport/ServerTime.h"
#include "support/Stage.h"

namespace {
class ExpressionsTest : public testing::Test {
 public:
  ExpressionsTest() {
    // The definition has to come before the user is fetched: an object gets its row sets from the
    // definition known when it is made.
    server.addDef(
        "user",
        Json::Read(R"({"users": [], "personal": [], "currencies": ["type"], "friends": ["id"],
                                         "ostrand_ml_relative": ["id"]})")
            ->map());
    Game::Me = server.get<User>(1);
  }
  // The target is pasted in unquoted, so it must itself be JSON: "\"1\"" gives the text 1, "2" a
  // number, and an object gives a computed target.
  static std::string coins(const std::string& target, const std::string& oper = ">=") {
    return R"([{"type":"cell","rowSet":"currencies","rowKey":"4","column":"amount","operator":")" +
           oper + R"(","target":)" + target + "}]";
  }
  // Creates the row if need be. A new one has no amount, which reads as 0.
  Held<OstrandRow> purse() { return Game::Me->getRowSet("currencies").getOrCreate(4); }

  // Members are initialised in the order of their declaration, so the stage stands before the
  // singleton is asked for, and both before the constructor's body runs.
  Stage stage;
  OstrandAuthorityServer& server = OstrandAuthorityServer::Singleton();
};

TEST_F(ExpressionsTest, CostsAndPayouts) {
  auto cost = OstrandML::Make(coins("\"1\""));
  EXPECT_FALSE(cost->canAfford());
  EXPECT_EQ(cost->progress(), 0);
  EXPECT_EQ(cost->target(), 1);
  cost->pay();
  EXPECT_EQ(purse()->getInt("amount"), 1);
  EXPECT_TRUE(cost->canAfford());
  // Charging does not ask canAfford() first: the second charge takes the amount from 0 to -1.
  cost->charge();
  cost->charge();
  EXPECT_EQ(purse()->getInt("amount"), -1);
  // With "-=" a payout subtracts: -1 - 2 = -3. The unknown operator after it leaves the amount
  // alone.
  OstrandML::Make(coins("2", "-="))->pay();
  EXPECT_EQ(purse()->getInt("amount"), -3);
  OstrandML::Make(coins("2", "?"))->pay();
  EXPECT_EQ(purse()->getInt("amount"), -3);
  // Without tokens there is no condition to fail, so such an expression is affordable and its
  // target is 0.
  for (const char* odd : {"", "[]", "{}", "not JSON"}) {
    EXPECT_TRUE(OstrandML::Make(odd)->canAfford());
    EXPECT_EQ(OstrandML::Make(odd)->target(), 0);
  }
  // Of the three entries below one becomes a token; the unknown type and the bare 5 are dropped.
  // Paying into a row set that the player lacks reports an error instead of throwing.
  stage.expectError("Invalid Token Type");
  stage.expectError("Cannot find rowsetpets");
  auto strange = OstrandML::Make(
      R"([{"type":"dance"},{"type":"cell","rowSet":"pets","rowKey":"1","column":"age","operator":">","target":1},5])");
  EXPECT_EQ(strange->tokens().size(), 1u);
  strange->pay();
  EXPECT_EQ(strange->progress(), 0);
}

TEST_F(ExpressionsTest, SpecialValues) {
  // The filter on "rare" leaves row 6 alone in the draw, so the weighted random target below has
  // one possible result.
  TypeSelect::Register(std::make_shared<TypeTable>(
      "spells", *Json::Read(R"({"5": {"weight": 1, "rare": 0}, "6": {"weight": 1, "rare": 1}})")));
  // A fixed clock makes the time targets exact: 1000 + 60 = 1060.
  ServerTime::set(1000);
  Game::Me->getRowSet("friends").create({{"name", "Ann"}, {"score", 7}}, 3);
  struct Case {
    const char* target;
    double expected;
  } cases[] = {
      {R"({"type": "var", "index": 1})", 8},
      {R"({"type": "var", "index": 5})", 0},
      {R"({"type": "func", "func": "linear/2/3"})", 8},
      {R"({"type": "time", "offset": 60})", 1060},
      {R"({"type": "weightedRandom", "table": "spells", "column": "weight", "where": [["rare", "=", "1"]]})",
       6},
      {R"({"type": "lookup", "rowSet": "friends", "lookupColumn": "name", "value": "Ann", "returnColumn": "score"})",
       7},
      {R"({"type": "lookup", "rowSet": "friends", "lookupColumn": "name", "value": "Bob", "returnColumn": "score"})",
       0},
      {R"({"type": "unheard of"})", 0},
      {"\"abc\"", 0},
      {"2.5", 2.5},
      {"true", 1},
  };
  // The list {1, "8"} feeds the "var" targets, counted from 0: index 1 gives 8, and index 5 lies
  // past the end and gives 0. The message names the target that failed.
  for (const Case& each : cases)
    EXPECT_EQ(OstrandML::Make(coins(each.target), 2, nullptr, {1, "8"})->target(), each.expected)
        << each.target;

  // 500 lies before the clock's 1000, so the extension starts from now: 1000 + 3600 = 4600. That
  // is in the future, so the next one adds to it: 8200.
  purse()->set("amount", 500);
  OstrandML::Make(coins("3600", "time_extend"))->pay();
  EXPECT_EQ(purse()->getInt("amount"), 4600);
  OstrandML::Make(coins("3600", "time_extend"))->pay();
  EXPECT_EQ(purse()->getInt("amount"), 8200);
  // Fractions of a second are cut: 8200 + 10.9 becomes 8210. It is read as text because getInt
  // would hide a fraction left in the cell.
  OstrandML::Make(coins("10.9", "time_extend"))->pay();
  EXPECT_EQ(purse()->getString("amount"), "8210");
  OstrandML::Make(coins("1e308", "time_extend"))->pay();
  EXPECT_EQ(purse()->getString("amount"), "8210") << "no clock gets there";
}

TEST_F(ExpressionsTest, RelativeGoalsCountFromTheirBeginning) {
  // The row's key is the token's "relative" name, and its value is where the goal began. The real
  // target is 100 + 10 = 110, while the human numbers leave the beginning out: 103 - 100 = 3 of
  // 10.
  Game::Me->getRowSet("ostrand_ml_relative").create({{"value", 100}}, "mission_5");
  purse()->set("amount", 103);
  auto goal = OstrandML::Make(
      R"([{"type":"cell","rowSet":"currencies","rowKey":4,"column":"amount","operator":">=","target":10,"relative":"mission_5"}])");
  EXPECT_EQ(goal->target(), 110);
  EXPECT_EQ(goal->progressHuman(), 3);
  EXPECT_EQ(goal->targetHuman(), 10);
  EXPECT_FLOAT_EQ(goal->progressPercentHuman(), 0.3f);
  purse()->set("amount", 110);
  EXPECT_TRUE(goal->canAfford());
}

// Progress and target are both 0 here. A plain division would give 0 / 0, which is not a number,
// so the share must be set to 1.
TEST_F(ExpressionsTest, NothingOfNothingIsAll) {
  purse()->set("amount", 0);
  auto goal = OstrandML::Make(
      R"([{"type":"cell","rowSet":"currencies","rowKey":4,"column":"amount","operator":">=","target":0}])");
  EXPECT_EQ(goal->progressPercentHuman(), 1);
  EXPECT_EQ(goal->progressPercent(), 1);
}

TEST_F(ExpressionsTest, RowSetsAreCountedAndSummed) {
  // The scores become 1, 2, 0, 1, and "near" holds for ids 2 to 4. The filter therefore leaves 2,
  // 0 and 1: count 3, sum 3, max 2, and three distinct values.
  for (int id = 1; id <= 4; ++id)
    Game::Me->getRowSet("friends").create({{"score", id % 3}, {"near", id > 1}}, id);
  auto progress = [](const std::string& test) {
    return OstrandML::Make(R"([{"type":"rowSet","rowSet":"friends","column":"score","test":")" +
                           test + R"(","where":[{"column":"near","operator":"=","value":1}]}])")
        ->progress();
  };
  EXPECT_EQ(progress("count"), 3);
  EXPECT_EQ(progress("sum"), 3);
  EXPECT_EQ(progress("max"), 2);
  EXPECT_EQ(progress("distinct"), 3);
  EXPECT_EQ(progress("unknown"), 0);
}

TEST_F(ExpressionsTest, MergingChangesNothingButTheResult) {
  TypeSelect::Register(std::make_shared<TypeTable>(
      "freebies", Map{{"1", Map{{"payout", *Json::Read(coins("1"))}}}}));
  auto payout = [] { return TypeSelect::Select("freebies", 1)->getOML("payout"); };
  // The second round would start from a changed payout if merging wrote into the design row's own
  // tokens. Both rounds must end with one token of 1 + 1 + 1 = 3.
  for (int opening = 0; opening < 2; ++opening) {
    auto all = OstrandML::Make("[]");
    for (int i = 0; i < 3; ++i) all->merge(*payout());
    ASSERT_EQ(all->tokens().size(), 1u);
    EXPECT_EQ(all->target(), 3);
  }
  EXPECT_EQ(payout()->target(), 1);

  // Tokens are added up only if they agree in cell, operator and owner: 5 + 7 = 12. The "+="
  // token, the one for user 2 and the new row stay apart. The row counts as 1, so the whole target
  // is 12 + 1 + 2 + 1 = 16.
  auto mixed = OstrandML::Make(coins("5"));
  mixed->merge(*OstrandML::Make(coins("7")));
  mixed->merge(*OstrandML::Make(coins("1", "+=")));
  mixed->merge(*OstrandML::Make(coins("2"), 1, server.get(2, "user")));
  mixed->merge(*OstrandML::Make(R"([{"type":"row","rowSet":"spells","data":{"type":3}}])"));
  EXPECT_EQ(mixed->tokens().size(), 4u);
  EXPECT_EQ(mixed->tokens()[0]->target(), 12);
  EXPECT_EQ(mixed->target(), 16);
}

TEST_F(ExpressionsTest, KnowsWhatBuyingWouldSolve) {
  auto cost = OstrandML::Make(coins("10"));
  purse()->set("amount", 4);
  // 4 in the purse and 6 bought make the 10 needed; with 5 it would be 9. An empty offer counts as
  // solving it, whatever is missing.
  EXPECT_TRUE(cost->wouldBeResolvedBy(*OstrandML::Make(coins("6"))));
  EXPECT_FALSE(cost->wouldBeResolvedBy(*OstrandML::Make(coins("5"))));
  EXPECT_TRUE(cost->wouldBeResolvedBy(*OstrandML::Make("[]")));
}

TEST_F(ExpressionsTest, EventsTellOfEveryChangeOrNowAndThen) {
  auto goal = OstrandML::Make(coins("10"));
  int heard = 0;
  double last = 0;
  auto subscription = goal->onProgress.add([&](OstrandML& now) {
    ++heard;
    last = now.progress();
  });
  purse()->set("amount", 1);
  EXPECT_EQ(heard, 0);
  // Subscribing alone is not enough: the expression follows its rows from this call until
  // dispose().
  goal->activateEvents();
  for (int i = 2; i < 5; ++i) purse()->set("amount", i);
  EXPECT_EQ(heard, 3);
  goal->dispose();
  purse()->set("amount", 6);
  EXPECT_EQ(heard, 3);

  goal = OstrandML::Make(coins("10"));
  subscription = goal->onProgress.add([&](OstrandML& now) {
    ++heard;
    last = now.progress();
  });
  // With an interval the first change is told at once. Those that follow within it are gathered
  // into one notice at its end, which shows the latest value: 10 is heard directly, 11 and 12
  // together as 12.
  goal->activateEvents(30);
  heard = 0;
  for (int i = 10; i < 13; ++i) purse()->set("amount", i);
  EXPECT_EQ(heard, 1);
  stage.run(31);
  EXPECT_EQ(heard, 2);
  EXPECT_EQ(last, 12);
  stage.run(31);  // nothing happened: it listens again
  EXPECT_EQ(heard, 2);
  purse()->set("amount", 20);
  EXPECT_EQ(heard, 3);
}

TEST_F(ExpressionsTest, AGoalHearsOfItsFirstValueAfterAFullRefresh) {
  auto goal = OstrandML::Make(coins("10"));
  goal->activateEvents();
  double last = 0;
  goal->onProgress.listen(nullptr, [&](OstrandML& now) { last = now.progress(); });
  auto reply = [](const char* text) { OstrandAuthorityServer::Apply(Json::Read(text)->map()); };
  // The refresh comes in a reply of its own, with no rows. The purse's row arrives with the second
  // reply, after the goal began to listen, and must still reach it.
  reply(R"({"rowSets": [["user", 1, "currencies"]]})");
  reply(
      R"({"ins": [{"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "currencies", "key": "4"},
                     "data": {"type": 4, "amount": 12}}]})");
  EXPECT_EQ(last, 12);
}

TEST_F(ExpressionsTest, AListenerMayLetGoOfTheExpression) {
  auto goal = OstrandML::Make(coins("10"));
  goal->activateEvents(5);
  // The listener drops the last reference while the event is still being sent. Running past the
  // interval of 5 then shows that nothing left waiting stumbles over the missing goal.
  goal->onProgress.listen(nullptr, [&](OstrandML&) { goal = nullptr; });
  purse()->set("amount", 10);
  EXPECT_EQ(goal, nullptr);
  stage.run(6);
}

// What a trigger makes.
class Prize : public Component, public OstrandMLTriggerable::IOstrandMLTriggerable {
  DESCRIBED(Prize, Component)
 public:
  void make(Held<TypeRow> typeRow) override { made += typeRow->getString("name") + " "; }
  // Static, because the template makes the components and the test has no pointer to them. Names
  // pile up here until made() takes them.
  static inline std::string made;
};
void Prize::describe(Class<Prize>&) {}

TEST_F(ExpressionsTest, EachConditionTriggersOncePerPlayer) {
  Map prizes;
  // The ids are the goals plus one, so goals 0, 5 and 9 belong to prize1, prize6 and prize10.
  for (int goal : {0, 5, 9}) {
    std::string id = std::to_string(goal + 1);
    prizes.set(id, Map{{"name", "prize" + id}, {"goal", *Json::Read(coins(std::to_string(goal)))}});
  }
  TypeSelect::Register(std::make_shared<TypeTable>("prizes", prizes));
  auto watch = Template::FromJson(
      *Json::Read(R"({"name": "watch", "components": [{"type": "OstrandMLTriggerable",
      "_typeTableName": "prizes", "_ostrandMLColumn": "goal", "_rowSetName": "friends",
      "_template": {"name": "prize", "components": [{"type": "Prize"}]}}]})"),
      "watch");
  auto made = [] { return std::exchange(Prize::made, ""); };
  // The goal of 0 is met from the start, so prize1 comes without any change to the purse.
  Node* first = watch->make(&stage.canvas());
  EXPECT_EQ(made(), "prize1 ");
  purse()->set("amount", 6);
  purse()->set("amount", 7);
  EXPECT_EQ(made(), "prize6 ");
  // Nobody watches while the amount reaches 9. The second watcher makes up for prize10 but does
  // not repeat the first two, as what was triggered is kept with the player and not in the
  // component.
  destroy(first);
  stage.frame();
  purse()->set("amount", 9);
  EXPECT_EQ(made(), "");
  watch->make(&stage.canvas());
  EXPECT_EQ(made(), "prize10 ");
}

TEST_F(ExpressionsTest, JsonTreesKnowTheirPlace) {
  purse()->set("amount", 9);
  auto tree = OstrandJSON::Make(
      R"([1, {"a": 2, "now": {"$oml": )" + Json::Quoted(coins("1")) + "}}]", Game::Me.get());
  auto a = (*(*tree)[1])["a"];
  EXPECT_EQ(a->value(), 2);
  // Indexing a plain value gives back the value itself.
  EXPECT_EQ((*a)["anything"], a);
  EXPECT_EQ(a->getValueInParent("now")->value(), 9);
  // The search climbs: the map around "a" has no 0, so the list above answers with its first
  // element. A name found at no level gives null.
  EXPECT_EQ(a->getValueInParent(0)->value(), 1);
  EXPECT_EQ(a->getValueInParent("b"), nullptr);
  // A list takes a number as its index; the text "1" is refused.
  EXPECT_THROW(tree->setAtIndex(5, "1"), std::runtime_error);
  tree->setAtIndex(5, 0);
  EXPECT_EQ(a->getValueInParent(0)->value(), 5);
}
}  // namespace
