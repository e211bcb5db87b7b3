#pragma once
#include <gtest/gtest.h>

#include <cstdlib>

// One test for each seed: from 1 to `usual`, or those that the variable names, as WANDER=7 or
// WANDER=1-200 does.
inline auto seedsOf(const char* variable, int usual) {
  int first = 1, last = usual;
  if (const char* asked = std::getenv(variable);
      asked && std::sscanf(asked, "%d-%d", &first, &last) == 1)
    last = first;
  return testing::Range(first, last + 1);
}
