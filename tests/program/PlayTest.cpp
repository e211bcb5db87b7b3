#include <signal.h>

#include <thread>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedToast.h"
#include "data/tables/TypeSelect.h"
#include "engine/net/Web.h"
#include "engine/net/WebSocket.h"
#include "main_screen/shell/SharedPanelPlay.h"
#include "main_screen/welcome/BootStrap.h"
#include "presentation/sound/MusicPlayer.h"
#include "server/commands/Server.h"
#include "server/socket/SocketManager.h"
#include "server/start/Config.h"
#include "support/Client.h"
#include "support/FaultProxy.h"
#include "support/Program.h"
#include "support/Stage.h"

namespace {
// A whole client against the real server.
class PlayTest : public testing::Test {
 protected:
  PlayTest()
      : _folder(std::filesystem::temp_directory_path() /
                ("pellorin-play-" + std::to_string(getpid()))) {
    Files::Remove(_folder);  // left by a test that was killed
  }
  ~PlayTest() {
    stage = nullptr;  // the app writes once more when it ends
    server = nullptr;
    Files::Remove(_folder);
  }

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
    Game::StartUp = BootStrap::Run;
    Scene::Load("Game");
  }
  // Game time stands still while a form is on its way, so that nobody loses patience with a slow
  // machine.
  void await(const std::function<bool()>& done, float frame = 0.0001f) {
    const auto hopeless = std::chrono::steady_clock::now() + std::chrono::minutes(20);
    while (!done()) {
      if (std::chrono::steady_clock::now() > hopeless) throw std::runtime_error("It does not come");
      stage->frame(1, RequestMaker::UnderWay() ? 0 : frame);
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
  }

  std::filesystem::path serverData() const { return _folder / "server"; }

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
    EXPECT_FALSE(TypeSelect::Select("spells")->hash().empty())
        << "Comes from the file, not from the server";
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

TEST_F(PlayTest, TheMainScreenFetchesItsSecondTune) {
  startServer();
  startClient();
  await([] { return BootStrap::Complete.get(); });
  Game::reloadScene("contextMain");
  await([] { return Scene::First<SharedPanelPlay>() != nullptr; });
  EXPECT_EQ(stage->text("coinReceiver"), "500");

  const auto tune =
      Files::Data() / "audioCache" / Digest::Md5(Config::Address("music/lamplight.ogg"));
  await([&] { return Files::Exists(tune); }, 0.05f);
  EXPECT_TRUE(MusicPlayer::IsPlaying());
}

// Another player, without a screen.
struct Bob {
  explicit Bob(Client::Post post) : client(keys, std::move(post)) {
    client.signIn("device of Bob");
    client.send("SetName", {{"name", "Bobby"}, {"method", "2"}});
    key = toldRow(client.send("ChatKeyReset"), client.user, "personal")["chat_key"];
    socket.emplace(keys.socket());
  }
  void say(const Map& message) { socket->send(Json::Write(message)); }
  // What he hears of one kind; the rest is dropped.
  bool hears(std::string_view command, std::string_view field, std::string_view text) {
    while (auto event = socket->next()) {
      if (event->kind == SocketEvent::Kind::Opened)
        say({{"c", "auth"}, {"userId", std::to_string(client.user)}, {"key", key}});
      if (event->kind != SocketEvent::Kind::Text) continue;
      Value message = *Json::Read(event->bytes);
      if (message["c"] == command && (field.empty() || message[field] == text)) return true;
    }
    return false;
  }

  backend::Keys keys;
  Client client;
  Value key;
  std::optional<WebSocket> socket;
};

TEST_F(PlayTest, FriendsNoticeEachOtherWaveAndChat) {
  startServer();
  startClient();
  await([] { return BootStrap::Complete.get(); });
  Files::UseData(serverData());
  Bob bob([this](const std::string& path, const Map& fields) {
    Web::Fields form;
    for (auto [name, value] : fields) form.emplace_back(name, value.text());
    std::optional<Value> reply;
    auto request = Web::Post(Config::Address(path.substr(1)), form, {},
                             [&](const WebReply& came) { reply = Json::ReadOrNone(came.text()); });
    await([&] { return reply.has_value(); });
    return *reply;
  });
  await([&] { return bob.hears("roomJoined", "", ""); });
  bob.client.send("FriendListAsk", {{"userId", Game::Me->id()}});
  ServerBase::FriendListReply(std::to_string(bob.client.user), 1);
  Game::reloadScene("contextMain");
  await([&] { return bob.hears("p2p", "cmd", "ONLINE"); });
  await([] { return SocketManager::ChatRooms().size() > 0; });

  bob.say(
      {{"c", "p2p"}, {"cmd", "HI"}, {"seq", 0}, {"to", Game::Me->id()}, {"_n", ""}, {"_p", ""}});
  await([&] { return Scene::First<SharedToast>() != nullptr; });
  stage->run(1.5f);
  EXPECT_EQ(stage->text("sharedToast/container/text"), "<b>Bobby</b> says hi!");
  stage->tap("sharedToast/container/StateAction");
  await([&] { return bob.hears("p2p", "cmd", "HIB"); });

  SocketManager::ChatRooms().list().front()->send("Good evening!");
  await([&] { return bob.hears("said", "message", "Good evening!"); });
}

// The program itself, on its own clock: it ends with a picture once it could tap everything.
TEST_F(PlayTest, TheProgramFindsItsWayPastTheTerms) {
  startServer();
  Program game("pellorin",
               {"--offscreen", "--size", "270x480", "--server", serverData() / "server.json",
                "--data", serverData() / "player", "--png", serverData() / "seen.png", "--after",
                "0.1", "--patience", "180", "--tap", "guest", "--tap", "accept"});
  while (game.runs()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_EQ(game.status, 0);
  EXPECT_TRUE(Files::Exists(serverData() / "seen.png"));
}

TEST_F(PlayTest, SurvivesABadConnection) {
  using Fault = FaultProxy::Fault;
  startServer();
  startClient();
  await([] { return BootStrap::Complete.get(); });
  FaultProxy proxy(Config::Server);
  Config::Server = proxy.address();
  stage->expectError("Error parsing server response");
  await([] { return ServerRequest::QueueIsEmpty() && !RequestMaker::UnderWay(); });
  auto sessions = [] { return Game::Me->getRowSet("stats").get("sessions")->getInt("c"); };
  const std::pair<std::deque<Fault>, int> cases[] = {
      {{Fault::None}, 1},
      {{Fault::NoConnection, Fault::LostAnswer}, 1},
      {{Fault::HalfAnswer, Fault::HalfAnswer, Fault::HalfAnswer}, 1},
      {{Fault::Silence}, 1},
      {{Fault::HalfText}, 0},
  };
  for (const auto& [faults, code] : cases) {
    proxy.next(faults);
    int answers = 0, before = sessions();
    ServerBase::LogSession(0.5f, [&, code = code](const auto& request) {
      ++answers;
      EXPECT_EQ(request->code(), code);
    });
    if (faults.front() == Fault::Silence) {
      await([&] { return proxy.spent(); });
      stage->frame(int(RequestMaker::Patience * 10) + 1, 0.1f);
    }
    await([&] { return answers > 0; }, 0.05f);
    stage->run(0.5f);
    EXPECT_EQ(answers, 1);
    if (code == 1) {
      EXPECT_EQ(sessions(), before + 1) << "Carried out once";
    }
  }
}

TEST_F(PlayTest, AThousandCommandsTakeTheirTurn) {
  startServer();
  startClient();
  await([] { return BootStrap::Complete.get(); });
  int answers = 0;
  for (int i = 0; i < 1000; ++i)
    ServerBase::TutorialSeen("seen_" + std::to_string(i % 100),
                             [&](const auto& request) { answers += request->code(); });
  await([&] { return answers == 1000; });
  EXPECT_TRUE(Game::Me->personal()->getBool("seen_99"));
}
}  // namespace
