/*
 * Loads the game scene under several screen sizes and checks that the UI layer comes out exactly
 * as large as the safe area. The screen has to be set before the scene loads, and frames pass
 * before and after the layer is looked up, so that the layout has settled when it is measured.
 */
#include "core/CameraFinder.h"
#include "core/CanvasLayer.h"
#include "core/Game.h"
#include "core/RectExtensions.h"
#include "core/TransformExtensions.h"
#include "engine/system/Screen.h"
#include "engine/ui/Canvas.h"
#include "support/Stage.h"

namespace {
using Layer = CanvasManager::Layer;

void setScreen(float width, float height, float top = 0, float bottom = 0) {
  Screen::Width = width, Screen::Height = height;
  // The rectangle starts above the bottom margin and loses both margins in height: 2340 with 132
  // above and 68 below leaves 2140.
  Screen::SafeArea = Rect{0, bottom, width, height - top - bottom};
}
void loadScene(Stage& stage) {
  Scene::Load("Game");
  stage.frame(2);
}

TEST(CanvasTest, LayersFitTheScreen) {
  struct Case {
    float width, height, top, bottom;
    Vector container;
  };
  for (const Case& c : {Case{1080, 1920, 0, 0, {1080, 1920}}, Case{1080, 2340, 0, 0, {1080, 2340}},
                        Case{1080, 2340, 132, 68, {1080, 2140}}, Case{1440, 1920, 0, 0, {1440, 1920}},
                        Case{4480, 1920, 0, 0, {4480, 1920}}}) {
    Stage stage;
    stage.expectError("NO CONTEXTS");
    setScreen(c.width, c.height, c.top, c.bottom);
    loadScene(stage);
    Node& container = CanvasManager::GetLayer(Layer::UI);
    stage.frame();
    EXPECT_EQ(container.rect().size(), c.container) << c.width << " x " << c.height;
    EXPECT_EQ(CanvasManager::SizeDelta(), c.container);
    EXPECT_EQ(CanvasManager::Padding().top, c.top);
  }
}
}  // namespace
