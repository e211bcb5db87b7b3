/*
 * Checks the work that goes on by itself behind the screens: refills, daily bonus, VIP levels,
 * workers, test buckets, milestones, alarms and the player's name. Where a sync must find its data
 * on entering, the test calls settleIn(), gives the rows and then calls enter(); otherwise it
 * arrives first and changes rows under a running sync. Time is moved on by wait() or pass(), and
 * the number of commands the backend has received shows that a sync neither repeats itself nor
 * hurries after a refusal. The last test sends commands straight to the server.
 */
#include "core/assets/BucketTesting.h"
#include "core/assets/FactoryHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/system/Device.h"
#include "engine/ui/Image.h"
#include "main_screen/sync/CurrencySync.h"
#include "main_screen/sync/DailyLoginBonusSync.h"
#include "main_screen/sync/VipSync.h"
#include "main_screen/sync/WorkersSync.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"
#include "support/Lobby.h"

namespace {
using Trouble = RealServer::Trouble;

class SyncTest : public Lobby {
 protected:
  Value stored(const char* column, const char* set = "personal") {
    return game.backend.row(game.me(), set)[column];
  }
  // Asks the server for the player again and leaves a moment for the answer, so that changed rows
  // are taken up before the next check.
  void getMe() {
    ServerBase::GetMe();
    game.run(0.2f);
  }
  // Writes the bucket to both row sets and then loads the player again. Bucket 0 means taking part
  // in no test, so bucket_test becomes 0 with it and 1 for any other.
  void joinBucket(int bucket) {
    for (auto set : {"users", "personal"})
      game.give(set, "", {{"bucket_test", bucket ? 1 : 0}, {"bucket_id", bucket}});
    getMe();
  }
};

TEST_F(SyncTest, ACurrencyRefillsWhenItIsDueAndStopsWhenFull) {
  settleIn();
  // 450 seconds at 200 each make two whole steps and 50 seconds of the third: 2 hints at once and
  // 200 - 50 = 150 seconds to the next.
  game.give("currencies", "5",
            {{"amount", 0},
             {"sync_frequency", 200},
             {"sync_max", 3},
             {"sync_last", ServerTime::Now() - 450}});
  auto hints = [] { return Game::Me->getRowSet("currencies").get(5)->getInt("amount"); };
  game.enter();
  game.run(0.5f);
  EXPECT_EQ(hints(), 2);
  EXPECT_NEAR(Context::Get<CurrencySync>()->timeToNext(5), 150, 2);
  // The third step falls due after 150 seconds and is refused. At 155 the count is 2, the refill
  // on entering and the refused one; the next try has to wait until ten seconds have passed. It
  // brings the third hint, which is the maximum, so nothing is left to wait for and the time is
  // -1.
  game.backend.next("CurrencySync", Trouble::Refusal);
  wait(155);
  EXPECT_EQ(hints(), 2);
  EXPECT_EQ(game.backend.count("CurrencySync"), 2) << "again only after ten seconds";
  wait(10);
  EXPECT_EQ(hints(), 3);
  EXPECT_EQ(Context::Get<CurrencySync>()->timeToNext(), -1);
}

TEST_F(SyncTest, TheDailyBonusTurnsAtMidnightSharp) {
  arrive();
  auto bonus = Context::Get<DailyLoginBonusSync>();
  // Today's bonus is taken and it was the last one, number 14. Two seconds before the day turns
  // nothing may be ready; two seconds later it is, and the count begins again at 1.
  game.give("personal", "", {{"daily_login_day", ServerTime::getDay()}, {"daily_login_gift", 14}});
  game.pass(bonus->timeToNext() - 2);
  EXPECT_FALSE(bonus->bonusReady());
  game.pass(2);
  EXPECT_TRUE(bonus->bonusReady());
  EXPECT_FALSE(bonus->missedYesterday());
  EXPECT_EQ(bonus->nextBonus(), 1) << "after the last comes the first";
  // The dialog cannot be shown here and reports an error, which has to be announced beforehand.
  // What is queued behind it must run all the same, and at once, or the queue would stand still.
  game.expectError("Cannot invoke Modail Daily Login Bonus");
  bool wentOn = false;
  bonus->mainQueue([&] { wentOn = true; });
  EXPECT_TRUE(wentOn);
}

TEST_F(SyncTest, VipLevelsComeOneByOneAndARefusedOneWaitsForNewPoints) {
  arrive();
  auto vip = Context::Get<VipSync>();
  // At 60 points the first level up is refused and not tried again with the same points. At 150
  // two levels follow, each with its own command: 1 refused + 2 = 3.
  game.backend.next("VipLevelUp", Trouble::Refusal);
  game.give("currencies", "13", {{"amount", 60}});
  game.run(1);
  EXPECT_EQ(vip->levelId(), 1);
  EXPECT_EQ(game.backend.count("VipLevelUp"), 1);
  game.give("currencies", "13", {{"amount", 150}});
  game.run(1);
  EXPECT_EQ(vip->levelId(), 3);
  EXPECT_EQ(game.backend.count("VipLevelUp"), 3);

  // A level alone gives no perk; vip_until must also lie in the future. Even then a perk may have
  // no effect at this level, as number 3 shows.
  EXPECT_FALSE(vip->getPerkImpact(1));
  game.give("users", "", {{"vip_until", ServerTime::Now() + 60}});
  EXPECT_EQ(vip->getPerkImpact(1), 15);
  EXPECT_FALSE(vip->getPerkImpact(3));
}

TEST_F(SyncTest, AWorkerTellsHowLongItNeeds) {
  game.start();
  // 30 of 120 seconds are done, so 90 / 120 = 0.75: the share still left, not the share finished.
  // The spell finds its worker through the worker column; without one the share is 0. Being busy,
  // this worker does not count as available.
  game.give("workers", "4",
            {{"type", 2}, {"work_start", ServerTime::Now() - 30}, {"duration", 120}});
  game.give("spells", "1", {{"worker", 4}});
  game.give("spells", "2", {{"amount", 1}});
  OstrandRowSet& spells = Game::Me->getRowSet("spells");
  EXPECT_FLOAT_EQ(WorkersSync::TimeLeftProgress(*spells.get(1)), 0.75f);
  EXPECT_EQ(WorkersSync::TimeLeftProgress(*spells.get(2)), 0);
  EXPECT_FALSE(WorkersSync::HasAvailableWorkerOfType(2));
}

TEST_F(SyncTest, TheValuesOfABucketLastExactlyAsLongAsThePlayerIsInIt) {
  arrive();
  auto turnTime = [] { return TypeSelect::Select("gameboards", 1)->getInt("turn_time"); };
  auto pillIsPale = [] { return FactoryHelpers::create("parts/pill")->need<Image>().alpha() < 1; };
  const int usual = turnTime();
  TypeSelect::Select("bucket_test_buckets", 2)
      ->setOverrides({{"template_overrides",
                       R"({"_version": 1, "parts/pill": {"": {"Image": {"alpha": 0.5}}}})"}});
  // The bucket is left once for another one and once for none at all. In both cases the table
  // values and the template must return to what they were before, without a restart.
  for (int other : {1, 0}) {
    joinBucket(2);
    game.enter();
    EXPECT_EQ(turnTime(), 75);
    EXPECT_TRUE(pillIsPale());
    EXPECT_EQ(BucketTesting::MyBucket(1), 2);
    joinBucket(other);
    EXPECT_EQ(turnTime(), usual);
    EXPECT_FALSE(pillIsPale());
  }
}

TEST_F(SyncTest, ATestHearsOfChangedMetricsOnly) {
  settleIn();
  joinBucket(1);
  game.enter();
  wait(31);
  EXPECT_EQ(game.backend.count("BucketTestingUpdate"), 0);
  // Two metrics change but are reported together in one command. The first is stored as 1 although
  // the wins are 5, while the second holds the full count of 12.
  game.give("stats", "wins", {{"c", 5}});
  game.give("stats", "spells", {{"c", 12}});
  wait(95);
  EXPECT_EQ(game.backend.count("BucketTestingUpdate"), 1);
  EXPECT_EQ(stored("bt_m1"), 1);
  EXPECT_EQ(stored("bt_m2"), 12);
}

TEST_F(SyncTest, MilestonesAreReportedInTheirOrderOnAnyScreen) {
  arrive();
  game.give("stats", "wins", {{"c", 1}});
  game.run(0.5f);
  EXPECT_EQ(stored("player_milestone"), 0) << "the first match comes first";
  Game::reloadScene("contextWelcome");
  game.run(0.5f);
  // The refused report is followed by a rest, so the second play sends nothing. Loading the player
  // again ends the rest, and both milestones follow one after the other: 1 refused + 2 = 3.
  game.backend.next("PlayerMilestone", Trouble::Refusal);
  for (int plays : {1, 2}) {
    game.give("stats", "plays", {{"c", plays}});
    wait(6);
  }
  EXPECT_EQ(game.backend.count("PlayerMilestone"), 1) << "a refusal is followed by a rest";
  getMe();
  EXPECT_EQ(stored("player_milestone"), 2);
  EXPECT_EQ(game.backend.count("PlayerMilestone"), 3);
}

TEST_F(SyncTest, ContentAlarmsSoundOnceAnHour) {
  settleIn();
  game.give("stats", "plays", {{"c", 10}});
  game.give("freebies", "2", {{"last", RealGame::Noon}});
  game.give("spells", "1", {{"amount", 50}});
  game.give("currencies", "5", {{"amount", 0}});
  // The alarms are totals, not additions. 3,500 seconds after the first is still within the hour;
  // 200 more make 3,700, past 3,600, and the second one sounds.
  for (auto [seconds, alarms] : {std::pair{0, 1}, {3500, 1}, {200, 2}}) {
    game.pass(seconds);
    game.enter();
    game.run(0.3f);
    EXPECT_EQ(game.backend.count("ContentAlarm"), alarms);
  }
}

TEST_F(SyncTest, ANamelessPlayerGetsANameOnce) {
  arrive();
  EXPECT_FALSE(Game::Me->name().starts_with("Player"));
  EXPECT_EQ(stored("name_method", "users"), 1);
  // Loading the player again must not name them a second time.
  getMe();
  EXPECT_EQ(game.backend.count("SetName"), 1);
}

TEST_F(SyncTest, WhoComesFromAPortalIsCalledLikeOthers) {
  Device::Platform = Device::Kind::Browser;
  game.answer("Sign in");
  arrive();
  EXPECT_TRUE(std::ranges::count(SettingHelpers::settingList("default_names"), Game::Me->name()))
      << Game::Me->name();
}

TEST_F(SyncTest, TheSocialNetworkFillsInWhatThePlayerHasNotSet) {
  arrive();
  // The player's own address is on record before connecting, so it must outlast the one the
  // network offers, while name and picture are filled in.
  game.give("personal", "", {{"email", "own@example.com"}, {"contact_info_method", 2}});
  game.touch("buttonSettings");
  for (int question = 0; question < 2; ++question) game.answer("Allow");  // profile and address
  game.touch("facebook/connect");
  game.run(2);
  EXPECT_TRUE(Game::Me->name().ends_with(".")) << Game::Me->name();
  EXPECT_EQ(game.backend.count("SetImage"), 1);
  EXPECT_EQ(stored("email"), "own@example.com");
  game.touch("modalFacebookGifts/close");  // the friends there have sent some
  game.await(arrived);
  game.touch("buttonSettings");
  EXPECT_TRUE(Scene::Find("facebook/connected"));
}

TEST_F(SyncTest, TheServerGivesNothingThatIsNotDue) {
  // This client speaks to the server without the game, so the refusals must come from the server's
  // own rules and not from the game holding back.
  Client ann = game.backend.player("Annabel");
  for (auto command : {"VipLevelUp", "PlayerMilestone", "ClaimMobileBonus"})
    EXPECT_EQ(ann.send(command)["code"], -1);
  EXPECT_EQ(ann.send("ContentAlarm", {{"contentAlarmType", "1"}})["code"], -1);
  EXPECT_EQ(ann.send("KongregatePlayerInfo", {{"userId", "12"}})["code"], -1);
  for (auto distro : {"Dev", "GooglePlay"})
    ann.send(
        "LogSession",
        {{"distro", distro}, {"lang", "en"}, {"latency", "0"}, {"notif", "0"}, {"source", ""}});
  // The same claim was refused before the two sessions were logged. Now each bonus is given once,
  // code 1, and the second request is turned down with -1.
  for (auto command : {"ClaimMobileBonus", "IOSNotifBonus"})
    for (int code : {1, -1}) EXPECT_EQ(ann.send(command)["code"], code) << command;
}
}  // namespace
