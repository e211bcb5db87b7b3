/*
 * Follows a line of the log from the call that writes it to those who listen, and to the files on
 * disk. Lines of any thread wait until Log::Deliver passes them to the listeners of Log::Added;
 * the fixture is one of them and keeps the texts and the last stack. The waiting lines are shared
 * by the whole program, so SetUp delivers old ones before it starts to listen.
 */
#include "base/Log.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <thread>

#include "base/Clock.h"
#include "base/Event.h"

namespace fs = std::filesystem;

struct LogTest : testing::Test {
  std::vector<std::string> heard;
  std::string stack;

  // Declared after the members its listener writes to, so it is destroyed before them.
  Subscription sub;

  void SetUp() override {
    Log::Deliver();  // what other tests left
    sub = Log::Added->add([this](const std::string& text, const std::string& calls, Log::Level) {
      heard.push_back(text);
      stack = calls;
    });
  }
};

TEST_F(LogTest, LinesOfAllThreadsAreHeardWhenDelivered) {
  Log::Debug("first");
  // Joined at once, so that the second line is surely written after the first and before the
  // check.
  std::thread([] { Log::Warning("second"); }).join();
  EXPECT_TRUE(heard.empty());
  Log::Deliver();
  // A second delivery must not repeat anything.
  Log::Deliver();
  EXPECT_EQ(heard, (std::vector<std::string>{"first", "second"}));
}

TEST_F(LogTest, AFailingReportDoesNotFeedItself) {
  // The assignment ends the fixture's own listener; otherwise "one" would be heard twice.
  sub = Log::Added->add([this](const std::string& text, const std::string&, Log::Level) {
    heard.push_back(text);
    Log::Error("while reporting");
    throw std::runtime_error("report failed");
  });
  Log::Error("one");
  // The line written while reporting and the exception could each come back as a new report, so
  // later deliveries get the chance to show them.
  for (int i = 0; i < 3; ++i) Log::Deliver();
  EXPECT_EQ(heard, std::vector<std::string>{"one"});
}

// Kept out of line so that it has a frame of its own, whose name the stack can show.
[[gnu::noinline]] void breakSomething() { throw std::runtime_error("broken"); }

TEST_F(LogTest, ExceptionsTellWhoThrewThem) {
  try {
    breakSomething();
  } catch (const std::exception& e) {
    // By now breakSomething has been left, so its name can only come from a stack taken at the
    // throw.
    Log::Exception(e.what());
  }
  Log::Deliver();
  EXPECT_EQ(heard, std::vector<std::string>{"broken"});
  EXPECT_NE(stack.find("breakSomething"), std::string::npos) << stack;
}

TEST_F(LogTest, WhatFailsInEveryFrameIsToldOnceAMinute) {
  Event<> frame;
  frame.listen(nullptr, [] { throw std::runtime_error("no voice"); });
  frame.listen(nullptr, [] { throw std::runtime_error("no light"); });
  // A hundred frames throw 200 times, yet each of the two texts is heard once a minute: 2 lines
  // after the first, 4 after the second. The first listener's exception does not keep the second
  // from its turn.
  for (size_t minute = 1; minute <= 2; ++minute, Clock::App().advance(60)) {
    for (int i = 0; i < 100; ++i) frame();
    Log::Deliver();
    EXPECT_EQ(heard.size(), 2 * minute);
  }
}

TEST_F(LogTest, KeepsTheLastThreeRuns) {
  // The process id keeps runs at the same time out of each other's folder.
  fs::path folder = fs::temp_directory_path() / ("log-test-" + std::to_string(getpid()));
  // Each Open starts a new log.txt and moves the older files on by one, so the fourth pushes run 1
  // out.
  for (auto run : {"run 1", "run 2", "run 3", "run 4"}) {
    Log::Open(folder);
    Log::Debug(run);
  }
  auto holds = [&](const char* name, const char* text) {
    std::stringstream all;
    all << std::ifstream(folder / name).rdbuf();
    return all.str().find(text) != std::string::npos;
  };
  EXPECT_TRUE(holds("log.txt", "run 4"));
  EXPECT_TRUE(holds("log.1.txt", "run 3"));
  EXPECT_TRUE(holds("log.2.txt", "run 2"));
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 3);
  fs::remove_all(folder);
}
