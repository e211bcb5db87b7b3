/*
 * Checks two ways of animating a label: a number that counts up to its value, and a text that is
 * typed element by element. Both run on the frames of a stage, so each test sets a value or starts
 * a text, lets a known time pass and reads the label. Much of it is about callbacks: when they
 * run, how often, and what becomes of them if the animation is replaced, ended early or destroyed.
 */
#include "base/Json.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandObject.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "engine/scene/Template.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/counters/Teletype.h"
#include "support/Stage.h"

namespace {

using Mode = PolishingTextTween::AnimationMode;

// Builds a node from a JSON template, which must be valid because the results are dereferenced
// unchecked.
Node& make(std::string json) { return *Template::FromJson(*Json::Read(json), "test")->make(); }

struct CounterTest : testing::Test {
  Stage stage;
  // Puts the given fields right behind the component's type, so they must be empty or begin with a
  // comma. The parent carries a Group, which the counters that hide their panel need. The node
  // owns the component, so the reference is good until that is destroyed.
  PolishingTextTween& counter(std::string fields) {
    return *make(R"({"components": [{"type": "Group"}], "children": [{"name": "number", "rect": {},
        "components": [{"type": "Text"}, {"type": "PolishingTextTween")" +
                 fields + "}]}]}")
                .find("number")
                ->get<PolishingTextTween>();
  }
  static std::string text(const Component& counter) { return counter.node().get<Text>()->text(); }
};

TEST_F(CounterTest, JumpsAtFirstThenCounts) {
  auto& points = counter("");
  stage.frame();
  // The first value has nothing to count from and is shown without any frame passing.
  points.setValue(500);
  EXPECT_EQ(text(points), "500");
  int done = 0;
  points.setValue(1800, Mode::Default, [&] { ++done; });
  stage.run(0.1f);
  // The count is even and takes 0.25 seconds. After 0.1 seconds it has done 0.4 of the way: 500 +
  // 0.4 * 1300 = 1020.
  EXPECT_NEAR(points.value(), 1020, 1);
  stage.run(0.15f);
  EXPECT_EQ(text(points), "1,800");
  EXPECT_EQ(done, 1);
  // Without animation the callback runs inside setValue, before another frame.
  points.setValue(2, Mode::Never, [&] { ++done; });
  EXPECT_EQ(done, 2);
  EXPECT_EQ(text(points), "2");
}

TEST_F(CounterTest, OnlyTheLatestValueIsShown) {
  auto& points = counter("");
  points.setValue(0);
  int done = 0;
  points.setValue(100, Mode::Always, [&] { ++done; });
  stage.run(0.1f);
  // Replaces a count that is still running. The old count may not write its own numbers over the 7
  // later on.
  points.setValue(7, Mode::Never);
  stage.run(0.5f);
  EXPECT_EQ(text(points), "7");
  EXPECT_EQ(done, 1);  // whoever waits for the count goes on
  points.setValue(50, Mode::Always, [&] { ++done; });
  // Destroying the counter drops the callback of its running count, unlike replacing the value
  // above.
  destroy(&points.node());
  stage.run(0.5f);
  EXPECT_EQ(done, 1);
}

// Numbers are rounded to the decimal places, so 998.6 becomes "999", but the brief form cuts off:
// 12480 gives "12.4K" and not 12.5K. The limit of 99 adds its plus sign only above 99. The offset
// of 3 leaves a formatted -1 as it is.
TEST_F(CounterTest, WritesNumbersAsItIsTold) {
  struct {
    std::string fields;
    double value;
    std::string text;
  } cases[] = {{"", 1234.4, "1,234"},
               {R"(, "_prefix": "+", "_suffix": " pts")", 1234, "+1,234 pts"},
               {R"(, "_thousandSeparator": false, "_decimalPlaces": 2)", 1234.5, "1234.50"},
               {R"(, "_numberToHuman": true)", 998.6, "999"},
               {R"(, "_most": 99)", 1234, "99+"},
               {R"(, "_brief": true)", 12480, "12.4K"},
               {R"(, "_most": 99)", 99, "99"},
               {R"(, "_offset": 3)", -1, "-1"}};
  for (const auto& each : cases) EXPECT_EQ(counter(each.fields).format(each.value), each.text);
}

TEST_F(CounterTest, HidesItsPanelWhileItIsZero) {
  auto& points = counter(R"(, "_hideCanvasGroupIfZero": true)");
  auto& panel = *points.node().above<Group>();
  // No value has been set yet, and this already counts as zero.
  stage.frame();
  EXPECT_EQ(panel.alpha, 0);
  points.setValue(5);
  stage.run(0.3f);
  EXPECT_EQ(panel.alpha, 1);
  points.setValue(0, Mode::Never);
  stage.run(0.3f);
  EXPECT_EQ(panel.alpha, 0);

  points.setValue(5, Mode::Never);
  stage.run(0.3f);
  // The value turns to zero while the number itself is hidden. The panel must be gone as soon as
  // the number is shown again, with no frame in between.
  points.node().hide();
  points.setValue(0, Mode::Never);
  stage.run(0.3f);
  points.node().show();
  EXPECT_EQ(panel.alpha, 0);

  // Here the value comes before the first frame. Starting up afterwards must not hide the panel
  // again.
  auto& early = counter(R"(, "_hideCanvasGroupIfZero": true)");
  early.setValue(5);
  stage.run(0.3f);
  EXPECT_EQ(early.node().above<Group>()->alpha, 1);
}

TEST_F(CounterTest, FollowsAnExpression) {
  auto& server = OstrandAuthorityServer::Singleton();
  server.addDef("user", Json::Read(R"({"currencies": ["id"]})")->map());
  Held<OstrandObject> user = server.get(7, "user");
  Held<OstrandRow> coins = user->getRowSet("currencies").create(Map{{"amount", 40}}, 1);
  auto& points = counter("");
  points.setOml(OstrandML::Make(
      R"([{"type": "cell", "rowSet": "currencies", "rowKey": "1", "column": "amount",
      "operator": ">=", "target": 100}])",
      1, user));
  EXPECT_EQ(text(points), "40");
  coins->set("amount", 70);
  stage.run(0.3f);
  EXPECT_EQ(text(points), "70");
  points.omlAutoUpdateOff();  // while rewards fly to it
  coins->set("amount", 90);
  stage.run(0.3f);
  EXPECT_EQ(text(points), "70");
  // The amount does not change any more here, so turning the updates on must itself fetch the 90
  // that was missed.
  points.omlAutoUpdateOn();
  stage.run(0.3f);
  EXPECT_EQ(text(points), "90");
}

// The members are initialised in the order they are declared: the stage first, then the node, then
// the references into it. A played text waits half a second and then shows ten elements per
// second.
struct TeletypeTest : testing::Test {
  Stage stage;
  Node& node =
      make(R"({"rect": {}, "components": [{"type": "Text", "text": "Welcome"}, {"type": "Teletype",
      "charactersPerSecond": 10, "regularPlayDelay": 0.5}]})");
  Teletype& teletype = *node.get<Teletype>();
  Text& label = *node.get<Text>();
};

TEST_F(TeletypeTest, ShowsOneElementAfterTheOther) {
  int done = 0;
  // Eight elements, since the family of five code points counts as one. Typing takes 0.8 seconds
  // after the delay of 0.5.
  teletype.play("Caf\u00e9s \U0001F468\u200D\U0001F469\u200D\U0001F467!", [&] { ++done; });
  EXPECT_EQ(label.text(), "");
  stage.run(0.4f);
  EXPECT_FALSE(teletype.isTyping());
  stage.run(0.1f);
  EXPECT_TRUE(teletype.isTyping());
  // The part not yet typed is in the label already, but fully transparent. In it the accented
  // letter and the family are each replaced by a space, and they appear as themselves when their
  // turn comes.
  EXPECT_EQ(label.text(), "<color=#00000000>Caf s  !</color>");
  stage.run(0.4f);
  EXPECT_EQ(label.text(), "Caf\u00e9<color=#00000000>s  !</color>");
  EXPECT_EQ(done, 0);
  stage.run(0.4f);
  EXPECT_EQ(done, 1);
  EXPECT_FALSE(teletype.isTyping());
  EXPECT_TRUE(
      label.text().starts_with("Caf\u00e9s \U0001F468\u200D\U0001F469\u200D\U0001F467!<color"));
}

TEST_F(TeletypeTest, EndsAtOnceWithoutItsCallback) {
  int done = 0;
  teletype.play("A long story", [&] { ++done; });
  teletype.endNow();  // nothing is typed yet
  // After the delay there is time for about three of the twelve characters, so the full text below
  // comes from ending and not from typing.
  stage.run(0.8f);
  teletype.endNow();
  EXPECT_EQ(label.text(), "A long story");
  // Delay and typing would take 1.7 seconds together. A callback that was still pending would have
  // run by now.
  stage.run(3);
  EXPECT_EQ(done, 0);
  teletype.play("Gone");
  // The node goes while a text is waiting to be typed, and the following frames must get by
  // without it. This comes last because the fixture's references end with the node.
  destroy(node);
  stage.run(1);
}

TEST_F(TeletypeTest, CallsBackOnceAlsoWhenThatFails) {
  int done = 0;
  stage.expectError("a broken view");
  teletype.play("Hi", [&] {
    ++done;
    // The exception must end up as the expected error and not stop the frames. The rest of the two
    // seconds would show a second call.
    throw std::runtime_error("a broken view");
  });
  stage.run(2);
  EXPECT_EQ(done, 1);
}

TEST_F(TeletypeTest, TypesWhatItsLabelHeld) {
  Node& own = make(
      R"({"rect": {}, "components": [{"type": "Text", "text": "Hi"}, {"type": "Teletype", "autoPlay": true,
      "autoPlayDelay": 1}]})");
  // The label is emptied as soon as the node is made, and its text is typed after the delay of one
  // second.
  EXPECT_EQ(own.get<Text>()->text(), "");
  stage.run(1.5f);
  EXPECT_TRUE(own.get<Text>()->text().starts_with("Hi<"));
}

}  // namespace
