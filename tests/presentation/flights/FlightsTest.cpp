/*
 * Checks how art flies from a source to a receiver, with timing counted in frames of 1/60 second.
 * The tests go from the plain functions, which add flights to a Sequence, to PolishingAtoB, which
 * is configured by setters and then played, and on to PolishingAtoBtoC, which works through a
 * queue of appended steps under a name. Receivers can be given as points, nodes or names, so many
 * tests first put named elements on the topmost layer. Besides the paths they check the end of a
 * flight: callbacks, pooled art, and names or objects that must be released.
 */
#include "base/Json.h"
#include "core/canvas/CanvasManager.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandObject.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/flights/PolishingAtoB.h"
#include "presentation/flights/PolishingAtoBtoC.h"
#include "presentation/motion/PolishingPopObject.h"
#include "support/Stage.h"

namespace {

constexpr const char* Coin = "icons/currency/coin";

struct FlightsTest : testing::Test {
  Stage stage;

  // The error has to be announced before the scene is loaded, otherwise its report would fail the
  // tests.
  void SetUp() override {
    stage.expectError("NO CONTEXTS");
    Scene::Load("Game");
    stage.frame(2);
  }

  static Node& top() { return CanvasManager::GetLayer(CanvasManager::Layer::TopMost); }
  // Makes a named element, on the topmost layer unless a parent is given. The name matters, as
  // flights look up their receivers by it.
  static Node& element(const char* name, Vector at = {}, Node* parent = nullptr) {
    Node& node = Node::Make(name, parent ? parent : &top());
    node.makeElement();
    node.setAnchored(at);
    return node;
  }
  static void expectAt(const Node& node, Vector place) {
    EXPECT_LT((node.worldPosition() - place).length(), 0.001f) << node.path();
  }
  // Counts the copies now visible on the topmost layer. Art that is parked in the pool is hidden
  // and therefore left out.
  static size_t flying() {
    size_t count = 0;
    for (Node* child : top().children()) count += child->name == "flight" && child->shown();
    return count;
  }
};

TEST_F(FlightsTest, CopiesStartOneAfterTheOther) {
  element("counter", {300, 600});
  std::vector<int> landed;
  // The loop below advances this counter and the landing callback reads it, so each landing is
  // noted with its frame.
  int frame = 0, done = 0;
  auto land = [&](Ref<Node> art) {
    landed.push_back(frame);
    destroy(art);
  };
  // Three copies of 0.5 seconds start 0.1 seconds apart. They land six frames after each other,
  // the last one after 0.7 seconds or 42 frames, well within the 60 that are run.
  ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_ArcUp, Coin, Vector{}, "counter", 3, 0.5f,
                            0.1f, land)
      .then([&] { ++done; });
  std::vector<size_t> shown;
  for (; frame < 60; ++frame) {
    stage.frame();
    if (shown.empty() || shown.back() != flying()) shown.push_back(flying());
  }
  // The number in the air rises and falls by one, so no two copies start or land together.
  EXPECT_EQ(shown, (std::vector<size_t>{1, 2, 3, 2, 1, 0}));
  ASSERT_EQ(landed.size(), 3u);
  EXPECT_NEAR(landed[1] - landed[0], 6, 1);
  EXPECT_NEAR(landed[2] - landed[0], 12, 1);
  EXPECT_EQ(done, 1);
  // A burst of nothing is an empty sequence, which holds up nobody who waits for it.
  EXPECT_EQ(ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_ArcUp, Coin, Vector{},
                                      "counter", 0, 1, 1)
                .duration(),
            0);
}

TEST_F(FlightsTest, HoweverManyFlyAllHaveLandedWithinTwoSeconds) {
  std::vector<int> landed;
  int frame = 0;
  auto land = [&](Ref<Node> art) {
    landed.push_back(frame);
    destroy(art);
  };
  Sequence both;  // kinds fly at the same time
  // At 0.3 seconds apart, thirty copies would need 8.7 seconds just to start. The burst has to
  // squeeze both the intervals and the flights to land all 40 within 120 frames.
  for (int amount : {10, 30})
    ABAnimation::Burst_Sprite(both, ABAnimation::Anim_PopFly, Coin, Vector{}, Vector{1, 1}, amount,
                              2, 0.3f, land);
  for (; frame <= 121; ++frame) stage.frame();
  ASSERT_EQ(landed.size(), 40u);
  EXPECT_GT(landed.front(), 20);
  // The landings stay spread out: no gap is longer than six frames, so the copies neither arrive
  // in one heap nor leave a long pause.
  for (size_t i = 1; i < landed.size(); ++i) EXPECT_LE(landed[i] - landed[i - 1], 6);
}

TEST_F(FlightsTest, TheFirstFlightOfAllBeginsAtItsSource) {
  Ref<Node> coin;
  // Wraps the maker to keep hold of the copy, which the burst creates by itself.
  auto make = [&] { return coin = ABAnimation::SpriteMaker(Coin); };
  ABAnimation::Burst(Sequence(), ABAnimation::Anim_ArcUp, make, Vector{2, -3}, Vector{2, 3}, 1, 1,
                     0);
  stage.frame(2);
  // Two frames into a flight of one second the coin must still be near its source. The receiver is
  // six units away, so a coin that began elsewhere would be noticed.
  EXPECT_LT((coin->worldPosition() - Vector{2, -3}).length(), 0.5f);
}

TEST_F(FlightsTest, EveryPathEndsAtItsReceiver) {
  // Each path is asked for a duration of 1, but some scale it: the simple move takes 0.33 and the
  // fountain 1.3 seconds. The table holds what the returned sequence really lasts.
  const struct {
    const char* name;
    ABAnimation::Path path;
    float duration;
  } paths[] = {{"ArcUp", ABAnimation::Anim_ArcUp, 1},
               {"ArcDown", ABAnimation::Anim_ArcDown, 1},
               {"PopFly", ABAnimation::Anim_PopFly, 0.99f},
               {"PopFly3D", ABAnimation::Anim_PopFly3D, 0.99f},
               {"PopFly3D_Mild", ABAnimation::Anim_PopFly3D_Mild, 1},
               {"LiftMovePlace", ABAnimation::Anim_LiftMovePlace, 0.76f},
               {"SlideFade", ABAnimation::Anim_SlideFade, 1},
               {"BurstSuck", ABAnimation::Anim_BurstSuck, 1},
               {"SimpleMove", ABAnimation::Anim_SimpleMove, 0.33f},
               {"TossUp", ABAnimation::Anim_TossUp, 1},
               {"CurveUp", ABAnimation::Anim_CurveUp, 1},
               {"TossArcUp", ABAnimation::Anim_TossArcUp, 1},
               {"FountainFly3D", ABAnimation::Anim_FountainFly3D, 1.3f}};
  for (const auto& each : paths) {
    Ref<Node> art = ABAnimation::SpriteMaker(Coin);
    Sequence flight = each.path(Sequence(), art, Vector{3, -4}, 1);
    EXPECT_NEAR(flight.duration(), each.duration, 0.001f) << each.name;
    // Longer than the longest path, so each has come to rest before its place is compared.
    stage.run(1.4f);
    EXPECT_LT((art->worldPosition() - Vector{3, -4}).length(), 0.001f) << each.name;
  }
}

TEST_F(FlightsTest, TargetsAreFoundInManyWays) {
  // The default receiver is a list of names, stored as JSON inside a string. No node is called
  // "none", so the search goes on to "bag".
  TypeSelect::Register(std::make_shared<TypeTable>(
      "settings",
      *Json::Read(
          R"({"1": {"id": 1, "name": "atob_recevier_default", "value": "[\"none\", \"bag\"]"}})")));
  Node& bag = element("bag", {100, 200});
  Node& wide = element("wide", {0, 300});
  // With the pivot in a corner the node's position and its centre differ. This shows that a flight
  // aims at the centre.
  wide.setPivot({0, 0});
  Node& hidden = element("hidden");
  hidden.hide();
  const Vector point{1, 2, 3};
  EXPECT_EQ(ScreenPosition(point).position(), point);
  EXPECT_EQ(ScreenPosition(wide).position(), wide.centre());
  // The first name that is shown wins: "hidden" is passed over, and "bag" is not reached.
  EXPECT_EQ(ScreenPosition(R"(["hidden", "wide", "bag"])").position(), wide.centre());
  // A hidden receiver, like none at all in the next line, leads to the default one.
  EXPECT_EQ(ScreenPosition("hidden").position(), bag.worldPosition());
  EXPECT_EQ(ScreenPosition(nullptr).position(), bag.worldPosition());
  // Seen by a camera that looks elsewhere.
  Camera& other = Node::Make("other").add<Camera>();
  other.node().setPosition({100, 0, -10});
  // The place is carried over by way of the screen. What the main camera sees at x = 1 lies at 1 +
  // 100 = 101 for a camera standing 100 further to the right.
  const Vector moved = ScreenPosition(point, Camera::Main(), other).position();
  EXPECT_NEAR(moved.x, 101, 0.001f);
  EXPECT_NEAR(moved.y, 2, 0.001f);
  ScreenPosition gone(wide);
  // The target is destroyed after it was chosen. Asking for its position must then give the zero
  // vector instead of touching the dead node.
  destroy(wide);
  stage.frame();
  EXPECT_EQ(gone.position(), Vector());
}

TEST_F(FlightsTest, NodesAreHandedOverByName) {
  Node& card = element("card");
  ABAnimation::PRegister("puCard", card);
  EXPECT_EQ(ABAnimation::PGet("puCard"), &card);
  // Removes the name and destroys the node with it. The second call at the end finds no such name
  // and must do nothing.
  ABAnimation::PDestroy("puCard");
  EXPECT_FALSE(ABAnimation::PExists("puCard"));
  EXPECT_TRUE(card.dying());
  ABAnimation::PDestroy("puCard");
}

// --- The configurable flight ---

TEST_F(FlightsTest, TheCounterWaitsForTheLastCopy) {
  // The counter and the flight's receiver share a panel, and the counter follows the amount in the
  // row. The flight must hold the counter back until its last copy has landed, although the amount
  // changes at once.
  auto& server = OstrandAuthorityServer::Singleton();
  server.addDef("user", Json::Read(R"({"currencies": ["id"]})")->map());
  Held<OstrandObject> user = server.get(7, "user");
  Held<OstrandRow> coins = user->getRowSet("currencies").create(Map{{"amount", 40}}, 1);
  Node& panel = element("panel", {300, 700});
  element("coinIcon", {}, &panel);
  auto& label = element("label", {}, &panel).add<Text>();
  auto& counter = label.node().add<PolishingTextTween>();
  counter.setOml(OstrandML::Make(
      R"([{"type": "cell", "rowSet": "currencies", "rowKey": "1", "column": "amount", "operator": ">=", "target": 1}])",
      1, user));

  int done = 0, frames = 0;
  auto flight = PolishingAtoB::Make();
  flight->setArtSourceSprite(Coin)
      .setTo("coinIcon")
      .setAnimation(PolishingAtoB::Animation::CurveUp);
  flight->setAmount(3, 0.2f).setDuration(0.5f).setPooling(true).setPauseTextTween(true);
  flight->setCallback([&] { ++done; }).play();
  // The amount changes after play(), when the counter is already paused. The other way round the
  // new number could show before the coins arrive.
  coins->set("amount", 70);
  // Ends with the flight's callback. The limit of 100 frames keeps a flight that never ends from
  // hanging the test.
  for (; !done && frames < 100; ++frames) {
    EXPECT_EQ(label.text(), "40");
    stage.frame();
  }
  // The third copy starts after 2 * 0.2 seconds and flies for 0.5, which makes 0.9 seconds or 54
  // frames.
  EXPECT_NEAR(frames, 0.9f * 60, 3);
  stage.run(0.3f);
  EXPECT_EQ(label.text(), "70");
  EXPECT_EQ(flying(), 0u);
}

TEST_F(FlightsTest, AFlightEndsWhateverItsAmountAndLeavesNothingBehind) {
  for (int amount : {-1, 0, 2}) {
    int done = 0, landed = 0;
    // Watches the flight without keeping it alive. The only strong reference of the test ends with
    // the block below, so the flight must hold itself until it is over and then let go.
    std::weak_ptr<PolishingAtoB> left;
    {
      auto flight = PolishingAtoB::Make();
      flight->setArtSourceSprite(Coin).setAmount(amount, 0.1f).setCallback([&] { ++done; });
      flight->setIndividualCallback([&] { ++landed; }).play();
      left = flight;
    }
    stage.run(1.5f);
    // The final callback comes once even if nothing flies, because a caller may be waiting for it.
    // The individual one comes once per copy, thus not at all for -1 and 0.
    EXPECT_EQ(done, 1) << amount;
    EXPECT_EQ(landed, std::max(amount, 0));
    EXPECT_TRUE(left.expired()) << amount;
  }
}

TEST_F(FlightsTest, ABurstOutlivesItsScreenQuietly) {
  bool done = false;
  for (auto path : {ABAnimation::Anim_PopFly3D, ABAnimation::Anim_PopFly3D_Mild})
    ABAnimation::Burst_Sprite(Sequence(), path, Coin, Vector(), Vector{1, 1}, 3, 0.5f, 0.2f)
        .then([&] { done = true; });
  stage.run(0.1f);
  // Loads the scene anew while copies are in the air. The sequences go on without their art and
  // must still reach the callback, with no error reported.
  Scene::Load("Game");
  stage.run(1.2f);
  EXPECT_TRUE(done);
}

TEST_F(FlightsTest, EveryAnimationEndsAtItsReceiver) {
  // By their order in PolishingAtoB::Animation.
  const float durations[] = {0.76f, 1, 1, 0.7f, 0.33f, 0.66f, 0.33f, 1, 1, 1, 1, 1, 1, 1};
  // The number is cast to the enum, so the durations above must keep its order and its count of
  // 14.
  for (int i = 0; i < 14; ++i) {
    auto flight = PolishingAtoB::Make();
    flight->setArtSourceSprite(Coin).setTo(Vector{3, -4}).setAnimation(PolishingAtoB::Animation(i));
    // The art has to remain after landing, since its final place is read from targetObject()
    // below. The final rotation must not shift it away from the receiver.
    flight->setPostArtHandler(PolishingAtoB::PostArtHandler::Remain).setRotationFinal(30);
    // Receives the sequence of the single copy, whose full length can be compared before it has
    // run.
    flight->setInstanceCallback(
        [&](Node&, Sequence s) { EXPECT_NEAR(s.duration(), durations[i], 0.001f) << i; });
    flight->play();
    stage.run(1.1f);
    EXPECT_LT((flight->targetObject()->worldPosition() - Vector{3, -4}).length(), 0.001f) << i;
  }
}

TEST_F(FlightsTest, ParkedArtFliesAgainAsItWas) {
  // Flies once and returns the art used. Scale and alpha are checked right after play(), before a
  // frame has passed, so on the second flight they show whether the traces of the first fading
  // were removed.
  auto fly = [&] {
    auto flight = PolishingAtoB::Make();
    flight->setArtSourceSprite(Coin)
        .setTo(Vector{1, 1})
        .setAnimation(PolishingAtoB::Animation::FadeAway);
    flight->setPooling(true).play();
    Ref<Node> art = flight->targetObject();
    EXPECT_EQ(art->scale().x, 1);
    EXPECT_EQ(art->get<Image>()->alpha(), 1);
    stage.run(1.1f);
    return art;
  };
  Ref<Node> art = fly();
  EXPECT_FALSE(art->shown());
  // The second flight must take the very node that the first one parked, although the first flight
  // object is gone by then.
  EXPECT_EQ(fly(), art);
}

TEST_F(FlightsTest, ArtCanFillItsReceiver) {
  Node& slot = element("slot", {200, 200});
  slot.setSizeDelta({300, 240});
  Node& card = element("card");
  auto flight = PolishingAtoB::Make();
  // After landing the card becomes a child of the slot and takes over its size of 300 by 240, not
  // just its position.
  flight->setArt(card)
      .setTo(slot)
      .setPostArtHandler(PolishingAtoB::PostArtHandler::ReparentFit)
      .play();
  stage.run(1);
  EXPECT_EQ(card.parent(), &slot);
  EXPECT_EQ(card.rect(), slot.rect());
  expectAt(card, slot.worldPosition());
}

// --- From station to station ---

TEST_F(FlightsTest, AnObjectTravelsFromStationToStation) {
  Node& chest = element("chest", {-200, 0});
  Node& bag = element("bag", {300, -500});
  Node& prize = element("prize");
  // Collects the callbacks in the order they run, so one string checks both order and count.
  std::string order;
  auto player = PolishingAtoBtoC::Obtain("prize", prize);
  player->appendPopIn([&] { order += "popped "; });
  player->appendLockTo(chest, [&] { order += "free "; });
  // The object is made invisible when the step is appended, so that it does not flash at full size
  // before it pops in.
  EXPECT_EQ(prize.scale().x, 0);
  stage.run(0.5f);
  // The station moves while the object is locked to it, and the object must follow within the next
  // frames.
  chest.setAnchored({-100, 50});
  stage.frame(2);
  expectAt(prize, chest.worldPosition());
  // A lock has no end of its own. Its callback comes only when the next step takes the object
  // away, so "free" is still missing here.
  EXPECT_EQ(order, "popped ");
  player->appendSlideTo("bag", true, [&] { order += "there "; });
  // Steps towards a receiver that cannot be found are passed over. The queue must not get stuck on
  // them.
  player->appendSlideTo("nowhere");
  player->appendPositionOn("nowhere");
  player->appendDelay(0.2f);
  // A callback that throws is reported, and the queue still goes on to dispose of the object.
  player->appendCallback([] { throw std::runtime_error("a broken view"); });
  player->appendDispose();
  stage.expectError("a broken view");
  stage.run(0.35f);
  EXPECT_EQ(order, "popped free there ");
  expectAt(prize, bag.worldPosition());
  EXPECT_TRUE(PolishingAtoBtoC::Exists("prize"));
  // The Ref turns empty when the node is destroyed, whereas the plain reference could no longer be
  // used.
  Ref<Node> gone = prize;
  stage.run(0.2f);
  EXPECT_FALSE(gone);
  EXPECT_FALSE(PolishingAtoBtoC::Exists("prize"));
  player->appendScale(1);  // is ignored
}

// The name "prize" passes from one player to another while the first still has steps to do. The
// old player finishes them and destroys its own object, but it must leave the second object and
// the name's new owner alone.
TEST_F(FlightsTest, AReplacedPlayerLeavesItsSuccessorAlone) {
  Ref<Node> first = element("first"), second = element("second");
  auto old = PolishingAtoBtoC::Obtain("prize", *first);
  old->appendDelay(0.2f);
  old->appendLayerChange(CanvasManager::Layer::UI);
  old->appendDispose();
  PolishingAtoBtoC::Obtain("prize", *second);
  stage.run(0.5f);
  EXPECT_FALSE(first);
  ASSERT_TRUE(second);
  // Taking the name again for the same object replaces the player only. Clearing up the old one
  // must not destroy the object, not even a frame later.
  PolishingAtoBtoC::Obtain("prize", *second);  // the same object anew
  stage.frame();
  EXPECT_TRUE(second);
  EXPECT_TRUE(PolishingAtoBtoC::Exists("prize"));
}

// Two pops one after the other: the first is done within 1.2 seconds, and the whole ends between
// 2.2 and 2.4 seconds. The step callback counts single pops, the other one comes once at the end,
// and the star rests at a scale of 0.98.
TEST_F(FlightsTest, ObjectsPopInTheirRhythm) {
  Node& star = element("star");
  int popped = 0, done = 0;
  auto pops = PolishingPopObject::Make();
  pops->setTargetObj(star)
      .setAmount(2)
      .setOnStepDoneCallback([&] { ++popped; })
      .setAllDoneCallback([&] { ++done; });
  pops->play();
  stage.run(1.2f);
  EXPECT_EQ(popped, 1);
  stage.run(1);
  EXPECT_EQ(done, 0);
  stage.run(0.2f);
  EXPECT_EQ(done, 1);
  EXPECT_FLOAT_EQ(star.scale().x, 0.98f);
}

}  // namespace
