#include <signal.h>

#include <thread>

#include "core/Game.h"
#include "core/User.h"
#include "data/OstrandAuthorityServer.h"
#include "data/TypeSelect.h"
#include "engine/scene/Template.h"
#include "engine/system/Device.h"
#include "engine/system/Files.h"
#include "engine/values/ClassInfo.h"
#include "engine/values/Json.h"
#include "server/BootStrap.h"
#include "server/Config.h"
#include "server/RunParameters.h"
#include "server/Server.h"
#include "support/Stage.h"
#include "tests/backend/Program.h"

namespace {
using Texts = std::vector<std::string>;

TEST(StartTest, RunsItsLayersAndEntersTheGame) {
  Stage stage;
  std::string said;
  int layers = 0;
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
  EXPECT_EQ(stage.server().commands(),
            (Texts{"TypesGetCachable", "", "LogSession", "GetMe", "PESaveKeys", "LogAdvertisingId", "ClearCache"}));
}

TEST(StartTest, ClearsTheCacheOfOlderVersions) {
  const std::pair<const char*, bool> cases[] = {{"1.1.3", false}, {"1.1.4", false}, {"1.1.2", true}, {"0.9.9", true},
                                                {"2.0.5", true},  {"", true},       {"1.x", true}};
  for (auto [version, clears] : cases) {
    Stage stage;
    Files::Write(Files::Data() / "imageCache/old.png", "PNG");
    Value personal = Map{{"0", "update"},
                         {"meta", Map{{"object", "user"}, {"object_id", 100}, {"row_set", "personal"}, {"key", ""}}},
                         {"data", Map{{"version", version}}}};
    stage.server().answer("GetMe", Map{{"code", 1}, {"ins", List{personal}}});
    BootStrap::Run([] {});
    stage.run(1);
    EXPECT_EQ(!Files::Exists(Files::Data() / "imageCache/old.png"), clears) << version;
  }
}

TEST(StartTest, GoesNowhereWithoutAPlayer) {
  Stage stage;
  Scene::Load("Game");
  stage.server().answer("", Map{{"code", -1}});
  stage.expectError("NO CONTEXTS HAVE BEEN CONFIGURED!");
  stage.run(2);
  EXPECT_FALSE(Game::Me);
  stage.server().answer("", Map{{"userId", 7}, {"auth", "token"}});
  stage.tap("modalConnectionError/buttons/retry");
  stage.run(1);
  EXPECT_EQ(Game::Me->id(), "7");
  EXPECT_TRUE(BootStrap::Complete.get());
}

TEST(StartTest, ReadsWhatTheAppWasLaunchedWith) {
  EXPECT_EQ(RunParameters::ReadQuery("http://host/?bonusCode=ABC&x=1&bad&y=1=2"),
            (Map{{"bonusCode", "ABC"}, {"x", "1"}}));
  EXPECT_EQ(RunParameters::ReadQuery("http://host/"), Map());
  EXPECT_EQ(RunParameters::ReadLink("scheme://bonusCode/XYZ/source/mail"),
            (Map{{"bonusCode", "XYZ"}, {"source", "mail"}}));
  EXPECT_EQ(RunParameters::ReadLink("scheme://a/1/b"), (Map{{"a", "1"}}));
  EXPECT_EQ(RunParameters::ReadLink("a/1"), Map());
}

// A whole client against the real server.
class PlayTest : public testing::Test {
 protected:
  PlayTest() : _folder(std::filesystem::temp_directory_path() / ("pellorin-play-" + std::to_string(getpid()))) {}
  ~PlayTest() { Files::Remove(_folder); }

  void startServer() {
    server = std::make_unique<Program>(_folder / "server");
    server->awaitReady();
  }
  void startClient() {
    stage = nullptr;
    stage = std::make_unique<Stage>();
    Files::UseData(_folder / "client");
    RequestMaker::Carrier = nullptr;
    ASSERT_TRUE(Config::UseServer(_folder / "server/server.json"));
    stage->expectError("NO CONTEXTS HAVE BEEN CONFIGURED!");
    Scene::Load("Game");
  }
  // Game time hardly moves, so that nobody loses patience while the network is busy.
  void await(const std::function<bool()>& done, float frame = 0.0001f) {
    for (int i = 0; i < 20000 && !done(); ++i) {
      stage->frame(1, frame);
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    ASSERT_TRUE(done());
  }

  std::unique_ptr<Program> server;
  std::unique_ptr<Stage> stage;

 private:
  std::filesystem::path _folder;
};

TEST_F(PlayTest, TheSecondStartFindsItsTables) {
  startServer();
  std::string player;
  for (int run = 0; run < 2; ++run) {
    startClient();
    await([] { return BootStrap::Complete.get(); });
    EXPECT_GT(TypeSelect::Select("spells")->count(), 20u);
    EXPECT_FALSE(Game::Me->name().empty());
    if (run == 0) {
      player = Game::Me->id();
      continue;
    }
    EXPECT_EQ(Game::Me->id(), player) << "The same device is the same player";
    EXPECT_FALSE(TypeSelect::Select("spells")->hash().empty()) << "Comes from the file, not from the server";
  }
}

TEST_F(PlayTest, SurvivesAServerThatIsKilled) {
  startServer();
  startClient();
  await([] { return BootStrap::Complete.get(); });
  server->end(SIGKILL);
  int answers = 0;
  ServerBase::SetName("Ann Other", 2, [&](const auto& request) { answers += request->code(); });
  auto asks = [] { return Scene::Find("modalConnectionError") != nullptr; };
  await(asks, 0.02f);
  stage->run(1);
  stage->tap("modalConnectionError/buttons/retry");
  await([&] { return !asks(); });
  await(asks, 0.02f);
  startServer();
  stage->run(1);
  stage->tap("modalConnectionError/buttons/retry");
  await([&] { return answers > 0; });
  EXPECT_EQ(answers, 1);
  EXPECT_EQ(Game::Me->name(), "Ann Other");
}
}  // namespace
