/*
 * Feeds the queue with work that takes no real time: a piece just moves the clock of the fixture
 * on, and the queue measures that. The tests then look at the order in which guests were served
 * and at how long the queue rested.
 */
#include "backend/wire/Queue.h"

#include <gtest/gtest.h>

using backend::Queue;

namespace {
class QueueTest : public testing::Test {
 protected:
  void ask(const std::string& name, const Queue::Guest& guest, double seconds) {
    // Runs after ask() has returned, hence the copies of name and seconds.
    queue.enter(guest, [=, this] {
      now += seconds;
      served += name + " ";
    });
  }
  double serveAll() {  // the seconds for which it rested
    double rested = 0;
    // serve() returns how long to wait before the next call, and 1000 or more once nothing is
    // left. The pause is put on the clock, or the rest would never end.
    for (double pause = 0; (pause = queue.serve()) < 1000; now += pause) rested += pause;
    return rested;
  }

  double now = 1000;
  std::string served;
  Queue queue{[this] { return now; }, [this] { return now; }};
};

const Queue::Guest rude{1, "192.0.2.1"}, mate{2, "192.0.2.1"}, other{3, "192.0.2.2"}, here{4, ""},
    stranger{0, "192.0.2.3"}, busy{5, "192.0.2.4"};
}  // namespace

TEST_F(QueueTest, WhoeverMakesOthersWaitIsLast) {
  for (int i = 0; i < 3; ++i) ask("", rude, 0.01);
  for (int i = 0; i < 60; ++i) ask("", mate, 0.001);  // works as long, but in small pieces
  for (int i = 0; i < 20; ++i) ask("", here, 0.001);  // no more than usual
  serveAll();
  // Even the nameless pieces have left spaces.
  served = "";
  for (int i = 0; i < 2; ++i) ask("rude", rude, 0.01);
  ask("other", other, 0.001);
  ask("mate", mate, 0.001);
  ask("here", here, 0.001);
  ask("stranger", stranger, 0.001);
  EXPECT_EQ(serveAll(), 0);
  EXPECT_EQ(served, "other here stranger mate rude rude ");
}

TEST_F(QueueTest, RestsBetweenThePiecesOfWhoeverAsksTooMuch) {
  for (int i = 0; i < 100; ++i) ask("", rude, 0.02);
  // 100 pieces of 0.02 are 2 seconds of work, so it rests more than twice as long.
  EXPECT_GT(serveAll(), 4);
  now += 1;
  for (int i = 0; i < 2; ++i) ask("rude", rude, 0.02);
  EXPECT_EQ(queue.serve(), 0);
  // This pause is not put on the clock, so it is still due when the other asks.
  EXPECT_GT(queue.serve(), 0);
  served = "";
  ask("other", other, 0.001);
  EXPECT_EQ(queue.serve(), 0) << "for him it does not";
  EXPECT_EQ(served, "other ");
  // Together 0.6 seconds.
  for (int i = 0; i < 30000; ++i) ask("", busy, 0.00002);  // each is over at once
  serveAll();
  now += 1;
  ask("rude", rude, 0.02);
  EXPECT_EQ(queue.serve(), 0);
  served = "";
  ask("busy", busy, 0.00002);
  ask("other", other, 0.001);
  EXPECT_EQ(queue.serve(), 0) << "nor for who comes after somebody for whom it does";
  EXPECT_EQ(served, "other ");
  serveAll();
  now += 600;
  ask("", rude, 0.02);
  ask("", rude, 0.02);
  EXPECT_EQ(serveAll(), 0) << "forgiven";
}

TEST_F(QueueTest, ASchoolDoesNotWaitForItself) {
  // 1.5 seconds of work from one address, but 0.002 for each pupil once signed in.
  for (int pupil = 0; pupil < 300; ++pupil) {
    ask("", {0, "192.0.2.1"}, 0.003);  // signs in
    ask("", {1000 + pupil, "192.0.2.1"}, 0.002);
  }
  EXPECT_EQ(serveAll(), 0);
}

TEST_F(QueueTest, ASlowMachineDoesNotRestForWhoeverJustComesIn) {
  // 0.4 seconds for each player, 20 in all.
  for (int64_t player = 1000; player < 1050; ++player)
    for (int i = 0; i < 10; ++i) ask("", {player, "192.0.2." + std::to_string(player)}, 0.04);
  EXPECT_EQ(serveAll(), 0);
}
