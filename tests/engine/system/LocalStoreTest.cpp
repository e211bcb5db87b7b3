/*
 * Tests that settings, secrets and the device's id outlast a restart, also when files are damaged
 * or cannot be written. A restart is played by resetting the global state while keeping the data
 * folder, so whatever is read afterwards must have come from disk.
 */
#include "engine/system/LocalStore.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "engine/system/Device.h"
#include "support/Stage.h"

// Another run of the app with the same data folder.
static void startAnew() {
  // Has to be read before the reset and set again after it, so that the new run finds the same
  // files.
  Files::Path data = Files::Data();
  GlobalState::ResetAll();
  Files::UseData(data);
}

TEST(LocalStore, KeepsWhatWasSet) {
  Stage stage;
  EXPECT_EQ(LocalStore::Int("fails", 7), 7);
  LocalStore::Set("fails", 3);
  LocalStore::Set("name", "Zoë \"Z\"");
  LocalStore::Set("gone", 1);
  LocalStore::Remove("gone");
  // Setting a value does not write at once; the file appears after about a second of running.
  EXPECT_FALSE(Files::Exists(Files::Data() / "store.json"));
  stage.run(1.1f);
  EXPECT_TRUE(Files::Exists(Files::Data() / "store.json"));

  startAnew();
  EXPECT_EQ(LocalStore::Int("fails"), 3);
  EXPECT_EQ(LocalStore::Text("name"), "Zoë \"Z\"");
  // A number is not turned into text: the fallback is returned.
  EXPECT_EQ(LocalStore::Text("fails", "none"), "none");
  EXPECT_FALSE(LocalStore::Has("gone"));
}

TEST(LocalStore, LosesNothingWhenTheAppPausesOrQuits) {
  Stage stage;
  LocalStore::Set("a", 1);
  App::Paused(true);
  LocalStore::Set("b", 2);
  startAnew();
  // Here b was set after the pause began, without a save. The sum is 3 only if both values
  // survived.
  EXPECT_EQ(LocalStore::Int("a") + LocalStore::Int("b"), 3);

  // Sets a value while the app is already quitting, so the store must be written after such
  // listeners have run.
  auto last = App::Quitting->add([] { LocalStore::Set("c", 4); });
  App::Quitting();
  startAnew();
  EXPECT_EQ(LocalStore::Int("c"), 4);
}

TEST(LocalStore, WritesLaterWhatCouldNotBeWritten) {
  Stage stage;
  stage.expectError("Cannot write");
  LocalStore::Set("a", 1);
  Files::MakeFolder(Files::Data() / "store.json/full");  // in the way of the file
  LocalStore::Save();
  Files::Remove(Files::Data() / "store.json");
  // Nothing was set since the failed attempt, so the store must remember that it still has
  // something to write.
  LocalStore::Save();
  startAnew();
  EXPECT_EQ(LocalStore::Int("a"), 1);
}

TEST(LocalStore, ADamagedFileStartsAnew) {
  Stage stage;
  stage.expectError("store.json is damaged");
  Files::Write(Files::Data() / "store.json", "{\"a\":");
  EXPECT_EQ(LocalStore::Int("a", 5), 5);
  LocalStore::Set("a", 6);
  LocalStore::Save();
  startAnew();
  EXPECT_EQ(LocalStore::Int("a"), 6);
}

TEST(LocalStore, OnlyTheUserReadsSecrets) {
  Stage stage;
  LocalStore::SetSecret("token", "s3cret");
  // The same key in both stores shows that they are kept apart.
  LocalStore::Set("token", "open");
  LocalStore::Save();
  auto rights = std::filesystem::status(Files::Data() / "secrets.json").permissions();
  EXPECT_EQ(rights, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  EXPECT_EQ(Files::Read(Files::Data() / "store.json")->find("s3cret"), std::string::npos);
  startAnew();
  EXPECT_EQ(LocalStore::Secret("token"), "s3cret");
  LocalStore::SetSecret("token", "");
  EXPECT_EQ(LocalStore::Secret("token"), "");
}

TEST(Device, HasOneIdPerDataFolder) {
  Stage stage;
  std::string id = Device::Id();
  EXPECT_EQ(id.size(), 32u);
  LocalStore::Save();
  startAnew();
  EXPECT_EQ(Device::Id(), id);
  startAnew();
  Files::UseData(Files::Data() / "somebody else");
  EXPECT_NE(Device::Id(), id);
}

TEST(Device, KeepsItsIdThroughADamagedFile) {
  Stage stage;
  stage.expectError("secrets.json is damaged");
  std::string id = Device::Id();
  LocalStore::Save();
  Files::Write(Files::Data() / "secrets.json", "{\"devi");
  // The first run meets the damaged file, the second finds none at all, and both must arrive at
  // the old id.
  for (int run = 0; run < 2; ++run) {
    startAnew();
    EXPECT_EQ(Device::Id(), id);
    Files::Remove(Files::Data() / "secrets.json");
  }
  // The unreadable content is kept under another name, unchanged.
  EXPECT_EQ(Files::Read(Files::Data() / "secrets.json.damaged"), "{\"devi");
}
