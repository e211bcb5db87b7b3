/*
 * Checks who hears an event when listeners come and go, even during the call, and when their owner
 * is destroyed.
 */
#include "base/Event.h"

#include <gtest/gtest.h>

namespace {
TEST(Event, RunsThoseThatWereThereAndHaveNotEnded) {
  Event<int> event;
  std::string heard;
  auto say = [&](const char* who) { return [&heard, who](int) { heard += who; }; };
  Subscription second, late;
  // In the first call it ends the second before its turn, and the one it adds is heard only from
  // the next call on.
  Subscription first = event.add([&](int) {
    heard += "1";
    second.end();
    if (!late) late = event.add(say("late"));
  });
  second = event.add(say("2"));
  Subscription third = event.add(say("3"));
  event.bind(nullptr, say("bound"));
  event(0);
  EXPECT_EQ(heard, "bound13");
  heard.clear();
  event(0);
  EXPECT_EQ(heard, "bound13late");
  first.end();
  third = event.add(say("again"));  // ends the former
  heard.clear();
  event(0);
  EXPECT_EQ(heard, "boundlateagain");
}

TEST(Event, EndsWithItsOwner) {
  Event<> event;
  int heard = 0;
  auto owner = std::make_unique<Object>();
  event.listen(owner.get(), [&] { ++heard; });
  auto callback = later(owner.get(), [&] { ++heard; });
  event();
  callback();
  EXPECT_EQ(heard, 2);
  // Destroying the owner silences both the listener and the callback made by later().
  owner = nullptr;
  EXPECT_FALSE(event.any());
  event();
  callback();
  EXPECT_EQ(heard, 2);
}
}  // namespace
