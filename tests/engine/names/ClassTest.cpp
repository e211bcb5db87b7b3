/*
 * Calls a method and sets a field by name through the registry, to show which values are converted
 * and which are refused without a trace.
 */
#include "engine/names/Class.h"

#include <gtest/gtest.h>

namespace {
class Words : public Component {
  DESCRIBED(Words, Component)
 public:
  void force(std::string word, int from, int64_t length, bool) {
    forced = word + std::to_string(from + length);
  }
  std::string forced;
  int limit = 5;
};
void Words::describe(Class<Words>& c) {
  c.field("limit", &Words::limit).operation("force", &Words::force);
}

TEST(Class, CallsAndWritesWhatConverts) {
  Words words;
  const Operation& force = *Registry::find("Words")->operation("force");
  EXPECT_EQ(force.signature(), "Void force(System.String, Int32, Int64, Boolean)");
  EXPECT_FALSE(force.call(&words, {"a", 1, 2}));
  EXPECT_FALSE(force.call(&words, {"a", "one", 2, true}));
  EXPECT_EQ(words.forced, "");
  // 7 becomes "7", "1" and 2.0 add up to 3, 1 becomes true and the surplus argument is ignored:
  // "73".
  EXPECT_TRUE(force.call(&words, {7, "1", 2.0, 1, "surplus"}));
  EXPECT_EQ(words.forced, "73");

  const Field& limit = *words.info().field("limit");
  // 2^40 does not fit an int, so the old value stays.
  EXPECT_FALSE(limit.set(words, int64_t(1) << 40));
  EXPECT_EQ(words.limit, 5);
  EXPECT_TRUE(limit.set(words, " 12 "));
  EXPECT_EQ(words.limit, 12);
}
}  // namespace
