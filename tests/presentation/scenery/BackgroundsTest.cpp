/*
 * Checks the scenery shared between screens and some small living things: backgrounds, night sky,
 * clock, star, bird, lantern, turning gifts, trails and bursts. The fixture loads the Game scene
 * first, which provides the canvas layers. The tests then make one piece of scenery, let time pass
 * and compare places, fills and alphas, or see whether a node has removed itself.
 */
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/BlockerListeners.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "engine/draw/Sprite.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "presentation/flights/MotionEmitters.h"
#include "presentation/motion/CutOut.h"
#include "presentation/scenery/SharedAnimatedClock.h"
#include "presentation/scenery/SharedAnimatedStar.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "presentation/scenery/SharedNightSky.h"
#include "support/Stage.h"

namespace {

struct BackgroundsTest : testing::Test {
  Stage stage;

  BackgroundsTest() {
    // Has to be announced before the load and the two frames, as the error is expected from them.
    stage.expectError("NO CONTEXTS");
    // The 0.6 of this setting is what the dimmer's alpha has to reach in the dark look.
    TypeSelect::Register(
        std::make_shared<TypeTable>("settings", Map{{"52", Map{{"id", 52}, {"value", 0.6f}}}}));
    Scene::Load("Game");
    stage.frame(2);
  }
};

TEST_F(BackgroundsTest, MainBackgroundHasThreeLooks) {
  auto background = SharedMainBackground::Make();
  auto* art = background->node().find("art")->get<Image>();
  auto* dimmer = background->node().find("dimmer")->get<Image>();
  stage.frame();
  EXPECT_TRUE(background->node().below(CanvasManager::GetLayer(CanvasManager::Layer::BottomMost)));
  // Each look is reached within 0.3 seconds of its call. Going dark from hidden has to bring the
  // art back as well as the dimmer, while going regular only has to take the dimmer away.
  background->toHidden();
  stage.run(0.3f);
  EXPECT_EQ(art->alpha(), 0);
  background->toDark();
  stage.run(0.3f);
  EXPECT_EQ(art->alpha(), 1);
  EXPECT_EQ(dimmer->alpha(), 0.6f);
  background->toRegular();
  stage.run(0.3f);
  EXPECT_EQ(dimmer->alpha(), 0);
}

TEST_F(BackgroundsTest, OnlyTheLastNightSkyGoes) {
  Ref<SharedNightSky> first = SharedNightSky::Make(), second = SharedNightSky::Make();
  stage.frame();
  EXPECT_EQ(second->node().index(), 0u);
  // Both calls come before the sky has gone. The second call must not reach for the older sky,
  // which stays.
  SharedNightSky::DestroySingleton();
  SharedNightSky::DestroySingleton();
  stage.run(0.3f);
  EXPECT_TRUE(first);
  EXPECT_FALSE(second);
}

TEST_F(BackgroundsTest, TheBirdsOfTheNightFlapAndDriftTheNearOnesFurther) {
  const Node& flock = *SharedNightSky::Make()->node().find("flock");
  const Image& bird = *flock.below<Image>();
  stage.frame();
  // Layer 0 is the far one and layer 2 the near one. Over the six seconds below the near one has
  // to move more than four times as far.
  auto place = [&](size_t layer) { return flock.child(layer)->worldPosition().x; };
  const float far = place(0), near = place(2);
  std::set<std::string> wings;
  for (int i = 0; i < 60; ++i) {
    stage.frame(1, 0.1f);
    // Collects the different sprites the bird has shown; more than three of them mean that it
    // flaps.
    wings.insert(bird.sprite()->name);
  }
  EXPECT_GT(wings.size(), 3u);
  EXPECT_GT(place(0), far);
  EXPECT_GT(place(2) - near, 4 * (place(0) - far));
}

TEST_F(BackgroundsTest, TheColoursOfTheClockSweepInTurn) {
  auto clock = SharedAnimatedClock::Make();
  auto* pink = clock->node().find("pink")->get<Image>();
  auto* blue = clock->node().find("blue")->get<Image>();
  // One colour sweeps in each second. At 0.5 pink is half filled while blue is still full, at 1.5
  // pink is full and blue is half filled, and at 2.5 blue is full again.
  stage.run(0.5f);
  EXPECT_NEAR(pink->fill(), 0.5f, 0.02f);
  EXPECT_EQ(blue->fill(), 1);
  stage.run(1);
  EXPECT_EQ(pink->fill(), 1);
  EXPECT_NEAR(blue->fill(), 0.5f, 0.04f);
  EXPECT_EQ(blue->node().index(), 1u);
  stage.run(1);
  EXPECT_EQ(blue->fill(), 1);
}

TEST_F(BackgroundsTest, StarsFlyOnce) {
  int done = 0;
  auto star = SharedAnimatedStar::Make({-3, 2}, {5, 6}, 2, [&] { ++done; });
  stage.run(1);
  // Half of the time brings the height from 2 to about 3, a quarter of the way to 6: the star sets
  // out slowly.
  EXPECT_NEAR(star->node().worldPosition().y, 3, 0.1f);
  EXPECT_EQ(done, 0);
  stage.run(1.1f);
  // The star removes itself at the end of its flight, so this reference is empty without anyone
  // destroying it.
  EXPECT_FALSE(star);
  EXPECT_EQ(done, 1);
}

TEST_F(BackgroundsTest, ABirdVisitsAgainAndAgainAndTheLanternSwings) {
  Node& layer = CanvasManager::GetLayer(CanvasManager::Layer::UI);
  const Image& bird = *Resources::Get<Template>("parts/alive/bird")->make(&layer)->get<Image>();
  const Node& lantern =
      *Resources::Get<Template>("parts/alive/lantern")->make(&layer)->find("lantern");
  stage.frame();
  const float before = lantern.angles().z;
  int visits = 0;
  for (int second = 0; second < 65; ++second) {
    const bool wasThere = bird.alpha() > 0;
    stage.frame(4, 0.25f);
    // A visit counts when the bird was visible at the start of a second and is gone at its end.
    // One that began and ended within the same second would be missed, so this count can only be
    // too low.
    visits += wasThere && !bird.alpha();
    if (second == 0) {
      EXPECT_GT(std::abs(lantern.angles().z - before), 1);
    }
  }
  EXPECT_GE(visits, 2);
}

TEST_F(BackgroundsTest, AGiftThatTurnsShowsItsPictureToThePlayer) {
  Node& spot = Node::Make("spot");
  const Ref<Node> gift = CutOut::Place("3D/gifts/parcel", spot);
  for (float turn : {20.f, 90.f, 200.f}) {
    gift->setAngles({0, turn, 0});
    stage.frame();
    // The picture turns back by as much as the gift turns: 20 and 340 add up to a full circle, so
    // it keeps facing the player. Its width has to remain even at 90 degrees, where a flat picture
    // turned along would vanish.
    EXPECT_NEAR(gift->find("picture")->angles().y, 360 - turn, 0.01f);
    EXPECT_GT(std::abs(gift->find("picture")->scale().x), 0.1f) << "never a sliver";
  }
}

TEST_F(BackgroundsTest, TrailsGoWhenTheirNodeRests) {
  Node& tile = Node::Make("tile");
  tile.add<MotionEmitters>();
  // The tile moves in every frame, which keeps one trail as its child. Once it rests, the trail
  // lasts for more than 0.2 seconds and is gone by 0.3.
  for (int i = 0; i < 60; ++i) {
    tile.move({0.1f, 0});
    stage.frame();
  }
  EXPECT_EQ(tile.count(), 1u);
  stage.run(0.2f);
  EXPECT_EQ(tile.count(), 1u);
  stage.run(0.1f);
  EXPECT_EQ(tile.count(), 0u);
}

TEST_F(BackgroundsTest, BurstsTravelAroundTheirAreaUntilTheBlockerGoes) {
  auto& blocker = Node::Make("blocker").add<BlockerListeners>();
  Node* bursts = Resources::Get<Template>("parts/blockerBursts")->make();
  Node* burst = bursts->find("burst1");
  EXPECT_EQ(burst->anchorMin(), (Vector{0, 1}));
  // Starting from the corner (0, 1), a side takes 15 seconds: after 7.5 the burst is in the middle
  // of the first side, and after 22.5 in the middle of the second, at (1, 0.5).
  stage.run(7.5f);
  EXPECT_NEAR(burst->anchorMax().x, 0.5f, 0.01f);
  stage.run(15);
  EXPECT_NEAR(burst->anchorMin().y, 0.5f, 0.01f);
  EXPECT_EQ(burst->anchorMin().x, 1);
  // The bursts are not told directly. They have to notice that the blocker animates out, and fade
  // within 0.4 seconds.
  blocker.onAnimateOut();
  stage.run(0.4f);
  EXPECT_EQ(burst->get<Image>()->alpha(), 0);
}

}  // namespace
