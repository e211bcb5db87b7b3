/*
 * Runs particles and animations on a Stage, which supplies the time and the picture, and checks
 * how many particles live, where they are drawn and where a clip has moved its node. Components
 * come from JSON templates or are added to nodes directly. Nothing advances by itself: a test sets
 * things up, lets the stage run for a while and then looks.
 */
#include "base/Json.h"
#include "engine/draw/Texture.h"
#include "engine/effects/Animator.h"
#include "engine/effects/Particles.h"
#include "engine/scene/Template.h"
#include "support/Stage.h"

namespace {

std::shared_ptr<Template> fromJson(const char* text) {
  return Template::FromJson(*Json::Read(text), "test");
}

TEST(ParticlesTest, AnAbsurdRateStopsAtTheLimit) {
  Stage stage;
  // A count of 1e20 fits no 64-bit integer, so the limit has to apply before the rate is turned
  // into a whole number.
  auto* storm = fromJson(R"({"components": [{"type": "Particles", "rate": 1e20, "limit": 50}]})")
                    ->make()
                    ->get<Particles>();
  stage.frame(2);
  EXPECT_EQ(storm->alive(), 50);
}

TEST(ParticlesTest, ComeByRateAndBurstAndLiveTheirTime) {
  Stage stage;
  auto* snow =
      fromJson(
          R"({"components": [{"type": "Particles", "rate": 10, "bursts": [[0, 5], [0.5, 3]], "duration": 1,
      "loops": false, "lifetime": 2, "startDelay": 0.25}]})")
          ->make()
          ->get<Particles>();
  // Emission lasts from 0.25 to 1.25. At 0.5 there are 5 from the first burst and 2.5 by rate; at
  // 1.5 all 10 + 5 + 3 = 18. At 2.3 the first burst and what came by 0.3 have outlived their 2
  // seconds, which leaves about 12.5. The last die by 3.25.
  struct {
    float until;
    int alive;
  } cases[] = {{0.2f, 0}, {0.5f, 7}, {1.5f, 18}, {2.3f, 13}, {3.5f, 0}};
  float at = 0;
  for (const auto& each : cases) {
    // `run` takes a span, not a point in time, hence the difference.
    stage.run(each.until - at);
    at = each.until;
    EXPECT_NEAR(snow->alive(), each.alive, 1) << "after " << at;
  }
  EXPECT_FALSE(snow->playing());

  snow->startDelay = 0;
  snow->play();
  stage.run(0.1f);
  EXPECT_GE(snow->alive(), 5);
  snow->node().hide();
  snow->node().show();
  EXPECT_EQ(snow->alive(), 0);  // begins anew
  snow->emitting = false;
  stage.run(1);
  EXPECT_EQ(snow->alive(), 0);
  snow->limit = 4;
  // Emitting by hand works although `emitting` is off, but still obeys the limit.
  snow->emit(10);
  EXPECT_EQ(snow->alive(), 4);
}

// One square of 200 reference units on a canvas, one of 2 units in the world that stayed behind
// when its node moved.
TEST(ParticlesTest, AreDrawnOnCanvasesAndInTheWorld) {
  Stage stage;
  stage.screen(1080, 1920);
  auto square = [&](Node& node, float size, const char* colour) {
    auto& particles = node.add<Particles>();
    particles.size = {size, size};
    particles.colours = {*Colour::Hex(colour)};
    particles.lifetime = {10, 10};
    return &particles;
  };
  Node& element = Node::Make("element", &stage.canvas());
  element.makeElement();
  element.setAnchored({300, 500});
  square(element, 200, "#FF0000")->emit(1);
  Node& node = Node::Make("node");
  auto* inWorld = square(node, 2, "#00FF00");
  // Set before emitting, so the particle stays at the origin when the node moves to x = 4
  // afterwards.
  inWorld->inWorld = true;
  inWorld->emit(1);
  node.setPosition({4, 0});
  stage.frame();
  auto picture = stage.picture("particles.png");
  const auto pixels = picture->pixels();
  // The picture may have another size than the screen, so points are scaled to it.
  auto at = [&](float x, float y) {  // of 1080 x 1920, from the lower left corner
    size_t column = size_t(x / 1080 * float(picture->width())),
           row = size_t(y / 1920 * float(picture->height()));
    const uint8_t* p = &pixels[(row * size_t(picture->width()) + column) * 4];
    return p[0] > 200 && p[1] < 50 ? 'r' : p[1] > 200 && p[0] < 50 ? 'g' : '-';
  };
  // The element lies 300 and 500 from the centre (540, 960). Its square reaches 100 to each side,
  // so 930 is inside and 950 outside.
  EXPECT_EQ(at(840, 1460), 'r');
  EXPECT_EQ(at(930, 1550), 'r');
  EXPECT_EQ(at(950, 1460), '-');
  EXPECT_EQ(at(540, 960), 'g');
  EXPECT_EQ(at(540 + 80, 960), 'g');
  EXPECT_EQ(at(540 + 95, 960), '-');
  // One world unit is about 87.3 pixels wide; this is where the node is now, and no particle went
  // with it.
  EXPECT_EQ(at(540 + 4 * 87.3f, 960), '-');
}

TEST(AnimatorTest, PlaysClipsByName) {
  Stage stage;
  Node& node = Node::Make("owl");
  auto clip = [](std::string name, bool loops) {
    auto made = std::make_shared<AnimationClip>();
    made->name = std::move(name);
    made->loops = loops;
    // Each key is a time followed by a position. A quarter of a second in, x is halfway to 10; the
    // looping clip is there again after 1.25.
    made->position = {{0, 0, 0, 0}, {0.5f, 10, 0, 0}, {1, 10, 20, 0}};
    return made;
  };
  auto& animator = node.add<Animator>();
  EXPECT_TRUE(animator.done());
  animator.clips = {clip("idle", true), clip("jump", false)};
  animator.trigger("jump");
  stage.run(0.25f);
  EXPECT_NEAR(node.position().x, 5, 0.1f);
  stage.run(1);
  EXPECT_EQ(node.position(), (Vector{10, 20}));
  EXPECT_TRUE(animator.done());
  animator.trigger("idle");
  stage.run(1.25f);
  EXPECT_NEAR(node.position().x, 5, 0.1f);
  stage.expectError("No animation sleep");
  animator.trigger("sleep");
}

}  // namespace
