/*
 * Checks bars and counters that show progress, with views built from small JSON templates and
 * values read back from their labels, images and groups. The leveling bar gets its experience
 * directly and takes its levels from a registered table. The expression bars instead watch a cell
 * of a user's currency row, so their tests change the row and let frames pass before looking. The
 * last tests load gallery templates, whose list items take their scale from their place in the
 * list.
 */
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandObject.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingLevelingBar.h"
#include "support/Stage.h"

namespace {

using Names = std::vector<std::string>;

// Base of the fixtures here. The stage is a member, so each test gets a fresh one and it exists
// before a view is made.
struct BarsTest : testing::Test {
  Stage stage;

  // Builds a node from a JSON template. The results are dereferenced unchecked, so the text must
  // be valid JSON.
  static Node& make(const std::string& json) {
    return *Template::FromJson(*Json::Read(json), "test")->make();
  }
};

struct LevelingBarTest : BarsTest {
  Node* view = nullptr;
  PolishingLevelingBar* bar = nullptr;

  // Three levels that start at 0, 100 and 250 experience. Level 2 therefore spans 150 points, and
  // level 3 has no next level to fill towards. The table must be registered before a bar looks it
  // up by name.
  void SetUp() override {
    TypeSelect::Register(
        std::make_shared<TypeTable>("levels", *Json::Read(R"({"1": {"id": 1, "xp": 0},
        "2": {"id": 2, "xp": 100}, "3": {"id": 3, "xp": 250}})")));
  }
  // Sets view and bar, which are null until then, so a test calls this before it uses fill(),
  // text() or levels(). The names behind "@" refer to the children of the same template. This make
  // hides the one of the base class, hence the qualified call.
  void make(const std::string& display = "Detailed") {
    view = &BarsTest::make(
        R"({"name": "view", "rect": {}, "components": [{"type": "PolishingLevelingBar",
        "_typeTableName": "levels", "_typeTableXPColumn": "xp", "_foreground": "@bar", "_internalTextPro": "@text",
        "_levelTextPro": "@level", "_internalDisplay": ")" +
        display + R"("}], "children": [
        {"name": "bar", "rect": {}, "components": [{"type": "Image", "kind": "FromLeft"}]},
        {"name": "text", "rect": {}, "components": [{"type": "Text"}]},
        {"name": "level", "rect": {}, "components": [{"type": "Text"}]}]})");
    bar = view->get<PolishingLevelingBar>();
  }
  float fill() { return view->find("bar")->get<Image>()->fill(); }
  std::string text(const char* path) { return view->find(path)->get<Text>()->text(); }
  // The levels that are shown one after the other.
  Names levels(float seconds) {
    // Steps frame by frame at 60 per second, so 0.45 seconds are 27 frames. A level is noted only
    // when it differs from the last one noted, and the list starts anew in each call, so the level
    // current at the start appears again.
    Names seen;
    for (int i = 0; i < seconds * 60; ++i) {
      stage.frame();
      if (seen.empty() || seen.back() != text("level")) seen.push_back(text("level"));
    }
    return seen;
  }
};

TEST_F(LevelingBarTest, ShowsTheLevelAndTheWayToTheNext) {
  // The fill counts within the level while the text shows the total. With 175 points it is (175 -
  // 100) / (250 - 100) = 0.5, next to "175/250". Currency reads the same numbers as hundredths,
  // hence "$1.75/$2.50". On the last level the goal is left out and the bar stays full, however
  // far the points go.
  const struct {
    const char* display;
    int xp;
    const char *level, *text;
    float fill;
  } cases[] = {{"Detailed", 175, "2", "175/250", 0.5f}, {"Detailed", 0, "1", "0/100", 0},
               {"Detailed", 300, "3", "300", 1},        {"Percent", 175, "2", "50.00%", 0.5f},
               {"Percent", 300, "3", "100%", 1},        {"Currency", 175, "2", "$1.75/$2.50", 0.5f},
               {"Currency", 1999, "3", "$19.99", 1}};
  for (const auto& each : cases) {
    make(each.display);
    bar->setXP(each.xp);
    EXPECT_EQ(text("level"), each.level);
    EXPECT_EQ(text("text"), each.text);
    EXPECT_EQ(fill(), each.fill) << each.text;
  }
}

TEST_F(LevelingBarTest, FillsOncePerLevel) {
  make();
  bar->setXP(50);
  bar->tweenTo(300);
  // From 50 to 300 the bar crosses two thresholds. It must first fill up level 1, which is nearly
  // done after 27 frames, instead of sliding straight to its final state.
  EXPECT_EQ(levels(0.45f), Names{"1"});
  EXPECT_GT(fill(), 0.9f);
  EXPECT_EQ(levels(0.2f), (Names{"1", "2"}));
  // The fill started again from empty with level 2, so it is well below the 0.9 it had just
  // passed.
  EXPECT_LT(fill(), 0.7f);
  EXPECT_EQ(levels(0.8f), (Names{"2", "3"}));
  EXPECT_EQ(fill(), 1);
  levels(0.2f);
  EXPECT_EQ(text("text"), "300");
  // On the way down the levels are passed one by one as well, in reverse order.
  bar->tweenTo(20);
  EXPECT_EQ(levels(2), (Names{"3", "2", "1"}));
  EXPECT_EQ(text("text"), "20/100");
}

TEST_F(LevelingBarTest, MoreExperienceOnTheWayGoesOnFromThere) {
  make();
  bar->setXP(50);
  bar->tweenTo(120);
  levels(0.2f);
  const float before = fill();
  EXPECT_GT(before, 0.6f);
  // The new goal arrives while the bar is still moving towards 120. The fill must stay where it is
  // at that moment, neither falling back to the start at 50 nor jumping to 120.
  bar->tweenTo(260);
  EXPECT_NEAR(fill(), before, 0.01f);
  EXPECT_EQ(levels(3), (Names{"1", "2", "3"}));
  EXPECT_EQ(text("text"), "260");
  EXPECT_EQ(fill(), 1);
}

// Fixture for bars fed by an expression. It keeps the currency row, so that a test can change the
// amount the expression reads.
struct ExpressionBarsTest : BarsTest {
  Held<OstrandRow> coins;

  // The user is made by the server and then put into Game::Me, since the templates name no user of
  // their own. The row is created with key 1, which the expression refers to as rowKey "1".
  void SetUp() override {
    auto& server = OstrandAuthorityServer::Singleton();
    server.addDef("user", Json::Read(R"({"currencies": ["id"]})")->map());
    Held<OstrandObject> user = server.get(7, "user");
    Game::Me = Held<User>(std::dynamic_pointer_cast<User>(user));
    coins = user->getRowSet("currencies").create(Map{{"amount", 0}}, 1);
  }
  // Writes an expression with a single condition, that the amount is at least the target.
  // expression(40) is met from 40 on.
  static std::string expression(int target) {
    return R"([{"type": "cell", "rowSet": "currencies", "rowKey": "1", "column": "amount", "operator": ">=", "target": )" +
           std::to_string(target) + "}]";
  }
};

TEST_F(ExpressionBarsTest, TheBarTellsWhenItsGoalIsReached) {
  Node& view = make(
      R"({"rect": {}, "components": [{"type": "PolishingMLBar", "_omlString": )" + expression(40) +
      R"(, "_foreground": "@bar", "_text": "@text", "_stateObjects": ["@StateFull", "@StateNotFull"]}],
      "children": [{"name": "bar", "rect": {}, "components": [{"type": "Image", "kind": "FromLeft"}]},
        {"name": "text", "rect": {}, "components": [{"type": "Text"}]}, {"name": "StateFull"}, {"name": "StateNotFull"}]})");
  // The text may pass the goal but the fill may not: 60 of 40 gives "60/40" and a fill of 1. The
  // step back to 20 shows that the full state is taken away again.
  const struct {
    int amount;
    const char* text;
    float fill;
    bool full;
  } steps[] = {{10, "10/40", 0.25f, false},
               {40, "40/40", 1, true},
               {60, "60/40", 1, true},
               {20, "20/40", 0.5f, false}};
  for (const auto& each : steps) {
    coins->set("amount", each.amount);
    stage.run(0.3f);
    EXPECT_EQ(view.find("text")->get<Text>()->text(), each.text);
    EXPECT_EQ(view.find("bar")->get<Image>()->fill(), each.fill) << each.text;
    EXPECT_EQ(view.find("StateFull")->shown(), each.full) << each.text;
    EXPECT_EQ(view.find("StateNotFull")->shown(), !each.full) << each.text;
  }
}

TEST_F(ExpressionBarsTest, TheCounterHidesWhileItIsZero) {
  // The counter gets its expression as a JSON string, so the text passes through Json::Write,
  // which adds the quotes and escapes those inside. The bar above has the same text pasted in as a
  // plain array.
  Value oml = expression(1);
  Node& view = make(
      R"({"rect": {}, "components": [{"type": "Group"}, {"type": "PolishingMLCounter", "oml": )" +
      Json::Write(oml) + R"(, "_container": "@", "_text": "@text"}],
      "children": [{"name": "text", "rect": {}, "components": [{"type": "Text"}, {"type": "PolishingTextTween"}]}]})");
  // Zero comes before and after a positive amount, so hiding is checked both at the start and as a
  // return. The alpha is compared with a bool, that is with 1 or 0.
  for (int amount : {0, 5, 0}) {
    coins->set("amount", amount);
    stage.run(0.3f);
    EXPECT_EQ(view.get<Group>()->alpha, amount > 0) << amount;
    EXPECT_EQ(view.find("text")->get<Text>()->text(), std::to_string(amount));
  }
}

TEST_F(BarsTest, ItemsGrowTowardsTheMiddleOfTheirList) {
  Resources::Get<Template>("gallery/progress")->make(&stage.canvas());
  stage.frame(2);
  Node& leagues = stage.node("leagues/content");
  auto scale = [&](size_t item) { return leagues.child(item)->find("body")->scale().x; };
  // The item in the middle has full size, and one far from it shrinks to 0.7. At half the distance
  // three quarters of the difference are left, which makes 0.7 + 0.225 = 0.925.
  EXPECT_NEAR(scale(0), 1, 0.001f);
  // Half way to where the list has no influence any more.
  EXPECT_NEAR(scale(1), 0.7f + 0.3f * 0.75f, 0.001f);
  EXPECT_NEAR(scale(4), 0.7f, 0.001f);
  // Moves the content to the left until the second item has taken the middle.
  leagues.setAnchored(leagues.anchored() - Vector{276, 0});
  stage.frame();
  EXPECT_NEAR(scale(1), 1, 0.001f);
}

TEST_F(BarsTest, AnItemOutsideAnyListIsReported) {
  // The error is announced before the item is made, as it is reported during the frames that
  // follow.
  stage.expectError("is in no item of a list");
  Resources::Get<Template>("parts/carouselItem")->make(&stage.canvas());
  stage.frame(3);
}

}  // namespace
