/*
 * Paints into a small window and reads one pixel from the middle to follow the fade from one
 * screen to the next. The first test checks the brightness on the way from the old picture through
 * the dark curtain to the new one. The second keeps handing the screen an unread picture and looks
 * how long the curtain stays down.
 */
#include "presentation/motion/ScreenFade.h"

#include "base/Files.h"
#include "core/root/Game.h"
#include "engine/draw/Sprite.h"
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

  // The notice has to come before the sheet changes, while the old picture can still be seen. A
  // tenth of a second later red is about halfway between 255 and 14, at 134, then the curtain is
  // closed, and in the end the new colour shows 128.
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

// Read at half its size when all of it is needed, so that it has to be read again.
static std::shared_ptr<Sprite> notReadYet(const Files::Path& file) {
  auto sprite = std::make_shared<Sprite>(*Sprite::Missing());
  sprite->texture = Texture::File(file.string());
  sprite->texture->setDensity(100);
  sprite->texture->preload();
  Texture::Finish();
  sprite->texture->setDensity(0);
  return sprite;
}

TEST(ScreenFade, WaitsForThePicturesOfTheNewScreenButNotForEver) {
  Stage stage;
  Window window("Test", 54, 96, true);
  Painter::Open(window);
  const Files::Path file = Files::Data() / "late.png";
  Files::Write(file, Texture::Missing()->toPng());
  Node& view = Node::Make("view", &stage.canvas());
  view.setSizeDelta({100, 100});
  auto& picture = view.add<Image>();
  Scene::Keep(stage.canvas());
  ScreenFade::Make();
  auto isDownAfter = [&](int tenths) {
    for (; tenths > 0; --tenths) {
      // A fresh sprite in every step keeps the screen from ever being ready. The curtain is still
      // there after 2.8 seconds and has given up waiting by 3.5.
      picture.setSprite(notReadYet(file));
      stage.frame(1, 0.1f);
    }
    return bool(Scene::Find("screenFade/curtain"));
  };
  EXPECT_TRUE(isDownAfter(28));
  EXPECT_FALSE(isDownAfter(7));
  Painter::Close();
}
