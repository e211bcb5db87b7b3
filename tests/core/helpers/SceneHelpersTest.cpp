// Finding, measuring and animating what is in the scene; touches outside the controls.
#include "base/Json.h"
#include "core/canvas/AspectRatio.h"
#include "core/canvas/CameraFinder.h"
#include "core/canvas/ImageFullscreener.h"
#include "core/helpers/GeometryHelpers.h"
#include "core/helpers/SceneHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "core/machines/BaseTouchManager.h"
#include "engine/effects/Particles.h"
#include "engine/scene/Template.h"
#include "engine/system/Device.h"
#include "support/Stage.h"

namespace {
// The tree holds two nodes named shop, and just the second has a, b and c below it. A search by
// name therefore has to go on past the first shop when the rest of the path doesn't fit there.
TEST(SceneHelpers, FindByPath) {
  Stage stage;
  Template::FromJson(*Json::Read(R"({"name": "Root", "children": [
    {"name": "shop", "children": [{"name": "empty"}]},
    {"name": "shop", "children": [{"name": "a"}, {"name": "b"}, {"name": "c", "children": [{"name": "coin", "hidden": true}]}]}
  ]})"),
                     "test")
      ->make()
      ->name = "Root";
  struct Case {
    const char *path, *found;
  };
  // Numbers count children from zero: @Root/1/2/coin takes the second shop, then its third child
  // c, then coin by name, although coin is hidden. An index out of range, an unknown root and an
  // empty path find nothing.
  for (const Case& c : {Case{"@Root/1/2/coin", "coin"},
                        {"@Root/1/7", ""},
                        {"@nobody/1", ""},
                        {"?/shop/c/coin", "coin"},
                        {"?/shop/x", ""},
                        {"shop/b", "b"},
                        {"", ""}}) {
    // A missing node is turned into an empty string, so an empty second column in the table means
    // null.
    Ref<Node> found = SceneHelpers::findByPath(c.path);
    EXPECT_EQ(found ? found->name : "", c.found) << c.path;
  }
  EXPECT_EQ(SceneHelpers::FindByName(R"(["coin", "b"])")->name, "b") << "the first one is hidden";
  // A name that begins with a bracket looks like the list of names used above, but it is no valid
  // JSON and must still be found as plain text.
  Node::Make("[odd]");
  EXPECT_EQ(SceneHelpers::FindByName("[odd]")->name, "[odd]");
}

TEST(SceneHelpers, BigScreensAreAboutAsWideAsHigh) {
  Stage stage;
  stage.canvas();
  // The ratios of width to height are about 1.33, 1.78 and 0.46, and just the first counts as big.
  // A wide screen is thus no more a big one than a tall phone is.
  for (auto [width, height, big] :
       {std::tuple{1440, 1080, true}, {1920, 1080, false}, {1080, 2340, false}}) {
    stage.screen(float(width), float(height));
    EXPECT_EQ(SceneHelpers::IsBigScreen(), big) << width;
  }
}

TEST(GeometryHelpers, MeasureWhatIsShown) {
  Stage stage;
  stage.canvas();
  EXPECT_EQ(GeometryHelpers::Bounds(Ref<Node>(Node::Make("empty"))).extents, Vector());
  Node& node = Node::Make("box");
  node.setPosition({3, 0});
  node.add<Collider>().size = {2, 4, 6};
  Node& other = Node::Make("other", &node);
  // The place is relative to the parent: 3 + 4 = 7, so this collider reaches from x 6 to 8.
  // Together with the parent's own 2 to 4 the box spans 2 to 8, while y and z come from the larger
  // parent.
  other.setPosition({4, 0});
  other.add<Collider>().size = {2, 2, 2};
  Box box = GeometryHelpers::Bounds(Ref<Node>(node), GeometryHelpers::BoundingMethod::Collider);
  EXPECT_EQ(box.low(), Vector(2, -2, -3));
  EXPECT_EQ(box.high(), Vector(8, 2, 3));
  // The centre of the box is at x 5 in the world, and the node stands at 3, which leaves 2 in the
  // node's own space.
  EXPECT_EQ(GeometryHelpers::InverseTransformBounds(node, box).centre, Vector(2, 0, 0));
  // Pins the order of the corners: index 3 takes the high x, the low y and the high z.
  EXPECT_EQ(GeometryHelpers::Corners(box)[3], Vector(8, -2, 3));

  // The plane is given by its normal and one of its points, so the hit must lie at z 5. A plane
  // that the ray can't meet gives an empty result instead of a point.
  EXPECT_EQ(GeometryHelpers::ScreenToPoint({{0, 0, 1}, {0, 0, 5}}, {540, 960})->z, 5);
  EXPECT_FALSE(GeometryHelpers::ScreenToPoint({{0, 0, 1}, {0, 0, -20}}, {540, 960}))
      << "behind the camera";
}

TEST(TweenHelpers, OverlappingEmissionsEndTogether) {
  Stage stage;
  auto& particles = Node::Make("dust").add<Particles>();
  particles.emitting = false;
  TweenHelpers::EmitFor(particles, 1);
  stage.run(0.5f);
  // The second emission starts at 0.5 and lasts until 1.5. The end of the first one at 1.0 must
  // not switch the particles off, hence the looks at 1.4 and 1.6.
  TweenHelpers::EmitFor(particles, 1);
  stage.run(0.9f);
  EXPECT_TRUE(particles.emitting);
  stage.run(0.2f);
  EXPECT_FALSE(particles.emitting);
}

// Dividing by 120 turns 1920 by 1080 into 16:9 and 1080 by 2400 into 9:20.
TEST(AspectRatio, FindsTheSmallestNumbers) {
  EXPECT_TRUE(AspectRatio(1920, 1080).Equals(AspectRatio("16:9")));
  EXPECT_TRUE(AspectRatio(1080, 2400).Equals(AspectRatio("9:20")));
}

TEST(Backdrops, CoverTheScreenWithItsMargins) {
  Stage stage;
  stage.screen(1080, 2340, Rect{0, 60, 1080, 2140});
  stage.canvas().add<CanvasManager>();
  Node& layer = CanvasManager::GetLayer(CanvasManager::Layer::UI);
  Template::FromJson(
      *Json::Read(
          R"({"name": "view", "rect": {"anchors": [0, 0, 1, 1], "size": [0, 0]}, "children": [
    {"name": "back", "rect": {"size": [100, 100]}, "components": [{"type": "ImageFullscreener", "_useRectDimensions": true}]},
    {"name": "scenery", "rect": {}, "components": [{"type": "Image", "sprite": "bg_lobby"}, {"type": "ImageFullscreener", "_onlyEnlarges": true}]},
    {"name": "top", "rect": {"anchors": [0.5, 1, 0.5, 1]}, "components": [{"type": "ScreenAlignment"}]}]})"),
      "view")
      ->make(&layer)
      ->name = "view";
  stage.frame(2);
  Node& back = stage.node("view/back");
  // A square picture keeps its shape, so covering 1080 by 2340 takes the longer side for both. Its
  // middle must be that of the whole screen, not that of the area inside the margins.
  EXPECT_EQ(back.rect().size(), Vector(2340, 2340));
  EXPECT_LT(distance(back.toScreen(), {540, 1170}), 0.1f);
  stage.screen(1080, 2340, Rect{0, 0, 1080, 2200});
  stage.frame(3);
  EXPECT_LT(distance(back.toScreen(), {540, 1170}), 0.1f) << "a phone may tell of its notch late";
  stage.screen(1440, 1920);
  stage.frame(3);
  EXPECT_EQ(back.rect().size(), Vector(1920, 1920));
  // The scenery may grow but not shrink: in the window of 1080 it stays 1440 wide, and in the one
  // of 2880 it is enlarged to fill the width.
  for (auto [window, width] : {std::pair{1080.0f, 1440.0f}, {2880.0f, 2880.0f}}) {
    stage.screen(window, 1920);
    stage.frame(3);
    EXPECT_NEAR(stage.node("view/scenery").width(), width, 1);
  }
}

// --- Touches ---

struct Pinching : BaseTouchManager {
  bool pinches() const override { return true; }
};

TEST(BaseTouchManager, FollowsOneFingerAndMeasuresTwo) {
  Stage stage;
  stage.canvas();
  Device::Platform = Device::Kind::Android;
  auto& hand = Node::Make("hand").add<Pinching>();
  stage.frame();
  stage.press(Vector{500, 500}, 1);
  stage.frame(10);
  auto touch = hand.currentTouch();
  ASSERT_TRUE(touch);
  EXPECT_EQ(touch->type(), BaseTouchManager::TouchType::Tap);
  // The touch object stays the same and changes its type: ten frames without movement leave a tap,
  // and a move of just 0.2 makes it a drag.
  stage.moveTo(Vector{500, 500.2f}, 1);
  EXPECT_EQ(touch->type(), BaseTouchManager::TouchType::Drag);
  EXPECT_GT(touch->movementSpeed(), 0);

  stage.press(Vector{600, 500.2f}, 2);
  EXPECT_EQ(hand.zoomLocation(), Vector(550, 500.2f));
  // The fingers were 100 apart and are now 130, which gives a speed of 30. It holds for one frame,
  // so a frame without movement brings it back to 0.
  stage.moveTo(Vector{630, 500.2f}, 2);
  EXPECT_NEAR(hand.zoomSpeed(), 30, 0.01f);
  stage.frame();
  EXPECT_EQ(hand.zoomSpeed(), 0);
  // The middle of the fingers has moved to 565 by now, but the location stays at the 550 measured
  // when the second finger came down.
  EXPECT_EQ(hand.zoomLocation(), Vector(550, 500.2f)) << "fixed where it began";
  stage.lift(2);
  stage.frame();
  EXPECT_EQ(hand.currentTouch(), touch) << "a pinch ends no touch";
  stage.lift(1);
  stage.frame();
  EXPECT_FALSE(hand.currentTouch());
  EXPECT_EQ(hand.lastTouch(), touch);
}

TEST(BaseTouchManager, SeesNothingThroughTheInterface) {
  Stage stage;
  auto& hand = Node::Make("hand").add<BaseTouchManager>();
  Node& box = Node::Make("box");
  box.add<Collider>();
  Template::FromJson(
      *Json::Read(
          R"({"name": "cover", "rect": {"at": [0, 400]}, "components": [{"type": "Image", "touchable": true}]})"),
      "cover")
      ->make(&stage.canvas());
  stage.frame();
  stage.press(Stage::pixel({}));
  EXPECT_EQ(hand.raycast().node, &box);
  EXPECT_EQ(hand.raycast2D().node, &box);
  EXPECT_EQ(hand.raycastAll().size(), 1u);
  // The cover sits 400 above the middle of the canvas, at 960 + 400 = 1360. There the interface
  // takes the pointer, and both kinds of raycast come back empty.
  stage.moveTo(Vector{540, 1360});
  EXPECT_TRUE(BaseTouchManager::IsPointerOverView());
  EXPECT_FALSE(hand.raycast());
  EXPECT_TRUE(hand.raycastAll().empty());
}
}  // namespace
