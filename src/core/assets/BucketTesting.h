#pragma once
#include "base/Global.h"

// A player may be in a bucket of a test, which changes values of design tables and templates for
// them.
class BucketTesting {
 public:
  static inline Global<int> CurrentBucket{-1}, CurrentTest{-1};  // whose values are in force

  static void AfterGetMe();               // applies the player's bucket when that is another one
  static void AddNewOverrides();          // in place of those before
  static int MyBucket(int bucketTestId);  // -1 when the player is not in that test
};
