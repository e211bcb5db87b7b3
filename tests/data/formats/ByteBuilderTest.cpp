/*
 * Writes values with a ByteWriter and reads them back in the same order with a ByteReader; the
 * bytes carry no type marks, so the reads must mirror the writes. A second test reads nested lists
 * through JSONContainer.
 */
#include "data/formats/ByteBuilder.h"

#include <gtest/gtest.h>

#include "data/formats/JSONContainer.h"

TEST(ByteBuilderTest, ReadsWhatWasWritten) {
  ByteBuilder::ByteWriter writer, inner;
  inner.queue(1.0f);
  writer.queue(1);
  writer.queue(inner);
  // The int is four bytes, lowest first; the inner writer's float follows with no length before
  // it.
  EXPECT_EQ(writer.toList(), (std::vector<uint8_t>{1, 0, 0, 0, 0, 0, 0x80, 0x3F}));
  writer.queue("né");
  writer.queue("");
  writer.queue(true);
  writer.queue(uint16_t(40000));
  writer.queue(Vector{1, 2, 3});
  writer.queue(Rotation{0, 1, 0, 0});
  writer.queue(uint8_t(7));

  ByteBuilder::ByteReader reader(writer.toList());
  EXPECT_EQ(reader.peakInt(), 1);
  EXPECT_EQ(reader.popInt(), 1);
  EXPECT_EQ(reader.popFloat(), 1);
  // A character outside ASCII comes back as one question mark.
  EXPECT_EQ(reader.popString(), "n?");
  EXPECT_EQ(reader.popString(), "");
  EXPECT_TRUE(reader.popBool());
  EXPECT_EQ(reader.popUInt16(), 40000);
  EXPECT_EQ(reader.popVector3(), (Vector{1, 2, 3}));
  EXPECT_EQ(reader.popQuaternion().y, 1);
  EXPECT_FALSE(reader.isComplete());
  EXPECT_EQ(reader.popByte(), 7);
  EXPECT_TRUE(reader.isComplete());
  EXPECT_THROW(reader.popByte(), std::runtime_error);
}

TEST(JSONContainerTest, Reads) {
  JSONContainer list("[1, [2, 3]]");
  EXPECT_TRUE(list.isList());
  EXPECT_EQ(list.numberOfElements(), 2);
  EXPECT_EQ(list[1].getValue(0), 2);
  // Asking a list for a name gives none and does not throw.
  EXPECT_TRUE(list.getValue("x").isNone());
}
