/*
 * Drives tweens and sequences on a stage whose time moves in set frames, then checks node
 * positions, scales and angles and the order in which actions ran. Actions from say() and tweens
 * from item() append words to one shared string; take() hands it over and empties it, so a check
 * covers what was said since the last take(). The fixture's constructor empties it too, so words
 * of an earlier test cannot leak in. run() steps in frames of 0.01 seconds, while two tests call
 * stage.frame() with longer ones. The last test needs no stage and compares eased() with a table.
 */
#include "engine/tween/Tween.h"

#include "support/Stage.h"

namespace {

std::string said;
std::string take() { return std::exchange(said, ""); }
auto say(std::string what) {
  return [what] { said += what + " "; };
}

struct TweenTest : testing::Test {
  // Members are initialised in the order written, so the stage stands before the nodes are made
  // and the clock is read.
  Stage stage;
  Node& node = Node::Make("node");
  Node& other = Node::Make("other");
  double born = Clock::App().now;

  TweenTest() { take(); }
  // Says when it begins.
  Tween item(std::string name, float seconds) {
    // Copies of the lambda share this flag through the pointer, so an item writes one entry
    // however often it is called or copied.
    auto begun = std::make_shared<bool>(false);
    return Tween::Number(0, 1, seconds, [=, this](double) {
      if (std::exchange(*begun, true)) return;
      char text[40];
      // born is read through this when the item begins, so the time counts from whatever the test
      // last stored there.
      std::snprintf(text, sizeof text, "%s@%.2f ", name.c_str(), Clock::App().now - born);
      said += text;
    });
  }
  // The added 0.5 rounds to the nearest whole frame, so a product just below a whole number loses
  // none: run(0.25f) makes 25 frames.
  void run(float seconds) { stage.frame(int(seconds * 100 + 0.5f), 0.01f); }
};

TEST_F(TweenTest, ItemsOfASequenceBeginWhereTheyWereAdded) {
  struct {
    const char* begins;
    std::function<void(Sequence&)> add;
  } cases[] = {
      {"a@0.01 b@0.20 c@0.40 d@1.40 ",
       [&](Sequence& s) {
         // A join starts where the item added before it began, after that item's own delay: b at
         // 0.2, c at 0.2 + 0.2 = 0.4. An append starts at the end of all, here when c ends at 1.4.
         s.append(item("a", 1))
             .join(item("b", 1).delay(0.2f))
             .join(item("c", 1).delay(0.2f))
             .append(item("d", 1));
       }},
      {"0@0.01 1@0.10 2@0.30 3@0.60 4@1.00 ",
       [&](Sequence& s) {
         // The delays add up, as each join counts from the one before: 0, 0.1, 0.1 + 0.2 = 0.3,
         // 0.6, 1.0.
         for (int i = 0; i < 5; ++i) s.join(item(std::to_string(i), 0.3f).delay(float(i) * 0.1f));
       }},
      {"a@0.01 c@0.50 b@0.75 d@0.80 ",
       [&](Sequence& s) {
         // The wait moves the end from 0.5 to 0.75, where b begins; the insert names its own time
         // and leaves that end alone.
         s.append(item("a", 0.5f))
             .wait(0.25f)
             .append(item("b", 0.1f))
             .insert(0.5f, item("c", 0.1f));
         // The item added last is c, not the one that ends last, so d begins at 0.5 + 0.3 = 0.8.
         s.join(item("d", 0.1f).delay(0.3f));
       }},
      {"a@0.01 b@0.60 c@1.10 d@1.10 ",  // loops and rates count; an action takes no time
       [&](Sequence& s) {
         // Three loops of 0.2 take 0.6 seconds and one second at rate 2 takes 0.5, so the action
         // stands at 1.1 and c and d join it there.
         s.append(item("a", 0.2f).loops(3)).append(item("b", 1).rate(2)).call([] {});
         s.join(item("c", 1)).join(item("d", 1));
       }},
      {"a@0.10 b@0.30 c@0.70 ",  // one sequence inside another
       [&](Sequence& s) {
         // The inner sequence's delay shifts all it holds: a at 0.1, b at 0.3, and its end, where
         // c begins, at 0.7.
         s.append(Sequence().append(item("a", 0.2f)).append(item("b", 0.4f)).delay(0.1f))
             .append(item("c", 1));
       }},
  };
  for (const auto& each : cases) {
    // Set anew for each case, since the clock runs on from one to the next.
    born = Clock::App().now;
    Sequence sequence;
    each.add(sequence);
    // Longer than the longest case, which ends at 2.4 seconds, so no sequence may still be
    // running.
    run(3);
    EXPECT_EQ(take(), each.begins);
    EXPECT_FALSE(sequence.running());
  }
}

TEST_F(TweenTest, OneLongFrameRunsEverythingInOrder) {
  // The items take 0.1 + 0.05 + 3 * 0.05 = 0.3 seconds, less than the one frame of 0.33. The
  // action that writes x proves that the first move had reached its end before the next item
  // began.
  Sequence()
      .append(Tween::LocalMoveX(node, 10, 0.1f).then(say("moved")))
      .call([&] { said += "x=" + std::to_string(int(node.position().x)) + " "; })
      .append(Tween::LocalMoveX(node, 5, 0.05f).by())
      .append(Tween::Number(0, 1, 0.05f, [](double) {}).loops(3).eachPass(say("pass")))
      .call(say("last"))
      .then(say("then"));
  stage.frame(1, 0.33f);
  EXPECT_EQ(take(), "moved x=10 pass pass pass last then ");
  // by() counts from where the first move ended: 10 + 5.
  EXPECT_EQ(node.position().x, 15);
}

TEST_F(TweenTest, BeginsInTheFrameAfterTheOneInWhichItWasMade) {
  Sequence().then(say("empty"));
  // The timer makes the tween in the middle of the first frame. That frame's 0.25 seconds must not
  // count for it, so x is still 0 after it and 0.25 after the next.
  Timer::After(nullptr, 0, [&] { Tween::LocalMoveX(node, 1, 1).ease(Ease::Linear); });
  stage.frame(1, 0.25f);
  EXPECT_EQ(take(), "empty ");
  EXPECT_EQ(node.position().x, 0);
  stage.frame(1, 0.25f);
  EXPECT_EQ(node.position().x, 0.25f);
}

TEST_F(TweenTest, PassesRepeatTurnBackOrGoOn) {
  struct {
    Loop loop;
    // At 1.25 seconds a quarter of the second pass is done: Restart stands at 2.5, Yoyo on its way
    // back at 7.5, and Add, which begins where the last pass ended, at 12.5. The third Yoyo pass
    // runs forwards again and ends at 10.
    float at[5];  // after 0.5, 1.25, 1.75, 2.75 and 4 seconds
  } cases[] = {{Loop::Restart, {5, 2.5f, 7.5f, 7.5f, 10}},
               {Loop::Yoyo, {5, 7.5f, 2.5f, 7.5f, 10}},
               {Loop::Add, {5, 12.5f, 17.5f, 27.5f, 30}}};
  // Steps between the moments above, not the moments themselves.
  const float times[] = {0.5f, 0.75f, 0.5f, 1, 1.25f};
  for (const auto& each : cases)
    for (bool sequence : {false, true}) {
      node.setPosition({});
      Tween tween = Tween::LocalMoveX(node, 10, 1).ease(Ease::Linear);
      if (sequence)
        Sequence().append(tween).loops(3, each.loop);
      else
        tween.loops(3, each.loop);
      for (int i = 0; i < 5; ++i) {
        run(times[i]);
        EXPECT_NEAR(node.position().x, each.at[i], 0.01f)
            << int(each.loop) << " in sequence " << sequence << ", " << i;
      }
    }
}

TEST_F(TweenTest, ASequenceRunsBackThroughAllItsItems) {
  // One round takes 2 seconds and the way back mirrors it, so 2.5 seconds show the same state as
  // 1.5: x halfway back to 0 and the scale halfway to 3.
  Sequence()
      .append(Tween::LocalMoveX(node, 10, 1).ease(Ease::Linear))
      .call(say("middle"))
      .append(Tween::LocalMoveX(node, 0, 1).ease(Ease::Linear))
      .join(Tween::Scale(node, 3, 1).ease(Ease::Linear))
      .loops(-1, Loop::Yoyo);
  run(2.5f);
  EXPECT_NEAR(node.position().x, 5, 0.01f);
  EXPECT_NEAR(node.scale().x, 2, 0.01f);
  EXPECT_EQ(take(), "middle ");
  // At 3.5 seconds the round has run back to 0.5. The action is passed a second time, and the
  // scale must be exactly what it was before its tween began.
  run(1);
  EXPECT_NEAR(node.position().x, 5, 0.01f);
  EXPECT_EQ(node.scale().x, 1);
  EXPECT_EQ(take(), "middle ");
  // At 5.5 seconds, 1.5 into the third round, the sequence runs forwards again.
  run(2);
  EXPECT_NEAR(node.scale().x, 2, 0.01f);
}

TEST_F(TweenTest, StartsFromWhatItWasTold) {
  node.setPosition({4, 1});
  Tween::LocalMove(node, {2, 2}, 1).by().delay(1);
  node.setPosition({5, 1});
  run(2);
  EXPECT_EQ(node.position(), (Vector{7, 3}));  // read after the delay

  Tween::LocalMoveX(node, -3, 1).from().delay(1);
  EXPECT_EQ(node.position().x, -3);  // at once
  run(2);
  EXPECT_EQ(node.position().x, 7);
  // With both, the start is relative and the goal is the present place: it jumps to 7 - 3 = 4 and
  // moves back to 7.
  Tween::LocalMoveX(node, -3, 1).from().by();
  EXPECT_EQ(node.position().x, 4);
  run(1);
  EXPECT_EQ(node.position().x, 7);

  // With speed() the 5 means units per second: from 7 to 17 are 10 units, hence 2 seconds.
  Tween speedy = Tween::LocalMoveX(node, 17, 5).speed().ease(Ease::Linear).then(say("there"));
  EXPECT_EQ(speedy.duration(), 2);
  run(1);
  EXPECT_NEAR(node.position().x, 12, 0.01f);
  run(1);
  EXPECT_EQ(take(), "there ");
}

TEST_F(TweenTest, TurnsTheWayItWasTold) {
  // Short takes the nearer way, 350 to 20 over 30 degrees. Full takes the numbers as they are, so
  // the same pair turns back by 330 and stands at 185 halfway. Add turns by the given angles on
  // top of the present ones: 90 + 720 passes 450 and ends at 810, both equal to 90.
  struct {
    Vector from, to;
    Spin spin;
    Vector half, end;
  } cases[] = {
      {{0, 0, 350}, {0, 0, 20}, Spin::Short, {0, 0, 5}, {0, 0, 20}},
      // Half a turn: the positive way.
      {{0, 0, 10}, {0, 0, 190}, Spin::Short, {0, 0, 100}, {0, 0, 190}},
      {{0, 0, 190}, {0, 0, 10}, Spin::Short, {0, 0, 280}, {0, 0, 10}},
      {{0, 0, 0}, {0, 0, 540}, Spin::Full, {0, 0, 270}, {0, 0, 180}},
      {{0, 0, 350}, {0, 0, 20}, Spin::Full, {0, 0, 185}, {0, 0, 20}},
      {{0, 0, 90}, {0, 0, 720}, Spin::Add, {0, 0, 90}, {0, 0, 90}},
      {{0, 90, 0}, {0, 0, 60}, Spin::Add, {0, 90, 30}, {0, 90, 60}},
  };
  auto near = [](Vector a, Vector b) {
    Vector off = a - b;
    // The remainder lies between -180 and 180, so 370 and 10 count as the same angle.
    for (float* angle : {&off.x, &off.y, &off.z}) *angle = std::remainder(*angle, 360.f);
    return off.length() < 0.05f;
  };
  for (const auto& each : cases) {
    node.setAngles(each.from);
    Tween::Turn(node, each.to, 1, each.spin).ease(Ease::Linear);
    run(0.5f);
    EXPECT_TRUE(near(node.angles(), each.half)) << &each - cases << ": " << node.angles().z;
    run(0.5f);
    EXPECT_TRUE(near(node.angles(), each.end)) << &each - cases << ": " << node.angles().z;
  }
}

TEST_F(TweenTest, ShakesAroundItsPlaceAndComesBack) {
  node.setPosition({3, 3});
  Tween::Shake(node, 1, {2, 0, 0}, 10);
  // The shake must be visible, stay within its strength of 2 and leave the axis of strength 0
  // alone.
  float farthest = 0;
  for (int i = 0; i < 100; ++i) {
    run(0.01f);
    farthest = std::max(farthest, std::abs(node.position().x - 3));
    EXPECT_EQ(node.position().y, 3);
  }
  EXPECT_GT(farthest, 0.5f);
  EXPECT_LE(farthest, 2);
  EXPECT_EQ(node.position(), (Vector{3, 3}));
}

TEST_F(TweenTest, SpiralsGoOutwards) {
  Tween::Spiral(node, 1, 10, 2).ease(Ease::Linear);
  // After a quarter of the time, one of the two turns is half done and the radius is 2.5, which
  // points to the left.
  run(0.25f);
  EXPECT_NEAR(node.position().x, -2.5f, 0.01f);
  run(0.75f);
  EXPECT_EQ(node.position(), (Vector{10, 0}));
}

TEST_F(TweenTest, CanBeStoppedFinishedAndBegunAnew) {
  Tween tween = Tween::LocalMoveX(node, 10, 1).ease(Ease::Linear).delay(0.5f).then(say("done"));
  run(1);
  tween.pause();
  run(1);
  EXPECT_NEAR(node.position().x, 5, 0.01f);
  tween.play();
  run(0.2f);
  EXPECT_NEAR(node.position().x, 7, 0.01f);
  // The delay runs again as well; without it x would be 5 half a second later, not 0.
  tween.restart();
  run(0.5f);
  EXPECT_EQ(node.position().x, 0);
  run(0.25f);
  tween.finish();
  EXPECT_EQ(node.position().x, 10);
  EXPECT_EQ(take(), "done ");
  // A tween that has ended has nothing left to finish, so its action does not run twice.
  tween.finish();
  run(1);
  EXPECT_EQ(take(), "");
  tween.restart();
  run(1.5f);
  EXPECT_EQ(take(), "done ");
  tween.playBack();
  run(0.25f);
  EXPECT_NEAR(node.position().x, 7.5f, 0.01f);
  tween.stop();
  run(1);
  EXPECT_NEAR(node.position().x, 7.5f, 0.01f);
  EXPECT_EQ(take(), "");

  Tween endless = Tween::LocalMoveX(node, 20, 1).loops(-1, Loop::Yoyo).then(say("over"));
  // Passes of 1 second: at 3.5 the fourth, a way back, is half done. Finishing an endless tween
  // ends the pass it is in.
  run(3.5f);
  endless.finish();
  EXPECT_NEAR(node.position().x, 7.5f, 0.01f);  // the end of the way back
  EXPECT_EQ(take(), "over ");
}

TEST_F(TweenTest, ActionsMayStopAndRestartTheirOwnSequence) {
  Tween sequence;
  int round = 0;
  // Captures by reference, so the action sees the sequence that is assigned to the variable
  // further down.
  auto again = [&] {
    if (++round < 3)
      sequence.restart();
    else
      sequence.stop();
  };
  // The action runs at 0.1, 0.2 and 0.3 seconds. Both restart and stop drop the rest of the round,
  // so the second action is not reached.
  sequence = Sequence().wait(0.1f).call(again).call(say("never"));
  run(1);
  EXPECT_EQ(round, 3);
  EXPECT_EQ(take(), "");
}

TEST_F(TweenTest, WhatIsGoneEndsATweenButNoFlow) {
  Tween::LocalMoveX(node, 1, 1).then(say("single"));
  Sequence()
      .append(Tween::LocalMoveX(node, 1, 1))
      .call(say("next"))
      .append(Tween::Scale(other, 2, 1))
      .then(say("end"));
  Tween endless = Sequence().append(Tween::Scale(node, 2, 0.1f)).call(say("again")).loops(-1);
  // Short of the endless sequence's first pass of 0.1 seconds, so "again" has not been said when
  // the node goes.
  run(0.05f);
  destroy(node);
  // The mixed sequence has said nothing yet: the move whose node is gone still takes its full
  // second, and "next" comes after it.
  run(0.5f);
  EXPECT_FALSE(endless.running());
  EXPECT_EQ(take(), "");
  run(2);
  EXPECT_EQ(take(), "next end ");
  EXPECT_EQ(other.scale().x, 2);
}

TEST_F(TweenTest, StopReachesIntoSequences) {
  Tween alone =
      Sequence().append(Sequence().append(Tween::LocalMoveX(node, 1, 1))).call(say("alone"));
  Sequence()
      .append(Tween::LocalMoveX(node, 1, 1))
      .join(Tween::Scale(other, 2, 1))
      .call(say("mixed"));
  Tween::Number(0, 1, 1, [](double) {}).on(node).then(say("number"));
  run(0.5f);
  float place = node.position().x;
  // Ends what works on this node alone, nested sequences and a number tied to it by on() included,
  // without their actions. The mixed sequence goes on for the other node.
  Tween::Stop(&node);
  EXPECT_FALSE(alone.running());
  run(1);
  EXPECT_EQ(node.position().x, place);
  EXPECT_EQ(other.scale().x, 2);
  EXPECT_EQ(take(), "mixed ");
}

TEST_F(TweenTest, TheYoungestOfTwoWins) {
  Tween::LocalMoveX(node, 10, 1).then(say("first"));
  Tween::LocalMoveX(node, -10, 2).then(say("second"));
  run(1);
  EXPECT_LT(node.position().x, 0);
  // The older tween loses the position but still runs to its end and says so.
  EXPECT_EQ(take(), "first ");
  run(1);
  EXPECT_EQ(node.position().x, -10);
}

TEST_F(TweenTest, AFailingActionEndsAlone) {
  stage.expectError("stumbled");
  stage.expectError("endless tween");
  // The error is reported and the next item follows. An endless item would keep the sequence from
  // ending, so that is reported too and the end still comes within 0.2 seconds.
  Sequence()
      .call([] { throw std::runtime_error("stumbled"); })
      .append(Tween::LocalMoveX(node, 1, 0.1f).loops(-1))
      .then(say("then"));
  run(0.2f);
  EXPECT_EQ(take(), "then ");
}

TEST(EaseTest, Values) {
  struct {
    Ease ease;
    double quarter, half, threeQuarters;
  } cases[] = {
      {Ease::Linear, 0.25, 0.5, 0.75},
      {Ease::InSine, 0.0761, 0.2929, 0.6173},
      {Ease::OutQuad, 0.4375, 0.75, 0.9375},
      {Ease::InOutCubic, 0.0625, 0.5, 0.9375},
      {Ease::OutQuart, 0.6836, 0.9375, 0.9961},
      {Ease::InQuint, 0.00098, 0.03125, 0.2373},
      {Ease::OutExpo, 0.8232, 0.9688, 0.9945},
      {Ease::InOutCirc, 0.0670, 0.5, 0.9330},
      {Ease::InBack, -0.0641, -0.0877, 0.1826},
      {Ease::OutBack, 0.8174, 1.0877, 1.0641},
      {Ease::OutElastic, 0.9116, 1.0156, 1.0055},
      {Ease::OutBounce, 0.4727, 0.7656, 0.9727},
  };
  for (const auto& each : cases) {
    EXPECT_NEAR(eased(each.ease, 0.25), each.quarter, 0.0001) << int(each.ease);
    EXPECT_NEAR(eased(each.ease, 0.5), each.half, 0.0001) << int(each.ease);
    EXPECT_NEAR(eased(each.ease, 0.75), each.threeQuarters, 0.0001) << int(each.ease);
  }
  // Counts through the enum, so its values must run without gaps from 0 to InOutBounce.
  for (int ease = 0; ease <= int(Ease::InOutBounce); ++ease) {
    EXPECT_EQ(eased(Ease(ease), 0), 0);
    // Exact on purpose: 1 - 2^(-10t), which fits the OutExpo row, would give 0.999 here.
    EXPECT_EQ(eased(Ease(ease), 1), 1);
    // Right beside the ends no curve may jump. A rise shaped like a quarter circle already stands
    // at 0.014 here, hence the wide tolerance.
    EXPECT_NEAR(eased(Ease(ease), 0.0001), 0, 0.02);
    EXPECT_NEAR(eased(Ease(ease), 0.9999), 1, 0.02) << ease;
  }
}

}  // namespace
