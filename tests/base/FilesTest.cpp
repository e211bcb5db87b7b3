/*
 * Checks that files are written whole or not at all, and that names taken from data cannot lead
 * out of their folder.
 */
#include "base/Files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "support/Stage.h"

TEST(Files, WritesWholeFilesOrNone) {
  Stage stage;
  const Files::Path file = Files::Data() / "deep/er/file";
  // The length is given because the text contains a zero byte, which must survive writing and
  // reading.
  const std::string bytes("a\0b", 3);
  EXPECT_FALSE(Files::Read(file));
  EXPECT_TRUE(Files::Write(file, bytes));
  EXPECT_EQ(Files::Read(file), bytes);
  EXPECT_EQ(Files::Mapped(file), bytes);
  // An unreadable file is mapped as empty text, whereas Read gives no result.
  EXPECT_EQ(Files::Mapped(file / "missing"), "");
  EXPECT_NEAR(Files::WrittenAt(file), double(time(nullptr)), 5);

  // A folder stands where the file should go: the write fails, and nothing is left of it.
  Files::MakeFolder(Files::Data() / "taken/full");
  stage.expectError("Cannot write");
  EXPECT_FALSE(Files::Write(Files::Data() / "taken", "new"));
  EXPECT_EQ(Files::List(Files::Data()), (std::vector<std::string>{"deep", "taken"}));
  EXPECT_FALSE(Files::Read(Files::Data() / "taken"));

  Files::Remove(Files::Data() / "deep");
  EXPECT_FALSE(Files::Exists(file));
  EXPECT_EQ(Files::WrittenAt(file), 0);
}

TEST(Files, NamesFromDataStayInTheirFolder) {
  const Files::Path folder = "/data/cache";
  EXPECT_EQ(Files::Inside(folder, "a/b.png"), folder / "a/b.png");
  EXPECT_EQ(Files::Inside(folder, "a..b"), folder / "a..b");
  // Backslashes are refused as well, even without dots, while "a..b" above is an ordinary name.
  for (std::string bad : {"", "..", "../x", "a/../../x", "/etc/passwd", "..\\x", "a\\b"}) {
    EXPECT_FALSE(Files::Inside(folder, bad)) << bad;
  }
  // A zero byte would end the name early for the system.
  EXPECT_FALSE(Files::Inside(folder, std::string_view("a\0b", 3)));
}
