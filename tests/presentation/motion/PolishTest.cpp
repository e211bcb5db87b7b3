/*
 * Checks the components that make views move: step sequences, transitions, idle animations, jolts,
 * picture animations, glints and parallax layers. Small node trees are built from JSON, and the
 * Stage is run to moments chosen before, during and after an expected change. The tests then look
 * at scale, alpha, position or sprite, and count callbacks to see that an end is told once and not
 * too early.
 */
#include "base/Json.h"
#include "core/lists/MonoTray.h"
#include "engine/draw/Sprite.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "presentation/motion/GlintSparkleAnimation.h"
#include "presentation/motion/Jolt.h"
#include "presentation/motion/PolishingSequence.h"
#include "presentation/motion/PolishingTransition.h"
#include "presentation/motion/QuickAnimation.h"
#include "presentation/scenery/Parallaxer.h"
#include "support/Stage.h"

namespace {

// The text goes the way of a real template, so components are set up from their JSON fields. The
// result of reading is used unchecked: the text has to be valid.
Node& make(const std::string& json) {
  return *Template::FromJson(*Json::Read(json), "test")->make();
}

struct PolishTest : testing::Test {
  Stage stage;

  // Four elements below a node with that component.
  Node& view(const std::string& component) {
    std::string child = R"({"rect": {}, "components": [{"type": "Image"}]})";
    // The component text is put into the list as it stands, so a caller can pass several
    // components with commas between them.
    return make(R"({"name": "view", "rect": {}, "components": [)" + component +
                R"(], "children": [)" + child + "," + child + "," + child + "," + child + "]}");
  }
};

TEST_F(PolishTest, StepsBeginByThePlaceOfTheirTarget) {
  struct {
    const char* delayType;
    // Delay plus factor times place: the third child has index 2 and begins at 0.1 + 2 * 0.2 =
    // 0.5. Reversed it counts as 1 and begins at 0.3, while "Time" leaves the factor out.
    float begins[4];
  } cases[] = {{"Time", {0.1f, 0.1f, 0.1f, 0.1f}},
               {"SiblingIndex", {0.1f, 0.3f, 0.5f, 0.7f}},
               {"SiblingIndexReverse", {0.7f, 0.5f, 0.3f, 0.1f}}};
  for (const auto& each : cases) {
    Node& node =
        view(std::string(
                 R"({"type": "PolishingSequence", "_target": "Children", "_steps": [{"_tweenType":
        "Scale", "_vector3_1": 3, "_duration": 0.1, "_delay": 0.1, "_delayFactor": 0.2, "_delayType": ")") +
             each.delayType + "\"}]}");
    stage.frame(4);
    // The samples at 0.05, 0.15 and so on lie halfway between the possible begins, so a frame more
    // or less does not change the result. Six frames are the tenth of a second between two
    // samples.
    for (float time = 0.05f; time < 1; time += 0.1f) {
      for (size_t i = 0; i < 4; ++i)
        EXPECT_EQ(node.child(i)->scale().x > 1, time > each.begins[i])
            << each.delayType << " " << i << " at " << time;
      stage.frame(6);
    }
  }
}

TEST_F(PolishTest, FadesTakeTheirDelayAsLength) {
  Node& node = view(
      R"({"type": "PolishingSequence", "_target": "Children", "_steps": [{"_tweenType": "Fade", "_float_1": 0,
      "_delay": 0.5, "_duration": 2}]})");
  auto* image = node.child(0)->get<Image>();
  // Nothing happens during the delay of 0.5. The fade then lasts another 0.5: half is gone at 0.75
  // seconds and all of it at 1.05. If the _duration of 2 counted, the image would still be visible
  // by then.
  stage.run(0.5f);
  EXPECT_EQ(image->alpha(), 1);
  stage.run(0.25f);
  EXPECT_NEAR(image->alpha(), 0.5f, 0.05f);
  stage.run(0.3f);
  EXPECT_EQ(image->alpha(), 0);
}

TEST_F(PolishTest, OnlySeveralStepsLoopTogether) {
  std::string scale = R"({"_tweenType": "Scale", "_vector3_1": 2})";
  std::string head =
      R"({"type": "PolishingSequence", "_loops": -1, "_loopType": "Yoyo", "_steps": [)";
  // With a single step the endless loop is ignored and the scale stays at 2. With a second step
  // joined to it the whole goes back and forth, and after 1.5 seconds it is halfway back from 2 to
  // 1.
  Node& one = view(head + scale + "]}");
  Node& two = view(head + scale + R"(, {"_tweenType": "LocalMove", "_attachMethod": "Join"}]})");
  stage.run(1.5f);
  EXPECT_EQ(one.scale().x, 2);
  EXPECT_NEAR(two.scale().x, 1.5f, 0.05f);
}

TEST_F(PolishTest, TagsCallBackOnceAfterTheLast) {
  // Both views carry both tags and differ in length, so the callback has to wait for the one of 3
  // seconds: none at 2.9, a single one at 3.1.
  for (int seconds : {1, 3})
    view(
        R"({"type": "PolishingSequence", "_trigger": "Manual", "_tags": "intro,all", "_steps": [{"_tweenType": "Scale",
        "_duration": )" +
        std::to_string(seconds) + "}]}");
  int done = 0;
  PolishingSequence::PlayTag("all", [&] { ++done; });
  // Nothing has this tag, and its callback is not called: otherwise the count would not be 0
  // below.
  PolishingSequence::PlayTag("unknown", [&] { ++done; });
  stage.run(2.9f);
  EXPECT_EQ(done, 0);
  stage.run(0.2f);
  EXPECT_EQ(done, 1);
  PolishingSequence::PlayTag("intro", [&] { ++done; });
  // Completing ends the run at once, and its callback comes before the call returns, without a
  // frame in between.
  PolishingSequence::CompleteTag("intro", true);
  EXPECT_EQ(done, 2);
}

TEST_F(PolishTest, TransitionsComeOneAfterTheOther) {
  Node& node = view(R"({"type": "PolishingTransition", "autoPlay": false})");
  auto& transition = *node.get<PolishingTransition>();
  int done = 0;
  transition.playEnter([&] { ++done; });
  // Entering hides the children at once, so that those which wait for their turn are not seen
  // beforehand.
  EXPECT_EQ(node.child(3)->scale().x, 0);
  // At 0.4 seconds the first child has arrived, the third is growing and the fourth has not begun.
  // The end of the last one, and with it the callback, falls between 0.68 and 0.73.
  stage.run(0.4f);
  EXPECT_EQ(node.child(0)->scale().x, 1);
  EXPECT_GT(node.child(2)->scale().x, 0);
  EXPECT_EQ(node.child(3)->scale().x, 0);
  stage.run(0.28f);
  EXPECT_EQ(done, 0);
  stage.run(0.05f);
  EXPECT_EQ(done, 1);

  transition.playByName(
      "SlideIn", [&] { ++done; }, 0, "All At Once");
  // All children start from the side together. That the fourth has arrived after 0.26 seconds
  // shows there is no waiting in turn, which took more than twice as long above.
  EXPECT_EQ(node.child(0)->anchored().x, 2000);
  stage.run(0.26f);
  EXPECT_EQ(node.child(3)->anchored().x, 0);
  EXPECT_EQ(done, 2);

  transition.targettingScenario = PolishingTransition::TargettingScenario::TargetList;
  // An empty list of targets still has to call back, or whoever waits for the exit would wait for
  // ever. The delay of 0.5 is kept too: nothing at 0.4, the call by 0.6.
  transition.playExit([&] { ++done; }, 0.5f);  // without a target
  stage.run(0.4f);
  EXPECT_EQ(done, 2);
  stage.run(0.2f);
  EXPECT_EQ(done, 3);
  transition.playEnter();  // nobody to call back is no error
}

TEST_F(PolishTest, TheItemsOfAListEnterOnceForAllOfAFrame) {
  Node& list = make(
      R"({"use": "parts/list", "components": [{"type": "PolishingTransition", "targettingScenario":
      "Chicklets"}, {"type": "MonoTray", "ChickletTemplateDefault": {"rect": {}, "children": [{"rect": {}}]}}]})");
  // The scale is read from the child inside each chicklet, since that is what the transition moves
  // here.
  std::vector<Ref<Node>> faces;
  for (int i = 0; i < 3; ++i) faces.push_back(list.get<MonoTray>()->addDefaultChicklet()->child(0));
  // Three items added within one frame share one entrance with the usual order: the first is done,
  // the second under way, the third not begun.
  stage.run(0.3f);
  EXPECT_EQ(faces[0]->scale().x, 1);
  EXPECT_GT(faces[1]->scale().x, 0);
  EXPECT_EQ(faces[2]->scale().x, 0);
  stage.run(0.3f);
  EXPECT_EQ(faces[2]->scale().x, 1);
}

TEST_F(PolishTest, AnIdleAnimationEndsWithItsComponent) {
  Node& node = view(R"({"type": "QuickAnimation", "_anim": "Pulse", "_duration": 1})");
  stage.run(1.5f);
  EXPECT_NEAR(node.scale().x, 1.05f, 0.005f);  // on its way back
  destroy(node.get<QuickAnimation>());
  stage.frame();
  // The scale is noted one frame after the component went and has to stay exactly there. It is not
  // expected to return to 1.
  const Vector left = node.scale();
  stage.run(0.2f);
  EXPECT_EQ(node.scale(), left);
}

TEST_F(PolishTest, AnIconThatIsJoltedAgainAndAgainComesToRestWhereItWas) {
  Node& icon = make(R"({"rect": {"at": [30, 40]}})");
  // Each new jolt comes after 0.13 seconds, while the one before is still running. If it took the
  // displaced place for the place of rest, the icon would wander off a little with each of them.
  for (int i = 0; i < 3; ++i) {
    Jolt::Give(icon, 0.5f);
    stage.run(0.13f);
  }
  stage.run(1);
  EXPECT_LT((icon.anchored() - Vector{30, 40}).length(), 0.01f);
  EXPECT_NEAR(icon.angles().z, 0, 0.01f);
}

TEST_F(PolishTest, PicturesGoOnWhereTheyWereHidden) {
  Node& node = view(R"({"type": "Image"},
      {"type": "SimpleSpriteAnimatorUI", "_time": 0.5, "_sprites": ["dot", "ring", "star"]})");
  auto shows = [&](const char* name) {
    return node.get<Image>()->sprite() == Resources::Get<Sprite>(name);
  };
  EXPECT_TRUE(shows("dot"));
  stage.run(0.6f);
  EXPECT_TRUE(shows("ring"));
  node.hide();
  stage.run(2);
  // The next picture is there as soon as the node is shown, without a frame in between. After the
  // last picture the row starts over, so "dot" follows "star".
  node.show();
  EXPECT_TRUE(shows("star"));
  stage.run(0.6f);
  EXPECT_TRUE(shows("dot"));
}

TEST_F(PolishTest, GlintsSweepOverTheMiddle) {
  Node& node = make(
      R"({"rect": {}, "components": [{"type": "GlintSparkleAnimation", "_looping": true, "_delay": 1,
      "_glint": "@glint", "_sparkle": "@sparkle"}], "children": [{"name": "glint", "rect": {"at": [-50, 20]}},
      {"name": "sparkle", "rect": {}, "place": {"scale": 0}}]})");
  stage.frame();
  int done = 0;
  node.get<GlintSparkleAnimation>()->animate([&] { ++done; });
  stage.run(0.55f);
  // The sweep ends at the mirrored place: from (-50, 20) through the middle to (50, -20).
  EXPECT_EQ(node.find("glint")->position(), (Vector{50, -20}));
  EXPECT_GT(node.find("sparkle")->scale().x, 0);
  // The first round is over by 1.15 seconds and the glint is back at its start. The delay of 1
  // lies between the rounds, so only two have ended after 3.35 seconds.
  stage.run(0.6f);
  EXPECT_EQ(done, 1);
  EXPECT_EQ(node.find("glint")->position(), (Vector{-50, 20}));
  stage.run(2.2f);
  EXPECT_EQ(done, 2);
  node.get<GlintSparkleAnimation>()->animate(nullptr);  // keeps the callback
  stage.run(1.15f);
  EXPECT_EQ(done, 3);
}

TEST_F(PolishTest, LayersMoveByTheirShare) {
  Node& node = make(
      R"({"components": [{"type": "Parallaxer"}], "children": [{"name": "layer_100"}, {"name": "layer_-500_x"},
      {"name": "background"}, {"name": "layers"}]})");
  stage.frame();
  node.get<Parallaxer>()->pan({10, 0});
  // The number in the name is thousandths, against the direction of the pan: 10 * 100 / 1000 gives
  // -1, and -500 gives 5. Names without a number stay where they are, even "layers", which begins
  // alike.
  const float moved[] = {-1, 5, 0, 0};
  for (size_t i = 0; i < 4; ++i)
    EXPECT_EQ(node.child(i)->position().x, moved[i]) << node.child(i)->name;
}

}  // namespace
