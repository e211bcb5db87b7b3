#include "presentation/motion/ScreenFade.h"

#include "core/root/Game.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/ui/Image.h"
#include "engine/ui/Painter.h"
#include "support/Stage.h"

TEST(ScreenFade, LeadsFromTheOldScreenThroughTheCurtainToTheNew) {
  Stage stage;
  Window window("Test", 54, 96, true);
  Painter::Open(window);
  // How red the middle of the picture is.
  auto middle = [] { return int(Painter::Picture()->pixels()[(48 * 54 + 27) * 4]); };
  constexpr int deep = 0x0E;
  Node& sheet = Node::Make("sheet", &stage.canvas());
  sheet.setAnchors({0, 0}, {1, 1});
  sheet.add<Image>();
  Scene::Keep(stage.canvas());
  ScreenFade::Make();
  stage.frame();
  EXPECT_NEAR(middle(), deep, 1);
  stage.run(0.5f);
  EXPECT_EQ(middle(), 255);

  Game::OnBeforeSceneReload();
  sheet.need<Image>().setColour({0.5f, 0, 0, 1});
  stage.run(0.1f);
  EXPECT_NEAR(middle(), (255 + deep) / 2, 25);
  stage.run(0.1f);
  EXPECT_NEAR(middle(), deep, 25);
  stage.run(0.4f);
  EXPECT_NEAR(middle(), 128, 1);
  Painter::Close();
}
