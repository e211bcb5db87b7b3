/*
 * Builds the path from the build's folder and the running test's name, or the program's name
 * outside a test.
 */
#include "support/Left.h"

#include <gtest/gtest.h>

#include <algorithm>

Files::Path leftIn(const std::string& folder) {
  const Files::Path program = std::filesystem::read_symlink("/proc/self/exe");
  std::string name = program.filename();  // of a bench
  if (const auto* test = testing::UnitTest::GetInstance()->current_test_info())
    name = std::string(test->test_suite_name()) + "." + test->name();
  // A slash would split the name into folders.
  std::ranges::replace(name, '/', '_');  // "Seed/Wander.MeetsNoErrorAndNoDeadEnd/1"
  return Files::App() / "build" / folder / program.parent_path().filename() / name;
}
