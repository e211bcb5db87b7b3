/*
 * Checks how a Value converts to other types, when two are equal, and that a copy can be edited
 * without changing its source. Conversions give an empty optional where they refuse, which the
 * table of cases uses for its expected results.
 */
#include "base/Value.h"

#include <gtest/gtest.h>

#include "engine/names/Convert.h"
#include "engine/tween/Ease.h"

namespace {
// One row of the table: a value and what each conversion must give. An empty optional means that
// the conversion is refused.
struct Conversion {
  Value value;
  std::optional<std::string> text;
  std::optional<int> whole;
  std::optional<double> number;
  std::optional<bool> truth;
};

TEST(Value, Converts) {
  // Halves go to the even neighbour: 2.5 gives 2 and 3.5 gives 4. Three thousand million is too
  // large for an int but not for a double. A text with a fraction is no whole number, though the
  // double 2.5 is rounded to one.
  const Conversion cases[]{
      {{}, "", 0, 0, {}},
      {true, "True", 1, 1, true},
      {7, "7", 7, 7, true},
      {int64_t(3000000000), "3000000000", {}, 3e9, true},
      {2.5, "2.5", 2, 2.5, true},
      {3.5f, "3.5", 4, 3.5, true},
      {-0.5, "-0.5", 0, -0.5, true},
      {1e16, "1E+16", {}, 1e16, true},
      {" +12 ", " +12 ", 12, 12, {}},
      {"1.5", "1.5", {}, 1.5, {}},
      {"+-5", "+-5", {}, {}, {}},
      {"12 apples", "12 apples", {}, {}, {}},
      {"tRUE", "tRUE", {}, {}, true},
      {List{1}, {}, {}, {}, {}},
      {Map{{"a", 1}}, {}, {}, {}, {}},
  };
  for (const Conversion& one : cases) {
    // Names the row in every failure below.
    SCOPED_TRACE(one.value.toText().value_or("a list or map"));
    EXPECT_EQ(one.value.toText(), one.text);
    EXPECT_EQ(one.value.toInt(), one.whole);
    EXPECT_EQ(one.value.toDouble(), one.number);
    EXPECT_EQ(one.value.toBool(), one.truth);
  }
  // Too large for a float is refused and does not become infinity.
  EXPECT_FALSE(Value(1e300).toFloat());
  // An enum is read from its number or its name, and in the name upper and lower case count.
  EXPECT_EQ(Value("OutBack").to<Ease>(), Ease::OutBack);
  EXPECT_EQ(Value(int(Ease::OutBack)).to<Ease>(), Ease::OutBack);
  EXPECT_FALSE(Value("outback").to<Ease>());
}

TEST(Value, NumbersAreEqualAsNumbers) {
  EXPECT_EQ(Value(1), Value(int64_t(1)));
  EXPECT_EQ(Value(1), Value(1.0));
  // == compares int, int64 and double by size, while sameKind also tells them apart. Truth values
  // and texts never equal a number here.
  EXPECT_FALSE(Value(1).sameKind(int64_t(1)));
  EXPECT_NE(Value(1), Value(true));
  EXPECT_NE(Value(1), Value("1"));
}

TEST(Value, NobodyChangesAnothersData) {
  Value first = Map{{"list", List{1, 2}}};
  Value second = first;
  // The edit reaches into a list inside the map, so the inner list has to be parted from the first
  // value's as well as the map.
  second.editMap().edit("list").editList().push_back(3);
  second.editMap().set("more", 1);
  EXPECT_EQ(first, Value(Map{{"list", List{1, 2}}}));
  EXPECT_EQ(second["list"].size(), 3u);
}
}  // namespace
