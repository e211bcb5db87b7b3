/*
 * Checks digests and packing against known values and by going there and back; damaged input must
 * give no result.
 */
#include "base/Digest.h"

#include <gtest/gtest.h>

TEST(Digest, Md5) {
  EXPECT_EQ(Digest::Md5(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Digest::Md5("abc"), "900150983cd24fb0d6963f7d28e17f72");
}

TEST(Digest, Base64) {
  for (auto [bytes, text] : std::vector<std::pair<std::string, std::string>>{
           {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foobar", "Zm9vYmFy"}}) {
    EXPECT_EQ(Digest::Base64(bytes), text);
    EXPECT_EQ(Digest::FromBase64(text), bytes);
  }
  // Missing padding, padding in the wrong place and foreign letters are all refused, not read in
  // part.
  for (auto broken : {"Zg", "Zg=a", "====", "Zm9v!!!!", "Z==="})
    EXPECT_FALSE(Digest::FromBase64(broken)) << broken;
}

TEST(Digest, Gzip) {
  std::string bytes;
  // Varied bytes, so that the archive is long enough to be cut in half.
  for (int i = 0; i < 200000; ++i) bytes += char(long(i) * i >> 7);
  std::string packed = Digest::Gzip(bytes);
  EXPECT_EQ(Digest::FromGzip(packed), bytes);
  EXPECT_EQ(Digest::FromGzip(Digest::Gzip("")), "");
  EXPECT_FALSE(Digest::FromGzip(packed.substr(0, packed.size() / 2)));
  EXPECT_FALSE(Digest::FromGzip("no archive"));
  // The second argument bounds the unpacked size: 100000 bytes exceed 50000.
  EXPECT_FALSE(Digest::FromGzip(Digest::Gzip(std::string(100000, 'a')), 50000));
}
