// A sound that is asked for by a wrong name is only told in the log, once it is due.
#include <gtest/gtest.h>

#include <filesystem>
#include <regex>

#include "base/Files.h"

TEST(SoundNames, AreThoseOfFiles) {
  const std::regex named(R"re("(?:sounds/)?((?:sfx|sting)\w+)")re");
  int count = 0;
  for (const char* folder : {"src", "resources", "backend/data/tables"})
    for (const auto& file : std::filesystem::recursive_directory_iterator(Files::App() / folder)) {
      const auto kind = file.path().extension();
      if (kind != ".cpp" && kind != ".h" && kind != ".json") continue;
      const std::string text = Files::Read(file.path()).value();
      for (std::sregex_iterator each(text.begin(), text.end(), named), end; each != end; ++each) {
        const auto sound = Files::App() / "resources/sounds" / (each->str(1) + ".ogg");
        EXPECT_TRUE(Files::Exists(sound)) << file.path() << ": " << each->str();
        ++count;
      }
    }
  EXPECT_GT(count, 100);
}
