// What no screen asks for yet: the client can send it all the same.
#include <gtest/gtest.h>

#include "backend/Commands.h"
#include "backend/Gate.h"
#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Json.h"
#include "support/Client.h"

using namespace backend;

namespace {
// Gives each test a world of its own with one player signed in. Tests prepare rows with set(),
// send commands as ann and read the outcome with mine(), past the commands in both directions.
class ClaimsTest : public testing::Test {
 protected:
  ClaimsTest() { ann.signIn("ann"); }

  // Writes straight to the store, so a test can begin in a state that would take many commands to
  // reach.
  void set(std::string_view rowSet, std::string_view key, std::string_view column, const Value& value) {
    Rows rows(world);
    rows.row(player(ann.user), rowSet, key).set(column, value);
    rows.save();
  }
  // Reads through new Rows each time, so it sees what the last command saved.
  Value mine(std::string_view rowSet, std::string_view key, std::string_view column) {
    return Rows(world).row(player(ann.user), rowSet, key)[column];
  }

  // The order matters: the gate is built on the world and ann on both, and they are destroyed in
  // reverse.
  DataFolder folder;
  World world{"127.0.0.1:8080"};
  Gate gate{world};
  Client ann{world.keys, Client::To(gate)};
};
}  // namespace

TEST_F(ClaimsTest, TheDailyBonusComesOnceADayInItsOrder) {
  // The number of gifts in the table, which is also the number of the last one.
  const int64_t last = int64_t(world.tables.rows("daily_login_bonus").size());
  struct {
    int daysLater, code;
    int64_t gift, streak;
  } cases[] = {{0, Done, 1, 1}, {0, Refused, 1, 1}, {1, Done, 2, 2}, {3, Done, 3, 1}};
  for (const auto& each : cases) {
    // The steps add up, so the cases happen on days 0, 0, 1 and 4. The gap before the last one
    // sets the streak back to 1, while the gifts go on to 3.
    Clock::App().utc += each.daysLater * 86400;
    EXPECT_EQ(ann.send("DailyLoginBonusClaim")["code"], each.code);
    EXPECT_EQ(mine("personal", "", "daily_login_gift"), each.gift);
    EXPECT_EQ(mine("personal", "", "daily_login_streak"), each.streak);
  }
  set("personal", "", "daily_login_gift", last);
  // After the last gift the row begins again with the first.
  Clock::App().utc += 86400;
  ann.send("DailyLoginBonusClaim");
  EXPECT_EQ(mine("personal", "", "daily_login_gift"), 1);
}

TEST_F(ClaimsTest, ARoadPaysEveryPrizeOnce) {
  set("stats", "total_points", "c", 4100);  // prizes at 250, then at 1000, 2000 and 3000 in every loop of 3000
  // Counts the prizes paid; a claim that pays nothing gives 0.
  auto claim = [&](const char* target) {
    Map reply = ann.send("RewardMilestoneClaim", {{"rewardMilestoneType", "1"}, {"claimTarget", target}});
    return int(reply["payout"].size());
  };
  EXPECT_EQ(claim("5000"), 0) << "not reached";
  // A claim pays whatever lies between the last claim and the target: first 250 and 1000, later
  // 2000, 3000 and 4000, the last being the 1000 of the second loop.
  EXPECT_EQ(claim("1000"), 2);
  EXPECT_EQ(claim("1000"), 0);
  EXPECT_EQ(claim("4000"), 3);
  EXPECT_EQ(mine("reward_milestones", "1", "last_claim"), 4000);
}

TEST_F(ClaimsTest, ASaveOfTheDeviceComesBackAsItWas) {
  const std::string data = R"({"users": {"": {"name": "Łada"}}})";
  auto save = [&](const char* sequence, const std::string& blob) {
    return ann.send("CloudSave", {{"sequence", sequence}, {"blob", blob}})["code"].toInt();
  };
  EXPECT_EQ(ann.send("CloudLoad", {{"sequence", "0"}})["code"], Refused);
  EXPECT_EQ(save("3", Digest::PackText(data)), Done);
  // This must not replace the save with sequence 3, which is loaded below. The next one has a
  // newer sequence, so only its blob can be at fault.
  EXPECT_EQ(save("2", Digest::PackText("{}")), Refused) << "older";
  EXPECT_EQ(save("4", "gibberish"), BadField);
  const Map loaded = ann.send("CloudLoad", {{"sequence", mine("users", "", "cs_seq").toText().value()}});
  // Parsed values are compared, so spacing may differ, but the letter outside ASCII has to
  // survive.
  EXPECT_EQ(Json::Read(loaded["blob"].text()), Json::Read(data));
}

TEST_F(ClaimsTest, ReportsCarryWhatTheyAreAbout) {
  set("messages", "7", "body", "You are a fish");
  EXPECT_EQ(ann.send("MessageReport", {{"messageId", "8"}, {"gameName", ""}, {"messageReason", "Rude"}})["code"],
            Refused);
  EXPECT_EQ(ann.send("MessageReport", {{"messageId", "7"}, {"gameName", ""}, {"messageReason", "Rude"}})["code"], Done);
  const auto letters = world.database.run("SELECT fields FROM tickets");
  // One ticket means that the refused report left none. The assertion stops the test before an
  // empty result is indexed.
  ASSERT_EQ(letters.size(), 1u);
  EXPECT_EQ(Json::Read(letters[0][0].text()).value()["body"], "You are a fish");
}

TEST_F(ClaimsTest, TwoDevicesOfAPlayerShareTheKeyToTheChat) {
  Client other(world.keys, Client::To(gate));
  other.signIn("ann");
  // Asks for the key as the given device and takes it from the player's row in the answer.
  auto key = [&](Client& device) { return toldRow(device.send("ChatKeyReset"), ann.user, "personal")["chat_key"]; };
  const Value first = key(ann);
  EXPECT_EQ(key(other), first);
  // One second past six hours, after which the shared key has to be a new one.
  Clock::App().utc += 6 * 3600 + 1;
  EXPECT_NE(key(other), first);
}
