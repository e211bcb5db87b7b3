/*
 * Runs JSON texts through Json::Read, Json::Write and Json::Problem and checks that the three
 * agree, then checks the Map that holds the members of an object. Read gives an empty result for a
 * text it refuses, Write turns a Value back into text, and Problem names the line of a mistake or
 * gives an empty text. Map is filled, searched and emptied at many sizes, since a fault in finding
 * keys may show at some sizes only.
 */
#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/Json.h"

namespace {
TEST(JsonTest, ReadsWhatItWrites) {
  // The text is already in the form Write gives, without spaces and with 3.0 keeping its fraction,
  // so the two can be compared whole. The number in "big" is the largest int64; on a way through
  // double it would come back as 9223372036854775808.
  const char* text =
      R"({"whole":7,"part":2.5,"even":3.0,"big":9223372036854775807,"words":["a\n\"b\"","é😀",true,null,{}],"":[]})";
  auto value = Json::Read(text);
  ASSERT_TRUE(value);
  EXPECT_EQ((*value)["whole"].kind(), Value::Kind::Long);
  EXPECT_EQ((*value)["even"].kind(), Value::Kind::Double);
  EXPECT_EQ(Json::Write(*value), text);
}

TEST(JsonTest, RefusesWhatIsNoJson) {
  // A depth of 100 is the last that is read. Both texts close all their brackets, so depth alone
  // tells them apart.
  std::string deep(101, '['), fits(100, '[');
  // The length 5 is needed for the text with the zero byte: without it the string would end after
  // the first {}, which is valid.
  for (const std::string& text :
       {std::string(), std::string("{"), std::string("{} 1"), std::string("{'a': 1}"),
        std::string("{}\0{}", 5), deep + std::string(101, ']')})
    EXPECT_FALSE(Json::Read(text)) << text;
  EXPECT_TRUE(Json::Read(fits + std::string(100, ']')));
}

TEST(JsonTest, TellsTheLineOfAMistake) {
  EXPECT_EQ(Json::Problem("{\n \"a\": [1,\n  2]\n \"b\": 3\n}"),
            "line 4: Missing a comma or '}' after an object member.");
  EXPECT_EQ(Json::Problem("[1,\n2]\n]"),
            "line 3: The document root must not be followed by other values.");
  EXPECT_EQ(Json::Problem("[\n" + std::string(100, '[')),
            "line 2: A number is too large, or a value lies too deep.");
  // Problem complains of a repeated key although Read accepts it. The "id" in three different
  // objects is no repetition.
  EXPECT_EQ(Json::Problem("{\n\"7\": {\"id\": 7},\n\"8\": {\"id\": 8},\n\"7\": {\"id\": 9}\n}"),
            "line 4: \"7\" stands there twice, and only the last one counts.");
}

TEST(JsonTest, OurOwnFilesHaveNoProblem) {
  for (const auto& file : std::filesystem::recursive_directory_iterator(Files::App() / "resources"))
    if (file.path().extension() == ".json") {
      EXPECT_EQ(Json::Problem(Files::Read(file.path()).value()), "") << file.path();
    }
}

TEST(JsonTest, ReadsNumbersAtTheEdges) {
  // What is too small for a double becomes 0.0, and 9223372036854775808, one past the largest
  // int64, becomes a double. sameKind is asked because == takes whole and fractional numbers of
  // equal size for equal.
  const std::pair<std::string, Value> cases[] = {{"0." + std::string(40, '0') + "1e-308", 0.0},
                                                 {"1e-325", 0.0},
                                                 {"5e-324", 5e-324},
                                                 {"0.1", 0.1},
                                                 {"-9223372036854775808", INT64_MIN},
                                                 {"9223372036854775808", 0x1p63}};
  for (const auto& [text, number] : cases)
    EXPECT_TRUE(Json::Read("[" + text + "]").value().at(0).sameKind(number)) << text;
  // Too large is refused and does not become infinity; the largest double is about 1.8e308.
  EXPECT_FALSE(Json::Read("1e309"));
  EXPECT_FALSE(Json::Read("9.9e308"));
}

TEST(JsonTest, DropsHalfCharacters) {
  // Each text has one broken character between a and !: a byte UTF-8 never uses, an overlong zero,
  // an encoded surrogate, a sequence cut short, and escapes of surrogates without their partner.
  for (const char* text :
       {"[\"a\xFF!\"]", "[\"a\xC0\x80!\"]", "[\"a\xED\xA0\x80!\"]", "[\"a\xE2\x82!\"]",
        R"(["a\ud83d!"])", R"(["a\uDE00!"])", R"(["a\ud83d\ud83d!"])"}) {
    auto read = Json::Read(text);
    ASSERT_TRUE(read) << text;
    EXPECT_EQ(read->at(0).text(), "a!") << text;
  }
  // Two halves that belong together become one character. After a doubled backslash, ud83d is
  // plain text and must not be dropped as a half.
  EXPECT_EQ(Json::Read(R"(["\ud83d\ude00 \\ud83d \u00e9"])")->at(0).text(), "😀 \\ud83d é");
  // An escape without four hex digits is a mistake of the syntax, so the whole text is refused.
  EXPECT_FALSE(Json::Read(R"(["\ud\ud83dCCC"])"));
}

TEST(JsonTest, TheLastOfEqualKeysCountsInThePlaceOfTheFirst) {
  EXPECT_EQ(Json::Write(*Json::Read(R"({"a":1,"b":2,"a":3})")), R"({"a":3,"b":2})");
}

// Maps find short and long keys in other ways, and many keys through an index.
TEST(JsonTest, EveryKeyIsFoundAgain) {
  for (int count : {1, 12, 13, 16, 17, 100}) {
    Map written;
    for (int i = 0; i < count; ++i) written.set("key" + std::to_string(i), i);
    Value read = *Json::Read(Json::Write(written));
    // Read gives a Long where an int was written; == compares them as numbers.
    for (int i = 0; i < count; ++i) EXPECT_EQ(read["key" + std::to_string(i)], Value(i)) << count;
  }
}

TEST(MapTest, FindsEveryKeyAtEverySize) {
  // Lengths go up and down between 1 and 21 letters: key(0) is "0", key(19) is nineteen x and
  // "19", key(20) is "20" again.
  auto key = [](int i) { return std::string(size_t(i % 20), 'x') + std::to_string(i); };
  Map reserved;
  reserved.reserve(50);
  for (int i = 0; i < 50; ++i) reserved.set(key(i), i);
  for (int i = 0; i < 50; ++i) EXPECT_EQ(reserved[key(i)], i);
  Map map;
  for (int i = 0; i < 100; ++i) {
    map.set(key(i), i);
    // All earlier keys are looked up after each new one, so a failure names the size at which it
    // began.
    for (int known = 0; known <= i; ++known) ASSERT_EQ(map[key(known)], known) << i;
    ASSERT_FALSE(map.has(key(i + 1)));
  }
  for (int i = 0; i < 100; i += 2) EXPECT_TRUE(map.remove(key(i)));
  for (int i = 0; i < 100; ++i) EXPECT_EQ(map.has(key(i)), i % 2 == 1);
  // Removing leaves the others in their order, so with key(0) gone key(1) comes first.
  EXPECT_EQ(map.at(0).key, key(1));
  EXPECT_EQ(Map({{"", 1}})[""], 1);
}
}  // namespace
