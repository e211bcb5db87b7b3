/*
 * Checks the order of work within a frame and the moment at which a wished scene replaces the old
 * one. Components, listeners, a timer, a tween and the queue append words to one shared string,
 * which is compared with the expected sequence. The string is emptied after the setup, since the
 * first frame already writes to it.
 */
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/tween/Tween.h"
#include "support/Stage.h"

namespace {
std::string said;

class NetStep : public Component {
  DESCRIBED(NetStep, Component)
 public:
  void frame() override { said += "net "; }
};
class TouchStep : public Component {
  DESCRIBED(TouchStep, Component)
 public:
  void frame() override { said += "touch "; }
};
class PlainStep : public Component {
  DESCRIBED(PlainStep, Component)
 public:
  void start() override { said += "start "; }
  void frame() override { said += "frame "; }
};
void NetStep::describe(Class<NetStep>& c) { c.stage(FrameStage::Net); }
void TouchStep::describe(Class<TouchStep>& c) { c.stage(FrameStage::Touch); }
void PlainStep::describe(Class<PlainStep>&) {}

TEST(Frame, RunsItsStepsInOrder) {
  Stage stage;
  Node& node = Node::Make("node");
  node.add<PlainStep>();
  node.add<TouchStep>();
  node.add<NetStep>();
  // Uses up the start of the first component, so the start expected below belongs to the one that
  // the timer adds.
  stage.frame();
  auto plain = App::EachFrame(FrameStage::Net).add([] { said += "first "; });
  auto laidOut = App::LaidOut->add([] { said += "laidOut "; });
  Timer::After(nullptr, 0, [&] {
    said += "timer ";
    node.add<PlainStep>();
  });
  Tween::Number(0, 1, 0, [](double) { said += "tween "; });
  nextFrame([] { said += "queue "; });
  said.clear();
  stage.frame();
  EXPECT_EQ(said, "first net touch frame timer tween queue start laidOut ");
}

TEST(Frame, LoadsTheLastWishedSceneAndKeepsWhatIsToStay) {
  Stage stage;
  Node& kept = Node::Make("kept");
  kept.add<PlainStep>();
  Scene::Keep(kept);
  Ref<Node> other = Node::Make("other");
  stage.frame();
  said.clear();
  // Loading waits for the next frame, so `other` outlives both calls.
  Scene::Load("parts/missing");
  Scene::Load("parts/inset");
  nextFrame([] { said += "queued "; });
  EXPECT_TRUE(other);
  stage.frame();
  EXPECT_FALSE(other);
  EXPECT_TRUE(Scene::Find("inset"));
  stage.frame();
  EXPECT_EQ(said, "frame queued frame ");
}
}  // namespace
