/*
 * Runs the start of the game against a fake server and checks which layers complete, which
 * commands go out and what the player sees when an answer fails. A test either calls
 * BootStrap::Run with a callback of its own, or puts it into Game::StartUp before the scene is
 * loaded, so that the Game calls it. Server answers are set ahead of the request they are for, and
 * Stage::run then lets time pass. The later tests cover launch parameters, where a browser page
 * says the game runs, and saving to the server.
 */
#include "base/Files.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityDevice.h"
#include "engine/system/Device.h"
#include "main_screen/welcome/BootStrap.h"
#include "server/commands/Server.h"
#include "server/start/Config.h"
#include "server/start/RunParameters.h"
#include "services/Services.h"
#include "services/WebPage.h"
#include "support/Stage.h"

namespace {
using Texts = std::vector<std::string>;

TEST(StartTest, RunsItsLayersAndEntersTheGame) {
  Stage stage;
  Scene::Load("Game");
  stage.frame();
  std::string said;
  int layers = 0;
  // The count is taken at OnBegin because it falls as the layers finish: it is 6 here and already
  // 0 when the ready callback runs. That callback comes before OnComplete, while some operation is
  // still active, so ready does not yet mean complete.
  BootStrap::OnBegin->listen(nullptr, [&] { layers = BootStrap::Singleton->layerCount(); });
  BootStrap::OnLayerComplete->listen(nullptr, [&] { said += "layer "; });
  BootStrap::OnComplete->listen(nullptr, [&] { said += "complete"; });
  BootStrap::Run([&] {
    said += "ready ";
    EXPECT_EQ(BootStrap::Singleton->layerCount(), 0);
    EXPECT_FALSE(BootStrap::Singleton->activeOperations().empty());
  });
  stage.run(1);
  EXPECT_EQ(layers, 6);
  EXPECT_EQ(said, "layer layer layer layer layer layer ready complete");
  EXPECT_TRUE(BootStrap::Complete.get());
  EXPECT_EQ(Game::Me->id(), "100");
  // This compares the whole list, so an added, dropped or moved command fails the test. A change
  // in the order of the start has to be made here too.
  EXPECT_EQ(stage.server().commands(),
            (Texts{"TypesGetCachable", "", "LogSession", "GetMe", "PESaveKeys",
                   "AttributionReferralCheck", "ClearCache", "LogAdvertisingId"}));
}

TEST(StartTest, ClearsTheCacheOfOlderVersions) {
  // The versions 1.1.3 and 1.1.4 keep the cache. 2.0.5 clears it although its first number is
  // greater, so a plain ordering from the first number on would fail that row. An empty version
  // and one that is not made of numbers, 1.x, count as old.
  const std::pair<const char*, bool> cases[] = {{"1.1.3", false}, {"1.1.4", false}, {"1.1.2", true},
                                                {"0.9.9", true},  {"2.0.5", true},  {"", true},
                                                {"1.x", true}};
  for (auto [version, clears] : cases) {
    Stage stage;
    Scene::Load("Game");
    stage.frame();
    // The picture is written anew for every row, because a row that clears the cache would leave
    // the next one nothing to look for.
    Files::Write(Files::Data() / "imageCache/old.png", "PNG");
    Value personal = Map{
        {"0", "update"},
        {"meta", Map{{"object", "user"}, {"object_id", 100}, {"row_set", "personal"}, {"key", ""}}},
        {"data", Map{{"version", version}}}};
    // The version reaches the client only as a column of the player's row, so the answer must be
    // in place before Run asks for it.
    stage.server().answer("GetMe", Map{{"code", 1}, {"ins", List{personal}}});
    BootStrap::Run([] {});
    stage.run(1);
    EXPECT_EQ(!Files::Exists(Files::Data() / "imageCache/old.png"), clears) << version;
  }
}

TEST(StartTest, GoesNowhereWithoutAPlayer) {
  Stage stage;
  // StartUp has to be set before the scene is loaded. From then on the Game starts the boot, and
  // the retry button of the dialog can start the failed request again.
  Game::StartUp = BootStrap::Run;
  Scene::Load("Game");
  FakeServer& server = stage.server();
  stage.expectError("NO CONTEXTS HAVE BEEN CONFIGURED!");
  // The working answer is kept before it is overwritten, so that it can be put back for the first
  // retry.
  auto good = server.answerTo("TypesGetCachable");
  server.answer("TypesGetCachable", Map{{"code", -1}});
  server.answer("", Map{{"code", -1}});
  stage.run(2);
  server.answer("TypesGetCachable", good);
  stage.tap("modalConnectionError/buttons/retry");
  stage.run(2);
  // The types now arrive, but the command that gives userId and auth still fails, so there is no
  // player yet. The three failing answers are repaired one after the other, with a tap on retry
  // after each repair.
  EXPECT_FALSE(Game::Me);
  server.answer("", Map{{"userId", 7}, {"auth", "token"}});
  server.answer("GetMe", Map{{"code", -1}});
  stage.tap("modalConnectionError/buttons/retry");
  stage.run(1);
  EXPECT_FALSE(BootStrap::Complete.get()) << "he would see that he owns nothing";
  // A bare success is enough here. The id 7 expected below comes from the userId of the earlier
  // answer, as this one carries no row.
  server.answer("GetMe", Map{{"code", 1}});
  stage.tap("modalConnectionError/buttons/retry");
  stage.run(1);
  EXPECT_EQ(Game::Me->id(), "7");
  EXPECT_TRUE(BootStrap::Complete.get());
}

TEST(StartTest, SaysWhenTooManyNewPlayersHaveComeAndTriesAgain) {
  Stage stage;
  Game::StartUp = BootStrap::Run;
  Scene::Load("Game");
  stage.expectError("NO CONTEXTS HAVE BEEN CONFIGURED!");
  // This code leads to a message of its own in modalMessage instead of modalConnectionError. Its
  // okay button sends the request again, which is why the good answer is set before the tap.
  stage.server().answer("", Map{{"code", -107}});
  stage.run(2);
  EXPECT_EQ(stage.text("modalMessage/body/body"),
            "Too many new players have come from your network. Try again in a minute.");
  stage.server().answer("", Map{{"userId", 7}, {"auth", "token"}});
  stage.tap("modalMessage/buttons/okay");
  stage.run(1);
  EXPECT_TRUE(BootStrap::Complete.get());
}

TEST(StartTest, TheServerCanShutAPlayerOut) {
  Stage stage;
  Game::StartUp = BootStrap::Run;
  Scene::Load("Game");
  stage.run(1);
  // Read as seconds, 100000 is one day of 86400 and 13600 more, which is three whole hours and a
  // rest that is not shown. Taking off the 5 of time changes neither number.
  stage.server().answer("ClubInfo",
                        Map{{"user_banned", 100000}, {"ban_reason", "Spam"}, {"time", 5}});
  Server::ClubInfo();
  stage.run(1);
  EXPECT_EQ(stage.text("modalUserBanned/body/reason"), "You have been banned for: Spam");
  EXPECT_EQ(stage.text("modalUserBanned/body/time"), "1d 3h");
}

TEST(StartTest, ReadsWhatTheAppWasLaunchedWith) {
  // A part without an equals sign (bad) is dropped, and so is one with two of them (y=1=2).
  EXPECT_EQ(RunParameters::ReadQuery("http://host/?bonusCode=ABC&x=1&bad&y=1=2"),
            (Map{{"bonusCode", "ABC"}, {"x", "1"}}));
  EXPECT_EQ(RunParameters::ReadQuery("http://host/"), Map());
  // After the scheme the link is read in pairs of key and value. A last key without a value is
  // dropped, as b is below, and a text without a scheme gives nothing.
  EXPECT_EQ(RunParameters::ReadLink("scheme://bonusCode/XYZ/source/mail"),
            (Map{{"bonusCode", "XYZ"}, {"source", "mail"}}));
  EXPECT_EQ(RunParameters::ReadLink("scheme://a/1/b"), (Map{{"a", "1"}}));
  EXPECT_EQ(RunParameters::ReadLink("a/1"), Map());
}

TEST(StartTest, InABrowserThePageTellsWhereTheGameRuns) {
  struct Page : WebPage {
    std::string at;
    std::string address() const override { return at; }
    void call(const std::string&, const List&) override {}
  };
  // The first row shows that a local address wins over the kongregate parameter and that its ref
  // is not taken. In the third row the word stands in the path and inside another parameter, and
  // neither makes it a parameter of its own.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"http://localhost:80/?kongregate&ref=7", "Dev", "none"},
      {"https://host/?kongregate=1&ref=7", "Kongregate", "7"},
      {"https://host/kongregate?ref=7&a?kongregate", "FacebookCanvas", "7"},
      {"https://host/", "FacebookCanvas", "none"}};
  for (auto [address, distribution, referrer] : cases) {
    Stage stage;
    Device::Platform = Device::Kind::Browser;
    auto page = std::make_shared<Page>();
    page->at = address;
    // Platform and page must both be in place before Initialize, which works out the launch
    // parameters from them.
    Services::Use<WebPage>(page);
    RunParameters::Initialize([] {});
    EXPECT_EQ(Config::DistributionName(), distribution) << address;
    EXPECT_EQ(RunParameters::LaunchParam("ref").value_or("none"), referrer) << address;
  }
}

TEST(StartTest, WithCloudSavingOnTheServerGetsWhatTheDeviceWrites) {
  Stage stage;
  Scene::Load("Game");
  stage.frame();
  BootStrap::Run([] {});
  stage.run(1);
  auto& device = OstrandAuthorityDevice::Singleton();
  device.addDef("user", {{"users", List()}});
  Game::DeviceMe = device.get<User>("A1");
  // Returns the number of CloudSave commands sent since the stage began, not those of this change
  // alone. Each call sets a different name so that there is something to write, and the pause is
  // what brings the write about.
  auto savesAfterAChange = [&](const char* name) {
    Game::DeviceMe->getOrCreateDefaultRow()->set("name", name);
    App::Paused(true);
    stage.run(1);
    return std::ranges::count(stage.server().commands(), "CloudSave");
  };
  EXPECT_EQ(savesAfterAChange("Ada"), 0);
  Config::CloudSave = OstrandWrite::CloudSave::Enabled;
  EXPECT_EQ(savesAfterAChange("Bo"), 1);
}
}  // namespace
