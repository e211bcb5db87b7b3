/*
 * Exercises the life of nodes and components: creation from JSON templates, showing and hiding,
 * copying, searching, destruction and the placing of rectangles. Components write what happens to
 * them into one shared string, which the tests empty between steps to compare just the latest
 * events. Much of the work is deferred, so a change is often followed by a frame, with checks of
 * what happened at once and what waited.
 */
#include "base/Json.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "support/Stage.h"

namespace {
std::string steps;

// Reports each step of its life under the name its node has at that moment, so renaming a node
// changes the later reports.
class Speaker : public Component {
  DESCRIBED(Speaker, Component)
 public:
  void create() override { say("create"); }
  void shown() override { say("shown"); }
  void start() override { say("start"); }
  void frame() override { say("frame"); }
  void hidden() override { say("hidden"); }
  void destroyed() override { say("destroyed"); }
  void say(std::string what) { steps += node().name + ":" + what + " "; }
  void repeat(std::string what, int times) {
    while (times-- > 0) say(what);
  }
  Event<int> onCall;
  Ref<Speaker> friendly;
  Colour colour;
  std::vector<int> numbers;
};
void Speaker::describe(Class<Speaker>& c) {
  // The JSON uses these names: fields beside the component's type, operations and events in the
  // "on" section.
  c.field("friendly", &Speaker::friendly).field("numbers", &Speaker::numbers);
  c.operation("repeat", &Speaker::repeat).event("onCall", &Speaker::onCall);
}

class Mover : public Component {
  DESCRIBED(Mover, Component)
 public:
  void create() override { node().toLast(); }
};
void Mover::describe(Class<Mover>&) {}

class Rescuer : public Component {
  DESCRIBED(Rescuer, Component)
 public:
  void destroyed() override { node().detachChildren(); }
};
void Rescuer::describe(Class<Rescuer>&) {}

// Hands over the report and empties it, so each expectation covers just the events since the
// previous call.
std::string take() { return std::exchange(steps, ""); }

std::shared_ptr<Template> fromJson(const char* text) {
  return Template::FromJson(*Json::Read(text), "test");
}

TEST(SceneTest, ComponentsLiveInOrder) {
  Stage stage;
  take();
  auto view = fromJson(R"({"name": "a", "components": [{"type": "Speaker"}], "children": [
      {"name": "b", "hidden": true, "components": [{"type": "Speaker"}]},
      {"name": "c", "components": [{"type": "Speaker"}]}]})");
  Node* a = view->make();
  // The root made from a template gets the suffix; b and c keep their names.
  EXPECT_EQ(a->name, "a(Clone)");
  a->name = "a";
  EXPECT_EQ(take(), "a(Clone):create a(Clone):shown c:create c:shown ");
  stage.frame();
  EXPECT_EQ(take(), "a:start c:start a:frame c:frame ");
  a->find("b")->show();
  EXPECT_EQ(take(), "b:create b:shown ");
  a->hide();
  EXPECT_EQ(take(), "a:hidden b:hidden c:hidden ");
  stage.frame();
  EXPECT_EQ(take(), "");  // b waits with its start until it is shown
  a->show();
  take();
  Ref<Node> b = a->find("b");
  destroy(a);
  // Destroying marks the nodes, children included; they stay shown and referable until the next
  // frame.
  EXPECT_TRUE(b && b->dying() && a->shown());
  stage.frame();
  EXPECT_EQ(take(), "a:hidden a:destroyed b:hidden b:destroyed c:hidden c:destroyed ");
  EXPECT_FALSE(b);
  EXPECT_THROW(b->show(), DeadReference);
}

TEST(SceneTest, WhatIsHiddenWaits) {
  Stage stage;
  Node& holder = Node::Make("holder");
  holder.hide();
  Node& never = Node::Make("never", &holder);
  never.add<Speaker>();
  Node& later = Node::Make("later", &holder);
  later.add<Speaker>();
  take();
  stage.frame();
  destroy(never);
  stage.frame();
  EXPECT_EQ(take(), "");
  holder.show();
  // Showing the holder has created the component at once. Hidden again before the frame, it keeps
  // its start pending until it is next shown, and create is not repeated.
  later.hide();
  stage.frame();
  EXPECT_EQ(take(), "later:create later:shown later:hidden ");
  later.show();
  stage.frame();
  EXPECT_EQ(take(), "later:shown later:start later:frame ");
}

TEST(SceneTest, CopiesPointIntoThemselvesAndKeepTheirBoundEvents) {
  Stage stage;
  Node* a =
      fromJson(
          R"json({"name": "a", "components": [{"type": "Speaker", "friendly": "@b", "numbers": [1, 2]}],
      "on": {"onCall": ["Speaker.repeat(\"hello\", 2)"]}, "children": [
      {"name": "b", "components": [{"type": "Speaker", "friendly": "@"}]}]})json")
          ->make();
  // References inside the copied tree have to lead to the copy's own parts: "@b" to its child b,
  // and the bare "@" in b to its root.
  Node* copy = a->copy();
  auto* speaker = copy->get<Speaker>();
  EXPECT_EQ(speaker->friendly, copy->find("b")->get<Speaker>());
  EXPECT_EQ(speaker->friendly->friendly, speaker);
  EXPECT_EQ(speaker->numbers, (std::vector{1, 2}));
  take();
  // The 3 of the event does not reach the operation: the binding brings its own arguments, "hello"
  // and 2, hence two reports.
  speaker->onCall(3);
  EXPECT_EQ(take(), "a(Clone)(Clone):hello a(Clone)(Clone):hello ");
}

TEST(SceneTest, ChildrenMayMoveWhileTheyAreCreated) {
  Stage stage;
  Node* parent =
      fromJson(R"({"name": "p", "children": [{"name": "a", "components": [{"type": "Mover"}]},
      {"name": "b", "components": [{"type": "Speaker"}]}, {"name": "c", "components": [{"type": "Speaker"}]}]})")
          ->make();
  // Moving a to the end turns a, b, c into b, c, a during creation. Plain counting by index would
  // go on from 0 to 1 and pass over b.
  EXPECT_TRUE(parent->find("b")->shown() && parent->find("c")->shown());
  EXPECT_EQ(parent->child(2)->name, "a");
}

TEST(SceneTest, CopiesWithoutAComponentKeepTheEventsOfTheOthers) {
  Stage stage;
  Node* a = fromJson(R"json({"name": "a", "components": [{"type": "Mover"}, {"type": "Speaker"}],
      "on": {"onCall": "Speaker.repeat(\"hello\", 1)"}})json")
                ->make();
  // The early copy is taken while the Mover is only marked, the late one after it has gone. By
  // then the Speaker has moved from second place to first, so a binding kept by the old position
  // would miss it.
  destroy(a->get<Mover>());
  Node* early = a->copy();
  stage.frame();
  Node* late = a->copy();
  for (Node* copy : {early, late}) {
    take();
    copy->get<Speaker>()->onCall(1);
    EXPECT_EQ(take(), "a(Clone)(Clone):hello ");
  }
}

TEST(SceneTest, ParentsGoBeforeTheirChildren) {
  Stage stage;
  Node* a = fromJson(R"({"name": "a", "components": [{"type": "Speaker"}], "children": [
      {"name": "b", "components": [{"type": "Speaker"}]}]})")
                ->make();
  a->name = "a";
  stage.frame();
  // Although b is destroyed first, the reports go from parent to child.
  destroy(a->find("b"));
  destroy(a);
  take();
  stage.frame();
  EXPECT_EQ(take(), "a:hidden a:destroyed b:hidden b:destroyed ");
}

TEST(SceneTest, WhatIsMovedOutOfADestroyedNodeLivesOn) {
  Stage stage;
  Node* a = fromJson(R"({"name": "a", "components": [{"type": "Rescuer"}], "children": [
      {"name": "b", "components": [{"type": "Speaker"}]}]})")
                ->make();
  // Detached in time, b is neither hidden nor destroyed and begins its ordinary life.
  destroy(a);
  take();
  stage.frame(2);
  EXPECT_EQ(take(), "b:start b:frame ");
}

TEST(SceneTest, TimersOfAFrameWaitForTheNext) {
  Stage stage;
  int runs = 0;
  // Timers run after this stage of the same frame, so a delay of zero would be over at once if new
  // timers did not wait.
  auto subscription =
      App::EachFrame(FrameStage::Frame).add([&] { Timer::After(nullptr, 0, [&] { ++runs; }); });
  stage.frame();
  EXPECT_EQ(runs, 0);
  stage.frame();
  EXPECT_EQ(runs, 1);
}

TEST(SceneTest, SearchesSeeWhatIsShown) {
  Stage stage;
  Node* a =
      fromJson(
          R"({"name": "a", "children": [{"name": "b", "hidden": true, "children": [{"name": "c"}]},
      {"name": "b", "children": [{"name": "c"}]}]})")
          ->make();
  // The hidden b is passed over although it comes first. A search from a node, as in the last
  // check, sees hidden nodes too and takes the first match.
  EXPECT_EQ(Scene::Find("b/c"), a->child(1)->child(0));
  a->child(1)->hide();
  EXPECT_FALSE(Scene::Find("b/c"));
  EXPECT_FALSE(Scene::Find("a(Clone)/b"));
  EXPECT_EQ(a->find("b/c"), a->child(0)->child(0));
}

TEST(SceneTest, QueueRunsWhatWasThereWhenTheFrameBegan) {
  Stage stage;
  int runs = 0;
  // Puts itself back into the queue on each run. If the queue also took in what is added while it
  // runs, the first frame would not end.
  std::function<void()> again = [&] {
    ++runs;
    nextFrame(again);
  };
  nextFrame(again);
  stage.frame(3);
  EXPECT_EQ(runs, 3);
  stage.expectError("stumbled");
  // One call of `again` is still waiting and brings runs to 4; then the throw ends the queue's
  // work for this frame.
  nextFrame([] { throw std::runtime_error("stumbled"); });
  nextFrame([&] { runs = 100; });
  stage.frame();
  EXPECT_EQ(runs, 4);  // the rest waits
  stage.frame();
  // Both the setting to 100 and another `again` are due by now, and their order is left open.
  EXPECT_GE(runs, 100);
}

TEST(SceneTest, ElementsFollowTheirAnchors) {
  Stage stage;
  Node* panel = fromJson(R"({"name": "panel", "rect": {"size": [400, 200]}, "children": [
      {"name": "fill", "rect": {"anchors": [0, 0, 1, 1], "size": [-20, -40]}},
      {"name": "corner", "rect": {"anchors": [1, 1, 1, 1], "pivot": [1, 1], "at": [-10, -10], "size": [50, 30]}}]})")
                    ->make();
  Node* fill = panel->find("fill");
  Node* corner = panel->find("corner");
  // Anchors from 0 to 1 span the panel, and size is added to that span: 400 - 20 = 380 and 200 -
  // 40 = 160.
  EXPECT_EQ(fill->rect().size(), (Vector{380, 160}));
  // The panel is centred on the origin, so its upper right corner is at (200, 100), and the pivot
  // lies 10 inside it.
  EXPECT_EQ(corner->worldPosition(), (Vector{190, 90}));
  panel->setSizeDelta({600, 200});
  EXPECT_EQ(fill->rect().size(), (Vector{580, 160}));
  EXPECT_EQ(corner->worldPosition(), (Vector{290, 90}));
  corner->setWorldPosition({0, 0});
  EXPECT_EQ(corner->anchored(), (Vector{-300, -100}));
  panel->setScale(2);
  corner->setParent(nullptr, Keep::World);
  // Without its parent the node has to carry the scale of 2 itself to look the same.
  EXPECT_EQ(corner->scale(), (Vector{2, 2, 2}));
  EXPECT_EQ(corner->worldPosition(), (Vector{0, 0}));
}

TEST(SceneTest, ElementsKeepTheirPlaceAsSeen) {
  Stage stage;
  Node* view = fromJson(R"({"rect": {"size": [800, 600]}, "children": [
      {"name": "from", "rect": {"size": [300, 200], "at": [10, 20]}, "place": {"angles": [0, 0, 30], "scale": 2},
       "children": [{"name": "card", "rect": {"anchors": [0, 0.5, 1, 0.5], "at": [5, 6], "size": [-20, 30]}}]},
      {"name": "to", "rect": {"anchors": [0, 0, 1, 1], "pivot": [0.2, 0.7], "size": [-50, -50]}}]})")
                   ->make();
  // The old parent is turned and scaled, the new one has another pivot and size, and the card's
  // anchors stretch; comparing corners catches errors in place, turn and size alike.
  Node* card = view->find("from/card");
  const auto before = card->corners();
  card->setParent(view->find("to"), Keep::World);
  for (size_t i = 0; i < 4; ++i) EXPECT_LT(distance(before[i], card->corners()[i]), 0.01f);
}

TEST(SceneTest, ChildrenAreNamedLikeWhatTheyUse) {
  Stage stage;
  Node* row =
      fromJson(
          R"({"name": "row", "children": [{"use": "parts/inset"}, {"name": "mine", "use": "parts/inset"}]})")
          ->make();
  EXPECT_EQ(row->child(0)->name, "inset");
  EXPECT_EQ(row->child(1)->name, "mine");
}

TEST(SceneTest, MistakesInTemplatesNameTheNearestThing) {
  Stage stage;
  // Each case holds a template with a mistake and a piece of the message it must raise. For a
  // misspelt name that piece is the closest known one.
  struct {
    const char* json;
    const char* says;
  } cases[] = {
      {R"({"components": [{"type": "Speeker"}]})", "nearest: Speaker"},
      {R"({"components": [{"type": "Speaker", "frendly": "@"}]})", "nearest: friendly"},
      {R"({"components": [{"type": "Speaker", "friendly": "@nobody"}]})", "nobody"},
      {R"({"components": [{"type": "Speaker", "numbers": ["x"]}]})", "Int32[]"},
      {R"({"chidren": []})", "nearest: children"},
      {R"({"components": [{"type": "Speaker"}], "on": {"onCall": "Speaker.repaet"}})",
       "nearest: repeat"},
      {R"({"components": [{"type": "Speaker"}], "on": {"onCal": "Speaker.repeat"}})",
       "nearest: onCall"},
      {R"({"rect": {"szie": [1, 2]}})", "nearest: size"},
      {R"({"place": {"postion": [1, 2, 3]}})", "nearest: position"},
      {R"({"use": "parts/row", "children": {"bdoy": {"rect": {"at": [1, 2]}}}})", "nearest: body"},
      {R"({"use": "parts/dialgo"})", "nearest: parts/dialog"},
      {R"({"components": [{"type": "ToggleStateButton", "_stateObjects": ["@StateOn"]}],
           "children": [{"name": "StateOn"}, {"name": "StateOff"}]})",
       "StateOff: it is a state of ToggleStateButton"},
      {R"({"use": "parts/inset", "bind": {"spirte": "inset_lake"}})", "nearest: sprite"},
      {R"({"name": "buy", "bind": {"text": "25"}})", "\"buy\" uses nothing"},
  };
  for (const auto& each : cases) {
    try {
      fromJson(each.json);
      ADD_FAILURE() << each.json;
    } catch (const std::runtime_error& error) {
      EXPECT_NE(std::string(error.what()).find(each.says), std::string::npos) << error.what();
    }
  }
}
}  // namespace
