#include "engine/effects/Animator.h"
#include "engine/effects/Particles.h"
#include "engine/scene/Template.h"
#include "engine/values/Json.h"
#include "support/Stage.h"

namespace {

std::shared_ptr<Template> fromJson(const char* text) { return Template::FromJson(*Json::Read(text), "test"); }

TEST(ParticlesTest, ComeByRateAndBurstAndLiveTheirTime) {
  Stage stage;
  auto* snow =
      fromJson(R"({"components": [{"type": "Particles", "rate": 10, "bursts": [[0, 5], [0.5, 3]], "duration": 1,
      "loops": false, "lifetime": 2, "startDelay": 0.25}]})")
          ->make()
          ->get<Particles>();
  struct {
    float until;
    int alive;
  } cases[] = {{0.2f, 0}, {0.5f, 7}, {1.5f, 18}, {2.3f, 13}, {3.5f, 0}};
  float at = 0;
  for (const auto& each : cases) {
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
  snow->emit(10);
  EXPECT_EQ(snow->alive(), 4);
}

TEST(AnimatorTest, PlaysClipsByName) {
  Stage stage;
  Node& node = Node::Make("owl");
  auto clip = [](std::string name, bool loops) {
    auto made = std::make_shared<AnimationClip>();
    made->name = std::move(name);
    made->loops = loops;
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
