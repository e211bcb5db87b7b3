/*
 * Checks that secretHash differs between runs: the death test starts the program anew, and that
 * process exits with 0 only if neither of its hashes equals the one handed down in FIRST_HASHES.
 */
#include "base/SecretHash.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

TEST(SecretHash, IsAnotherOneInEveryRun) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts the program anew, and in it this test
  const std::string ofNumbers = std::to_string(secretHash(1, 2)),
                    ofText = std::to_string(secretHash("a long key"));
  // With false an existing value stays, so the second process keeps the hashes of the first.
  setenv("FIRST_HASHES", (ofNumbers + " " + ofText).c_str(), false);
  const std::string first = getenv("FIRST_HASHES");
  EXPECT_EXIT(_Exit(first.starts_with(ofNumbers) || first.ends_with(ofText)),
              testing::ExitedWithCode(0), "");
}
