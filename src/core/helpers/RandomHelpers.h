#pragma once
#include <cstdint>
#include <string>

#include "base/Global.h"
#include "base/Random.h"

// Chance.
class RandomHelpers {
 public:
  static int Random(int minInclusive, int maxExclusive);
  // Letters and digits; the extended set adds signs and accented letters.
  static std::string RandomString(int length, bool extendedSet = false);
  static int32_t RandomInt32();
  static uint32_t RandomUInt32();
  static uint64_t RandomUInt64();
  static void Shuffle(auto& list) { _rng->shuffle(list); }

 private:
  static inline Global<::Random> _rng;
};
