/*
 * Sends touches through the stage and checks who gets them: elements by depth, then the world
 * behind them, then parents when a child declines. Witness components write down the events they
 * are offered, and buttons count their clicks in a variable of the test. Further tests cover the
 * finger list that Input keeps from frame to frame, and a scroll view driven by fingers, wheel and
 * code. The stage's middle is {540, 960}, and elements are placed around their parent's centre, so
 * a rect from -50 to 50 lies under it.
 */
#include "engine/ui/Input.h"

#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/system/Device.h"
#include "engine/ui/Button.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Collider.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/TouchEvent.h"
#include "support/Stage.h"

namespace {

// Writes down what it gets, and takes what it is told to.
class Witness : public Component {
  DESCRIBED(Witness, Component)
 public:
  // The default takes all but the last kind. A letter missing here means that the event is
  // declined.
  std::string seen, takes = "DUCbde";
  bool touch(const TouchEvent& event) override {
    // The kind is the index, so the letters must keep the order of the enum.
    char letter = "DUCbdew"[event.kind];
    // Written before the answer, so seen also holds events that were offered and declined.
    seen += letter;
    if (event.dragged) seen += '!';
    return takes.find(letter) != takes.npos;
  }
};
void Witness::describe(Class<Witness>&) {}

Node& element(Node& parent, const char* name, Rect place, bool touchable = true) {
  Node& node = Node::Make(name, &parent);
  node.setSizeDelta(place.size());
  node.setAnchored(place.centre());
  node.add<Image>().touchable = touchable;
  return node;
}

Node& button(Node& parent, const char* name, Rect place, int& taps) {
  // The listener keeps a reference to taps, which therefore has to outlive the node.
  Node& node = element(parent, name, place);
  node.add<Button>().clicked.listen(nullptr, [&taps] { ++taps; });
  return node;
}

}  // namespace

TEST(Touch, GoesToTheTopmostElement) {
  Stage stage;
  int taps = 0;
  button(stage.canvas(), "okay", {-50, -50, 100, 100}, taps);
  stage.frame();
  stage.tap("okay");
  EXPECT_EQ(taps, 1);

  Node& cover = element(stage.canvas(), "cover", {-500, -500, 1000, 1000});
  // The stage itself reports a tap on something covered, so that failure is expected here, and the
  // button must not be clicked.
  EXPECT_NONFATAL_FAILURE(stage.tap("okay"), "cover lies over it");
  EXPECT_EQ(taps, 1);

  struct Case {
    const char* what;
    std::function<void()> change, back;
  };
  auto& image = *cover.get<Image>();
  auto& group = cover.add<Group>();
  // Each change alone makes the cover let touches through; undoing it afterwards keeps the cases
  // apart.
  const Case passing[]{
      {"not touchable", [&] { image.touchable = false; }, [&] { image.touchable = true; }},
      {"hidden", [&] { cover.hide(); }, [&] { cover.show(); }},
      {"lets through", [&] { group.touchable = false; }, [&] { group.touchable = true; }},
      {"turned away",
       [&] {
         cover.setAngles({0, 180, 0});
       },
       [&] { cover.setAngles({}); }},
      {"scale 0", [&] { cover.setScale(0.0f); }, [&] { cover.setScale(1.0f); }},
      {"disabled", [&] { image.enabled = false; }, [&] { image.enabled = true; }},
  };
  for (const Case& one : passing) {
    int before = taps;
    one.change();
    stage.tap("okay");
    EXPECT_EQ(taps, before + 1) << one.what;
    one.back();
  }
  image.setAlpha(0);
  // Mirroring by a negative scale is not the same as turning the element's back, which let touches
  // through above.
  cover.setScale(Vector{-1, 1, 1});
  EXPECT_EQ(Interface::Under({540, 960}).front(), &cover)
      << "clear or mirrored, it still takes touches";
}

TEST(Touch, CanvasesCoverEachOtherByCameraOrderAndAge) {
  Stage stage;
  auto add = [&](const char* name, Canvas::Kind kind, int order) {
    Node& node = Node::Make(name);
    auto& canvas = node.add<Canvas>();
    canvas.kind = kind;
    canvas.camera = Camera::Main();
    canvas.order = order;
    element(node, name, {-50, -50, 100, 100});
  };
  stage.canvas();
  add("pixels", Canvas::Kind::Pixels, 0);
  add("high", Canvas::Kind::Camera, 5);
  add("old", Canvas::Kind::Camera, 1);
  add("young", Canvas::Kind::Camera, 1);
  stage.frame();
  std::string names;
  for (Node* node : Interface::Under({540, 960})) names += node->name + " ";
  // The pixel canvas comes first though its order is 0. Then the higher order wins, and between
  // equals the one made later.
  EXPECT_EQ(names, "pixels high young old ");
}

TEST(Touch, PressesClickWithinReachAndScrollsNeverTap) {
  Stage stage;
  Node& panel = element(stage.canvas(), "panel", {-400, -400, 800, 800});
  auto& outer = panel.add<Witness>();
  auto& inner = element(panel, "inner", {-200, -200, 400, 400}).add<Witness>();
  stage.frame();

  struct Case {
    const char* innerTakes;
    float moved;
    const char *inner, *outer;
  };
  // A move of 9 counts as still and one of 50 as a drag, but a click survives 50 and not 150. In
  // the third case the inner node declines the drag, so the panel gets it and the inner one loses
  // its click. Where one node takes both, it gets the click marked as dragged.
  const Case cases[]{
      {"DUC", 0, "DUC", ""},          // a plain tap
      {"DUC", 9, "DUC", ""},          // a finger is never quite still
      {"DUC", 50, "DbU", "bde"},      // the panel is dragged
      {"DUCbde", 50, "DbdUC!e", ""},  // both on one node
      {"DUCbde", 150, "DbdUe", ""},   // too far for a click
      {"", 0, "D", "DUC"},            // what nobody takes goes on to the parent
  };
  for (const Case& one : cases) {
    outer.seen = inner.seen = "";
    inner.takes = one.innerTakes;
    stage.press(Vector{540, 960});
    if (one.moved > 0) stage.moveTo(Vector{540 + one.moved, 960});
    stage.lift();
    EXPECT_EQ(inner.seen, one.inner) << one.innerTakes << one.moved;
    EXPECT_EQ(outer.seen, one.outer) << one.innerTakes << one.moved;
  }
}

TEST(Touch, ReachesTheWorldWhereNoElementLies) {
  Stage stage;
  Node& far = Node::Make("far");
  far.add<Collider>().size = {4, 4, 0.2f};
  auto& ofFar = far.add<Witness>();
  Node& near = Node::Make("near");
  // The smaller z is nearer to the camera, so this collider covers the middle of the larger one.
  near.setPosition({0, 0, -1});
  near.add<Collider>();
  auto& ofNear = near.add<Witness>();
  stage.canvas();
  stage.frame();
  stage.tap(Stage::pixel({0, 0, 0}));
  EXPECT_EQ(ofNear.seen, "DUC");
  // Moved without a frame in between, so the next tap must already pass it and reach the one
  // behind.
  near.setPosition({5, 0, -1});  // followed at once
  stage.tap(Stage::pixel({0, 0, 0}));
  EXPECT_EQ(ofFar.seen, "DUC");
  element(stage.canvas(), "over", {-50, -50, 100, 100});
  stage.tap(Stage::pixel({0, 0, 0}));
  // Still a single tap: the element keeps the second one from the world.
  EXPECT_EQ(ofFar.seen, "DUC");
}

TEST(Touch, FrozenButtonsTakeTouchesAndDoNothing) {
  Stage stage;
  int taps = 0;
  Node& node = button(stage.canvas(), "okay", {-50, -50, 100, 100}, taps);
  auto& group = stage.canvas().add<Group>();
  stage.frame();
  group.interactable = false;
  // Frozen by a group above it, and further down by its own switch; either is enough.
  stage.tap("okay");
  group.interactable = true;
  node.get<Button>()->setInteractable(false);
  stage.tap("okay");
  EXPECT_EQ(taps, 0);
  // Its own group cuts the button off from the frozen one on the canvas, so it works again.
  node.add<Group>().ignoreAbove = true;
  group.interactable = false;
  node.get<Button>()->setInteractable(true);
  stage.tap("okay");
  EXPECT_EQ(taps, 1);

  Node& toggle = *Resources::Get<Template>("parts/toggle")->make(&stage.canvas());
  toggle.name = "toggle";
  toggle.setAnchored({0, 300});
  toggle.add<Group>().ignoreAbove = true;
  // Frozen comes first because the toggle starts off: the second round switches it on, and its
  // state would then no longer show that a frozen tap did nothing.
  for (bool frozen : {true, false}) {
    toggle.get<Toggle>()->setInteractable(!frozen);
    EXPECT_EQ(toggle.get<Image>()->alpha() < 1, frozen);
    stage.tap("toggle");
    EXPECT_EQ(toggle.get<Toggle>()->on(), !frozen);
  }
}

TEST(Input, ShortTouchesAreSeenForTwoFrames) {
  Stage stage;
  Device::Platform = Device::Kind::Android;
  // Pressed and lifted before a frame passes. The beginning is shown in one frame and the end,
  // with the move from 10 to 12, in the next, so that code looking once a frame sees both.
  Input::Press(3, {10, 20});
  Input::Lift(3, {12, 20});
  stage.frame();
  ASSERT_EQ(Input::Fingers().size(), 1u);
  EXPECT_EQ(Input::Fingers()[0].phase, Finger::Began);
  stage.frame();
  ASSERT_EQ(Input::Fingers().size(), 1u);
  EXPECT_EQ(Input::Fingers()[0].phase, Finger::Ended);
  EXPECT_EQ(Input::Fingers()[0].moved, (Vector{2, 0}));
  stage.frame();
  EXPECT_TRUE(Input::Fingers().empty());
}

// Else the board under a dialog would get the very tap that closed it.
TEST(Input, ATapCountsAsCoveredThoughItTakesAwayWhatItHits) {
  Stage stage;
  int taps = 0;
  Node& dialog = button(stage.canvas(), "dialog", {-50, -50, 100, 100}, taps);
  // A second listener on the same button, which hides the dialog while its click is being handled.
  dialog.get<Button>()->clicked.listen(nullptr, [&] { dialog.hide(); });
  stage.frame();
  stage.tap("dialog");
  EXPECT_FALSE(dialog.shown());
  // The answer holds for the frame of the tap and is fresh in the next.
  EXPECT_TRUE(Interface::Covered());
  stage.frame();
  EXPECT_FALSE(Interface::Covered());
}

TEST(Input, WhatTheSystemTakesForItselfIsNoTap) {
  Stage stage;
  int taps = 0;
  Node& okay = button(stage.canvas(), "okay", {-50, -50, 100, 100}, taps);
  stage.frame();
  stage.press("okay");
  // The press is dropped, so the lift that follows finds nothing to click.
  Input::Cancel();
  EXPECT_FALSE(okay.get<Button>()->pressed());
  stage.lift();
  EXPECT_EQ(taps, 0);
}

TEST(Input, GoesOnAfterALiftThatNeverCame) {
  Stage stage;
  int taps = 0;
  button(stage.canvas(), "okay", {-50, -50, 100, 100}, taps);
  stage.frame();
  stage.press("okay");
  // A second press of the same finger without a lift between them. Afterwards an ordinary tap has
  // to work again; whether the odd pair counts as a click is left open, hence at least 1.
  stage.press("okay");
  stage.lift();
  stage.frame(3);
  stage.tap("okay");
  stage.frame(3);
  EXPECT_GE(taps, 1);
}

TEST(Scroll, FollowsGlidesAndSpringsBack) {
  Stage stage;
  Node& view = element(stage.canvas(), "view", {-200, -200, 400, 400});
  view.add<Crop>();
  Node& content = Node::Make("content", &view);
  content.setAnchors({0, 1}, {1, 1});
  content.setPivot({0.5f, 1});
  // The content is 1000 high in a view of 400 and hangs from its upper edge, so its offset runs
  // from 0 at the top to 600 at the end.
  content.setSizeDelta({0, 1000});
  auto& scroll = view.add<Scroll>();
  scroll.content = content;
  int taps = 0;
  button(content, "entry", {-100, 300, 200, 150}, taps);
  stage.frame();
  EXPECT_FLOAT_EQ(scroll.normalised().y, 1);

  stage.press("entry");
  stage.moveTo(Vector{540, 1100});
  stage.moveTo(Vector{540, 1200});
  const float followed = content.anchored().y;
  // The entry's centre is 375 above the content's, so 125 below its upper edge, which lies at 960
  // + 200: it was pressed at 1035. The content must have moved by the full 1200 - 1035 = 165, with
  // nothing lost to the first step that made it a drag.
  EXPECT_NEAR(followed, 1200 - (960 + 200 - 125), 0.01f) << "it stays under the finger";
  stage.lift();
  EXPECT_EQ(taps, 0);
  stage.run(0.2f);
  EXPECT_GT(content.anchored().y, followed + 20) << "it glides on";

  Node& passing = button(content, "passing", {-200, -500, 400, 1000}, taps);
  // This press catches the content while it glides, so it stops it and does not count as a click
  // on what fills the view.
  stage.press(Vector{540, 960});
  const float held = content.anchored().y;
  stage.run(0.2f);
  stage.lift();
  EXPECT_FLOAT_EQ(content.anchored().y, held) << "a finger holds it";
  EXPECT_EQ(taps, 0) << "and means nothing that passes under it";
  destroy(passing);

  // At the end the offset is 600, which puts the entry at 1035 + 600 = 1635, far above the view's
  // edge at 1160.
  scroll.setNormalised({0, 0});
  stage.tap("entry");
  EXPECT_EQ(taps, 0) << "it is out of sight";

  scroll.setNormalised({0, 1});
  stage.press(Vector{540, 1000});
  // The content is at its top already, so a pull down meets resistance: 200 pixels in all must
  // move it by less than 160.
  stage.moveTo(Vector{540, 900});
  EXPECT_LT(content.anchored().y, -10) << "pulled beyond its end";
  stage.moveTo(Vector{540, 800});
  EXPECT_GT(content.anchored().y, -160) << "which gets harder";
  stage.lift();
  stage.run(0.3f);
  EXPECT_NEAR(content.anchored().y, 0, 0.01f);

  stage.press(Vector{540, 1000});
  stage.moveTo(Vector{540, 900});
  // The lift comes while the view is hidden. If the scroll still believed in the finger, the
  // content would not spring back.
  view.hide();
  stage.lift();
  view.show();
  stage.tap(Vector{540, 800});
  stage.run(0.3f);
  EXPECT_NEAR(content.anchored().y, 0, 0.01f) << "the finger had left it while it was hidden";

  scroll.setNormalised({0, 1});
  Input::Wheel({540, 960}, -1);  // towards the player
  stage.frame();
  EXPECT_GT(content.anchored().y, 0) << "what lies below comes into sight";

  scroll.setNormalised({0, 0.5f});
  for (int finger : {0, 1}) {
    stage.press(Vector{float(440 + 200 * finger), 900}, finger);
    stage.moveTo(Vector{float(440 + 200 * finger), 960}, finger);
  }
  const float under = content.anchored().y;
  // The second finger took over when it was pressed, so moving the first one changes nothing.
  stage.moveTo(Vector{440, 940}, 0);
  stage.frame();
  EXPECT_FLOAT_EQ(content.anchored().y, under) << "it follows one finger";
  for (int finger : {0, 1}) stage.lift(finger);
  // Ends any glide left from the drag before code sets the place.
  scroll.stop();

  // Far past the end at 600, yet not pulled back, as no finger brought it there.
  content.setAnchored({0, 4000});
  stage.run(0.5f);
  EXPECT_FLOAT_EQ(content.anchored().y, 4000) << "code puts it where it likes";

  scroll.setNormalised({0, 0});
  // A change of size is different: with 500 high content in a view of 400 the end is at 100, and
  // the offset of 600 is brought back to it.
  content.setSizeDelta({0, 500});
  stage.run(0.5f);
  EXPECT_NEAR(content.anchored().y, 100, 0.01f) << "what is left of it is still seen";

  // A view of 450 leaves 500 - 450 = 50.
  view.setSizeDelta({400, 450});
  stage.run(0.5f);
  EXPECT_NEAR(content.anchored().y, 50, 0.01f) << "and follows the end of a window that grows";
}
