// Commands that the client knows and no screen sends.
#include <gtest/gtest.h>

#include "backend/Commands.h"
#include "backend/gate/Gate.h"
#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Json.h"
#include "support/Client.h"

using namespace backend;

namespace {
class SpareCommands : public testing::Test {
 protected:
  SpareCommands() { ann.signIn("ann"); }

  void set(std::string_view rowSet, std::string_view key, std::string_view column,
           const Value& value) {
    Rows rows(world);
    rows.row(player(ann.user), rowSet, key).set(column, value);
    rows.save();
  }
  Value mine(std::string_view rowSet, std::string_view key, std::string_view column) {
    return Rows(world).row(player(ann.user), rowSet, key)[column];
  }

  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  Client ann{world.keys, Client::To(gate)};
};
}  // namespace

TEST_F(SpareCommands, TheDailyBonusComesOnceADayInItsOrder) {
  const int64_t last = int64_t(world.tables.rows("daily_login_bonus").map().size());
  struct {
    int daysLater, code;
    int64_t gift, streak;
  } cases[] = {{0, Done, 1, 1}, {0, Refused, 1, 1}, {1, Done, 2, 2}, {3, Done, 3, 1}};
  for (const auto& each : cases) {
    Clock::App().utc += each.daysLater * 86400;
    EXPECT_EQ(ann.send("DailyLoginBonusClaim")["code"], each.code);
    EXPECT_EQ(mine("personal", "", "daily_login_gift"), each.gift);
    EXPECT_EQ(mine("personal", "", "daily_login_streak"), each.streak);
  }
  set("personal", "", "daily_login_gift", last);
  Clock::App().utc += 86400;
  ann.send("DailyLoginBonusClaim");
  EXPECT_EQ(mine("personal", "", "daily_login_gift"), 1);
}

TEST_F(SpareCommands, ARoadPaysEveryPrizeOnce) {
  set("stats", "total_points", "c",
      4100);  // prizes at 250, then at 1000, 2000 and 3000 in every loop of 3000
  auto claim = [&](const char* target) {
    Map reply =
        ann.send("RewardMilestoneClaim", {{"rewardMilestoneType", "1"}, {"claimTarget", target}});
    return int(reply["payout"].size());
  };
  EXPECT_EQ(claim("5000"), 0) << "not reached";
  EXPECT_EQ(claim("1000"), 2);
  EXPECT_EQ(claim("1000"), 0);
  EXPECT_EQ(claim("4000"), 3);
  EXPECT_EQ(mine("reward_milestones", "1", "last_claim"), 4000);
}

TEST_F(SpareCommands, ASaveOfTheDeviceComesBackAsItWas) {
  const std::string data = R"({"users": {"": {"name": "Łada"}}})";
  auto save = [&](const char* sequence, const std::string& blob) {
    return ann.send("CloudSave", {{"sequence", sequence}, {"blob", blob}})["code"].toInt();
  };
  EXPECT_EQ(ann.send("CloudLoad", {{"sequence", "0"}})["code"], Refused);
  EXPECT_EQ(save("3", Digest::PackText(data)), Done);
  EXPECT_EQ(save("2", Digest::PackText("{}")), Refused) << "older";
  EXPECT_EQ(save("4", "gibberish"), BadField);
  EXPECT_EQ(save("4", Digest::PackText("{\"a\": \"" + std::string(2 << 20, 'x') + "\"}")),
            BadField);
  const Map loaded =
      ann.send("CloudLoad", {{"sequence", mine("users", "", "cs_seq").toText().value()}});
  EXPECT_EQ(Json::Read(loaded["blob"].text()), Json::Read(data));
}

TEST_F(SpareCommands, NothingIsGivenWithoutItsReason) {
  set("currencies", "1", "amount", 100);
  set("currencies", "8", "amount", 2);
  struct {
    std::string command;
    Map fields;
    int code;
  } cases[] = {
      {"ChanceDrop", {{"chanceDropGroup", "1"}}, Done},
      {"ChanceDrop", {{"chanceDropGroup", "1"}}, Refused},  // the coins are gone
      {"FreebiesClaim", {}, Done},
      {"FreebiesClaim", {}, Refused},  // once a day
      {"SpellCurrencyConvert", {}, Done},
      {"SpellCurrencyConvert", {}, Refused},
      {"ShopIAPRedeem", {{"shopId", "1"}}, Refused},  // not bought
      {"EventGetRank", {}, Refused},                  // no points yet
      {"EventAllianceContributions", {}, Refused},    // no club
      {"UserReport", {{"otherUser", "77"}, {"gameName", ""}, {"messageReason", ""}}, Refused},
      {"UserReport", {{"otherUser", "300"}, {"gameName", ""}, {"messageReason", ""}}, Done},
      {"TypesRequest", {{"table", "bonusCodes"}, {"typeId", "1"}}, Refused},
      {"TypesRequest", {{"table", "spells"}, {"typeId", "1"}}, Done},
  };
  for (const auto& [command, fields, code] : cases)
    EXPECT_EQ(ann.send(command, fields)["code"], code) << command;
}

TEST_F(SpareCommands, RareSpellsAreDrawnOfTheirRarityAlone) {
  constexpr int rarest = 3;
  set("currencies", "12", "amount", 9);
  const Map reply = ann.send("SpellCurrencyConvert");
  EXPECT_EQ(reply["drops"].size(), 9u);
  for (const Value& spell : reply["drops"].list())
    EXPECT_EQ(world.tables.row("spells", *spell.toLong())["rarity"], rarest);
}

TEST_F(SpareCommands, TheLeadersAroundAPlayerIncludeHim) {
  set("users", "", "trophies", 500);
  const Map reply =
      ann.send("LeaderboardsWindow", {{"boardType", "1"}, {"limit", "5"}, {"windowSize", "2"}});
  const List& scores = reply["scores"].list();
  ASSERT_EQ(scores.size(), 5u);
  EXPECT_EQ(scores[2]["objectid"], ann.user);
  const Map best = ann.send("PELeaderboardsTop", {{"boardType", "1"}, {"limit", "1"}});
  EXPECT_EQ(best["scores"].at(0)["rank"], 1);
  EXPECT_EQ(best["myRecord"]["rank"], scores[2]["rank"]);
  EXPECT_GE(scores[0]["score"].toLong(), scores[4]["score"].toLong());
}

TEST_F(SpareCommands, ReportsCarryWhatTheyAreAbout) {
  set("messages", "7", "body", "You are a fish");
  EXPECT_EQ(ann.send("MessageReport",
                     {{"messageId", "8"}, {"gameName", ""}, {"messageReason", "Rude"}})["code"],
            Refused);
  EXPECT_EQ(ann.send("MessageReport",
                     {{"messageId", "7"}, {"gameName", ""}, {"messageReason", "Rude"}})["code"],
            Done);
  const auto letters = world.database.run("SELECT fields FROM tickets");
  ASSERT_EQ(letters.size(), 1u);
  EXPECT_EQ(Json::Read(letters[0][0].text()).value()["body"], "You are a fish");
}
