// Views that are parked, swapped in, changed by the server, and steps that templates configure.
#include "base/Json.h"
#include "core/actions/ActionSequence.h"
#include "core/assets/FactoryHelpers.h"
#include "core/lists/MonoPoolable.h"
#include "core/lists/MonoPooler.h"
#include "core/widgets/SharedItemSwapper.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "support/Stage.h"

namespace {
// No parent is given, so these views stand outside the stage's canvas.
Node* make(const char* json) { return Template::FromJson(*Json::Read(json), "test")->make(); }

// Gives the tests something to reach by name: one operation, one field and one global function.
// What arrives is kept in public members for the checks.
class SharedSeat : public Component {
  DESCRIBED(SharedSeat, Component)
 public:
  // Adding 1 proves that the argument arrived as a number: "6" and "th" become "7th".
  void make(int number, std::string name) { text = std::to_string(number + 1) + name; }
  static void clear(std::string name) { cleared = name; }
  std::string text;
  int rows = 0;
  // Being static, this outlives a test, so a test that reads it must empty it first.
  static inline std::string cleared;
};
// The strings here are the names that templates use. A member left out, such as text, has no entry
// under which a step could find it.
void SharedSeat::describe(Class<SharedSeat>& c) {
  c.operation("make", &SharedSeat::make)
      .field("rows", &SharedSeat::rows)
      .global("clear", &SharedSeat::clear);
}

TEST(ViewsTest, PooledViewsComeBackInTurn) {
  Stage stage;
  auto get = [] { return MonoPooler::Get("Game"); };  // any template that is there
  Ref<Node> a = get(), b = get();
  EXPECT_EQ(a->get<MonoPoolable>()->poolAge, 0);
  int exits = 0;
  a->get<MonoPoolable>()->onPoolExit.listen(nullptr, [&] { ++exits; });
  MonoPooler::Return(a.get());
  MonoPooler::Return(a.get());  // a second time changes nothing
  MonoPooler::Return(b.get());
  EXPECT_FALSE(a->shown());
  // Both are parked by now, and the one returned first comes out first.
  EXPECT_EQ(get(), a);
  EXPECT_EQ(a->get<MonoPoolable>()->poolAge, 1);
  // Two returns of the same view count as one exit, and its age also rises by just one.
  EXPECT_EQ(exits, 1);
  EXPECT_TRUE(a->shown());
  // b is still parked when it is destroyed, and the next view is asked for before a frame has
  // passed. Handing out b would leave fresh empty after that frame.
  destroy(b);
  Ref<Node> fresh = get();
  stage.frame();
  EXPECT_TRUE(fresh && fresh != a) << "not the one that was about to go";

  Node& stranger = Node::Make("stranger");
  // This node did not come from the pooler, so returning it must not put it under any parent.
  MonoPooler::Return(&stranger);
  EXPECT_FALSE(stranger.parent());
}

TEST(ViewsTest, PlaceholdersGiveWayToTheirViews) {
  Stage stage;
  Node* row = make(R"({"name": "row", "children": [{"name": "a"},
      {"name": "seat", "components": [{"type": "SharedItemSwapper", "_parameters": ["6", "th"],
        "sharedTemplate": {"name": "sharedSeat", "components": [{"type": "SharedSeat"}]}}]},
      {"name": "b", "components": [{"type": "Image"}, {"type": "SharedItemSwapper", "_invokeOn": "Manual",
        "_replacementStrategy": "Child", "sharedTemplate": {"name": "sharedSeat", "components": [{"type": "SharedSeat"}]}}]}]})");
  // The first placeholder needs no call: the frame replaces it with its shared template and passes
  // "6" and "th" to make. The new view takes over index 1, so a and b keep their places.
  stage.frame();
  ASSERT_EQ(row->count(), 3u);
  EXPECT_EQ(row->child(1)->get<SharedSeat>()->text, "7th");
  Node* b = row->child(2);
  // "Manual" waits for this call, whose arguments go to make. With "Child" the new view goes below
  // b, and b itself stays but loses its picture and its swapper by the next frame.
  Node* seat = b->get<SharedItemSwapper>()->run({"1", "nd"});
  stage.frame();
  EXPECT_EQ(seat->parent(), b);
  EXPECT_EQ(seat->get<SharedSeat>()->text, "2nd");
  EXPECT_FALSE(b->get<Image>() || b->get<SharedItemSwapper>());
}

TEST(ViewsTest, TheServerChangesTemplates) {
  Stage stage;
  // A new copy is made at each call, because the test looks at what a template yields after the
  // changes are set.
  auto order = [] { return FactoryHelpers::create("Game")->find("UI Camera")->components()[0]; };
  auto value = [&] { return order()->info().field("order")->get(*order()).toInt().value_or(0); };
  // Changes are nested as template, node, component and field. The order of 8 sits under a node
  // name that does not match and must not reach the camera.
  Value changes = *Json::Read(
      R"({"_version": 1, "game": {}, "Game": {"UI Camera": {"Camera": {"order": 7, "nothing": 1},
      "Sound": {"x": 1}}, "nowhere": {"Camera": {"order": 8}}}})");
  EXPECT_EQ(value(), 2);
  FactoryHelpers::SetTemplateOverrides(changes);
  EXPECT_EQ(value(), 7);
  EXPECT_EQ(FactoryHelpers::create("game")->name, "Game");  // letter case does not matter
  changes.editMap().set("_version", 2);
  FactoryHelpers::SetTemplateOverrides(changes);
  // The same changes under version 2 are not used, and the 7 from version 1 does not linger: the
  // order is back at the template's own 2.
  EXPECT_EQ(value(), 2);
}

TEST(ViewsTest, StepsReachWhatIsDescribed) {
  Stage stage;
  SharedSeat::cleared = "";
  // The steps run in the order of the sequence. The first has no value and hides its target; the
  // others reach the seat by name, with "3" turned into a number for rows.
  Node* view = make(R"({"name": "view", "components": [
      {"type": "ActionSequence", "_playOnStart": true, "sequence": ["@1", "@2", "@3", "@4", "@5"]}],
      "children": [{"name": "seat", "components": [{"type": "SharedSeat"}]},
      {"name": "1", "components": [{"type": "SetObjectValue", "_target": "@5"}]},
      {"name": "2", "components": [{"type": "CallComponentMethod", "_component": "@seat", "_choices": ["make"], "args": [4, "x"]}]},
      {"name": "3", "components": [{"type": "CallStaticMethod", "_className": "SharedSeat", "_choices": ["clear"], "args": ["all"]}]},
      {"name": "4", "components": [{"type": "SetComponentValue", "component": "@seat", "propertyName": "rows", "_value": "3"}]},
      {"name": "5", "components": [{"type": "SetComponentValue", "component": "@seat", "propertyName": "_secret"}]}]})");
  // Announced before the frame that plays the sequence. The name is not among those that describe
  // registers.
  stage.expectError("Count not find property : _secret");
  stage.frame();
  auto* seat = view->below<SharedSeat>();
  EXPECT_FALSE(view->find("5")->shown());
  // make(4, "x") gives "5x", and the static call adds "all".
  EXPECT_EQ(seat->text + SharedSeat::cleared, "5xall");
  EXPECT_EQ(seat->rows, 3);
}
}  // namespace
