// The canvas layers, and the tools around them.
#include "core/canvas/CameraFinder.h"
#include "core/canvas/CanvasLayer.h"
#include "core/canvas/RectExtensions.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/ui/Canvas.h"
#include "support/Stage.h"

namespace {
using Layer = CanvasManager::Layer;

// Each case gives a window in pixels, its top and bottom insets, and the size and top padding the
// UI container must end with. With insets of 132 and 68, a height of 2340 leaves 2140. In the last
// row the padded canvas is 1922 units high, so the container keeps 1920 and its width becomes 1922
// * 540 / 960 = 1081.125.
TEST(CanvasLayers, FitEveryScreen) {
  struct Case {
    float width, height, top, bottom;
    Vector container;
    float padding;
  };
  for (const Case& c : {
           Case{1080, 1920, 0, 0, {1080, 1920}, 0}, Case{1080, 2340, 0, 0, {1080, 2340}, 0},
           Case{1080, 2340, 132, 68, {1080, 2140}, 132}, Case{1440, 1920, 0, 0, {1440, 1920}, 0},
           Case{3840, 1920, 0, 0, {3840, 1920}, 0},
           Case{540, 960, 1.25f, 0, {1081.125f, 1920}, 2},  // 2.5 units round to the even neighbour
       }) {
    Stage stage;
    // The safe area starts at the bottom inset and loses both insets in height, so the third case
    // passes Rect{0, 68, 1080, 2140}.
    stage.screen(c.width, c.height, Rect{0, c.bottom, c.width, c.height - c.top - c.bottom});
    stage.canvas().add<CanvasManager>();
    Node& container = CanvasManager::GetLayer(Layer::UI);
    stage.frame();
    SCOPED_TRACE(std::to_string(c.width) + " x " + std::to_string(c.height));
    EXPECT_NEAR(container.width(), c.container.x, 0.01f);
    EXPECT_NEAR(container.height(), c.container.y, 0.01f);
    EXPECT_EQ(CanvasManager::SizeDelta(), container.sizeDelta());
    EXPECT_EQ(CanvasManager::Padding().top, c.padding);
  }
}

TEST(CanvasLayers, FollowTheWindow) {
  Stage stage;
  stage.canvas().add<CanvasManager>();
  Node& container = CanvasManager::GetLayer(Layer::UI);
  // The window changes only after the manager and its container exist, so a size read once at the
  // start would fail here. The top 100 pixels are outside the safe area, which leaves 2240.
  stage.screen(1080, 2340, Rect{0, 0, 1080, 2240});
  stage.frame(2);
  EXPECT_EQ(container.rect().size(), Vector(1080, 2240));
}

TEST(CanvasLayers, ShowWhenUsedAndWhileNobodyTurnsThemOff) {
  Stage stage;
  stage.canvas().add<CanvasManager>();
  // The quiet lookup leaves the layer hidden, as the next check needs. It returns the inner
  // container, and the node that is shown or hidden is its parent.
  Node& layer = *CanvasManager::GetLayerQuiet(Layer::TopMost).parent();
  EXPECT_FALSE(layer.shown());
  Node& view = Node::Make("view");
  view.setPosition({3, 4});
  TransformExtensions::SetCanvasLayer(view, Layer::TopMost);
  EXPECT_TRUE(layer.shown());
  EXPECT_EQ(view.position(), Vector(3, 4));
  EXPECT_EQ(&CanvasManager::GetLayerOf(view), &layer);
  // Switching off is counted. Two calls to LayerOff need two calls to LayerOn, so the first
  // LayerOn still leaves the layer hidden.
  CanvasManager::LayerOff(Layer::TopMost);
  CanvasManager::LayerOff(Layer::TopMost);
  CanvasManager::LayerOn(Layer::TopMost);
  EXPECT_FALSE(layer.shown());
  CanvasManager::LayerOn(Layer::TopMost);
  EXPECT_TRUE(layer.shown());
}

TEST(CanvasLayers, ShareTheMainCameraInTheWorld) {
  Stage stage;
  stage.canvas().add<CanvasManager>();
  Camera& camera = *CameraFinder::Main();
  // Starting from a known mask makes the added bit visible. UI and BottomMost share 0x20, so the
  // mask stays at 33 while BottomMost is still in the world and returns to 1 when that one leaves
  // too.
  camera.layers = 1;
  CanvasManager::WorldSpaceOn(Layer::UI);
  CanvasManager::WorldSpaceOn(Layer::BottomMost);
  CanvasManager::WorldSpaceOff(Layer::UI);
  EXPECT_EQ(camera.layers, 1 | 0x20) << "two layers are still there";
  CanvasManager::WorldSpaceOff(Layer::BottomMost);
  EXPECT_EQ(camera.layers, 1);
}

TEST(CanvasLayers, OneOutlivesTheScene) {
  Stage stage;
  stage.canvas().add<CanvasManager>();
  // These references turn false once their node is destroyed, which is how the test tells the
  // survivor from the one that went with the old scene.
  Ref<Node> kept = Node::Make("kept"), lost = Node::Make("lost");
  TransformExtensions::SetCanvasLayer(*kept, Layer::DoNotDestroy);
  TransformExtensions::SetCanvasLayer(*lost, Layer::TopMost);
  Scene::Load("Game");
  stage.frame(2);
  EXPECT_TRUE(kept && kept->shown());
  EXPECT_FALSE(lost);
  EXPECT_EQ(kept->parent(), &CanvasManager::GetLayer(Layer::DoNotDestroy));
}

TEST(RectExtensions, MovesPivotsAndPlaces) {
  Stage stage;
  Node& outer = Node::Make("outer", &stage.canvas());
  outer.setSizeDelta({400, 200});
  Node& inner = Node::Make("inner", &outer);
  inner.setAnchors({0, 0}, {1, 1});
  inner.setSizeDelta({-100, -100});
  // The corners are taken before the pivot changes and compared afterwards. SetPivot has to make
  // up for the shift, so the rectangle stays where it was to within 0.01.
  auto corners = inner.corners();
  RectExtensions::SetPivot(&inner, {0, 1});
  for (size_t i = 0; i < 4; ++i) EXPECT_LT(distance(inner.corners()[i], corners[i]), 0.01f);

  // With the outer node at (100, 50), the canvas point (0, 44) becomes (0 - 100, 44 - 50) = (-100,
  // -6) when seen from it.
  outer.setAnchored({100, 50});
  EXPECT_LT(distance(RectExtensions::TransformAnchoredPosition(stage.canvas(), outer, {0, 44}),
                     {-100, -6}),
            0.01f);
}
}  // namespace
