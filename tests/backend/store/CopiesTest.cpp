/*
 * Drives the daily copies of the database by hand: goOn() is called over and over, as if once a
 * second, while the test moves the clock from day to day. Files are then damaged, removed or
 * blocked, and a new World has to find the right name again. Between these, one test saves times
 * that lie ahead and reads them back through a second Rows.
 */
#include "backend/store/Copies.h"

#include <gtest/gtest.h>

#include "backend/World.h"
#include "backend/store/Rows.h"
#include "base/Clock.h"
#include "base/Files.h"
#include "support/Client.h"

using namespace backend;

namespace {
constexpr int64_t Ann = 5000;

void name(World& world, const std::string& name) {
  Rows rows(world);
  rows.row(player(Ann), "users").set("name", name);
  rows.save();
}
std::string nameOf(World& world) { return Rows(world).row(player(Ann), "users").text("name"); }
}  // namespace

// Each day has a copy with what was written while it was made. Three are kept.
TEST(Copies, TheNewestSoundOneTakesThePlaceOfADamagedFile) {
  // Made before the World, which is given just an address and yet keeps players.db in this folder.
  DataFolder folder;
  const Files::Path file = folder.path / "players.db", copies = folder.path / "copies";
  {
    World world("http://127.0.0.1:8080");
    Copies daily(world);
    Files::Write(copies / "2031-01-01.db", "of a day on which the clock was wrong");
    // So that it takes some time.
    world.database.run("INSERT INTO tickets (fields) VALUES (zeroblob(3000000))");
    // The name is written after the first goOn(), while the copy is under way, and has to be in it
    // all the same. The copy of day 4 thus holds "Ann 4", that of day 3 "Ann 3".
    for (int day = 1; day <= 4; ++day, Clock::App().utc += 86400) {
      daily.goOn();
      name(world, "Ann " + std::to_string(day));
      for (int second = 0; second < 20; ++second) daily.goOn();
    }
  }
  // Four days were copied, so the first is gone. So is 2031-01-01, though by its name it would be
  // the newest.
  ASSERT_EQ(Files::List(copies),
            (std::vector<std::string>{"2023-11-15.db", "2023-11-16.db", "2023-11-17.db"}));

  const std::string whole = *Files::Read(file), nonsense(5000, '?');
  auto find = [] {
    World world("http://127.0.0.1:8080");
    return nameOf(world);
  };
  // All nonsense, cut in half, empty, and whole but for 5000 bytes in the middle. SQLite takes an
  // empty file for a new database and can open the last one by its intact beginning, so opening
  // alone does not tell the damage. The blob above makes the file long enough for the cut at
  // 45000.
  for (const auto& damaged : {nonsense, whole.substr(0, whole.size() / 2), std::string(),
                              whole.substr(0, 40000) + nonsense + whole.substr(45000)}) {
    Files::Write(file, damaged);
    EXPECT_EQ(find(), "Ann 4") << damaged.size();
    EXPECT_TRUE(Files::Exists(file.string() + ".damaged"));
  }
  Files::Remove(file);
  // With the file gone and the newest copy spoilt, the one of the day before has to do.
  Files::Write(copies / "2023-11-17.db", nonsense);
  EXPECT_EQ(find(), "Ann 3");
  Files::Remove(copies);
  Files::Write(file, nonsense);
  EXPECT_EQ(find(), "") << "a new server";
}

TEST(Copies, ADayWithAWrongClockCostsOnlyTheOldest) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  Copies daily(world);
  constexpr double day = 86400;
  const double first = Clock::App().utc;
  // The fourth time, 86400, is 1970-01-02.
  for (double time : {first, first + day, first + 2 * day, day, first + 3 * day}) {
    Clock::App().utc = time;
    for (int second = 0; second < 20; ++second) daily.goOn();
  }
  // The names sort in the order in which the copies were made: the leading 0 puts 2023-11-16
  // before the day in 1970 that was copied after it.
  EXPECT_EQ(Files::List(folder.path / "copies"),
            (std::vector<std::string>{"02023-11-16.db", "1970-01-02.db", "2023-11-17.db"}));
}

// Or nobody could play, buy or give anything until the wrong day has come.
TEST(Rows, WhatHappenedUnderAWrongClockCountsAsNow) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  constexpr int64_t day = 86400;
  const int64_t now = World::Now();
  Rows before(world);
  // Two of these tell what has happened, one in seconds and one in whole days, and come back as
  // now. The third is a time to come and must stay.
  before.row(player(Ann), "personal")
      .set("sales_last_seen", now + 5 * day)
      .set("daily_login_day", now / day + 5)
      .set("sales_daily_reset", now + day / 2);
  before.save();
  Rows after(world);
  const Row& read = after.row(player(Ann), "personal");
  EXPECT_EQ(read["sales_last_seen"], now);
  EXPECT_EQ(read["daily_login_day"], now / day);
  EXPECT_EQ(read["sales_daily_reset"], now + day / 2) << "this one lies ahead";
}

TEST(Copies, ADamagedOneReplacesNone) {
  DataFolder folder;
  World world("http://127.0.0.1:8080");
  Copies daily(world);
  auto makeOne = [&] {
    for (int second = 0; second < 20; ++second) daily.goOn();
    Clock::App().utc += 86400;
  };
  // Three fill the folder, so a fourth that was accepted would push out the oldest. The equal
  // lists below rule out both.
  for (int day = 0; day < 3; ++day) makeOne();
  const auto before = Files::List(folder.path / "copies");
  EXPECT_EQ(before.size(), 3u);
  // Cuts the new copy to 50000 bytes before it is checked, then runs both actions on the spot and
  // in their order.
  world.aside = [&](const Action& check, const Action& then) {
    const Files::Path made = folder.path / "players.db.copy";
    Files::Write(made, Files::Read(made)->substr(0, 50000));
    check();
    then();
  };
  makeOne();
  EXPECT_EQ(Files::List(folder.path / "copies"), before);
  EXPECT_FALSE(Files::Exists(folder.path / "players.db.copy")) << "it would only fill the disk";
}

TEST(Copies, AFileThatCannotBeReadNowIsNotTakenForADamagedOne) {
  DataFolder folder;
  const Files::Path file = folder.path / "players.db", log = folder.path / "players.db-wal";
  {
    World world("http://127.0.0.1:8080");
    name(world, "Ann");
  }
  // A folder where SQLite wants its write-ahead log keeps the database from being opened, though
  // nothing is wrong with its content. Starting must fail then, as an older copy in its place
  // would lose what was written since.
  Files::MakeFolder(log);  // in the way
  EXPECT_THROW(World("http://127.0.0.1:8080"), std::runtime_error);
  Files::Remove(log);
  World world("http://127.0.0.1:8080");
  EXPECT_EQ(nameOf(world), "Ann");
  EXPECT_FALSE(Files::Exists(file.string() + ".damaged"));
}
