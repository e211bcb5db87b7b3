#include "base/Digest.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/scene/Node.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "match/rooms/RoomConnectionManager.h"
#include "server/commands/ServerBase.h"
#include "server/sign_in/Authentications.h"
#include "server/sign_in/PublishingSession.h"
#include "services/local/Question.h"
#include "support/MainScreen.h"
#include "support/MatchScene.h"
#include "support/RealGame.h"

namespace {
using Platform = PublishingEngine::AuthenticationPlatform;
using Texts = std::vector<std::string>;

class SignInTest : public testing::Test {
 protected:
  SignInTest() {
    authority.addDef("user", Map{{"users", List()}, {"personal", List()}});
    stage.server().answer("", Map{{"userId", 1000}, {"auth", "token"}});
  }

  // The credentials that the server gets, after the player has given these answers.
  Map signIn(const Texts& answers = {}, std::optional<PublishingEngine::Platforms> prompted = {},
             float seconds = 1) {
    for (const std::string& answer : answers) stage.answer(answer);
    ended = false;
    PublishingEngine(
        [this](const PublishingSession& session) { ended = !session.userId().empty(); }, authority,
        prompted);
    stage.run(seconds);
    EXPECT_TRUE(Question::Answers->empty()) << "Not asked for: " << Question::Answers->front();
    return sent();
  }
  Map sent() {
    std::string payload(stage.server().sent("")["payload"].text());
    return Json::Read(Digest::FromBase64(payload).value()).value().map();
  }
  static Texts names(const Map& credentials) {
    Texts all;
    for (auto [name, member] : credentials)
      all.push_back(std::string(name) + (member["isLoggedIn"] == 1 ? "+" : "-"));
    return all;
  }

  Stage stage;
  OstrandAuthorityServer& authority = OstrandAuthorityServer::Singleton();
  bool ended = false;
};
}  // namespace

TEST_F(SignInTest, AsksThePlatformsOfTheStore) {
  EXPECT_EQ(names(signIn()), (Texts{"Apple-", "DeviceID+"}));
  EXPECT_TRUE(ended);
  EXPECT_EQ(authority.auth, "token");
}

TEST_F(SignInTest, ShowsThePlayerOnlyWhatWasWished) {
  Device::ActAs("android");
  Map first = signIn({"Continue", "Sign in"}, {{Platform::Apple}});
  EXPECT_EQ(names(first), (Texts{"Apple+", "Facebook-", "GooglePlayGameServices+", "DeviceID+"}));

  Map second = signIn();  // who plays is known by now, and proved in the same way
  EXPECT_EQ(names(second), (Texts{"Facebook-", "GooglePlayGameServices+", "DeviceID+"}));
  EXPECT_EQ(second["GooglePlayGameServices"], first["GooglePlayGameServices"]);
  EXPECT_NE(second["GooglePlayGameServices"]["userId"],
            second["GooglePlayGameServices"]["authKey"]);
  EXPECT_EQ(second["DeviceID"], first["DeviceID"]);
}

TEST_F(SignInTest, ThePhonesAccountSignsInAgainUnlessItWasForOneTime) {
  for (auto [answer, later] :
       {std::pair("Only this time", "Apple-"), std::pair("Continue", "Apple+")}) {
    EXPECT_EQ(names(signIn({answer}, {{Platform::Apple}})), (Texts{"Apple+", "DeviceID+"}));
    EXPECT_EQ(names(signIn()), (Texts{later, "DeviceID+"}));
  }
}

TEST_F(SignInTest, APlatformThatThrowsIsNotConnected) {
  Device::ActAs("android");
  stage.expectError("Oh");
  struct Failing : PublishingEngine::Authenication {
    Failing() : Authenication(Platform::Facebook, true) {}
    void ask() override { throw std::runtime_error("Oh"); }
  };
  auto failing = std::make_shared<Failing>();
  failing->authenticate([&] { ended = true; });
  EXPECT_TRUE(ended);
  EXPECT_EQ(failing->asDictionary()["isLoggedIn"], 0);
}

TEST_F(SignInTest, GivesUpOnAGameServiceThatDoesNotAnswer) {
  Device::ActAs("iphone");
  EXPECT_EQ(names(signIn({"Sign in, but slowly"}, {}, 12)),
            (Texts{"Facebook-", "Apple-", "GameCenter-", "DeviceID+"}));
  EXPECT_EQ(LocalStore::Int("gcFails"), 1);
  EXPECT_EQ(stage.server().commands(), Texts{""});  // the late answer changed nothing
}

TEST_F(SignInTest, AsksAnIgnoredGameServiceNoFourthTime) {
  Device::ActAs("iphone");
  LocalStore::Set("gcFails", 3);
  signIn();
  EXPECT_TRUE(ended);
}

TEST_F(SignInTest, AsksForMoreRightsOnceAWeek) {
  Device::ActAs("android");
  signIn({"Allow", "Not now", "Sign in"}, {{Platform::Facebook}});
  EXPECT_TRUE(PublishingEngine::AuthenticationFacebook::Connected.get());
  Clock::App().utc += 6 * 86400;
  signIn({}, {{Platform::Facebook}});
  Clock::App().utc += 2 * 86400;
  signIn({"Allow"}, {{Platform::Facebook}});
}

TEST_F(SignInTest, KeepsTheSessionWhenTheServerRefusesANewOne) {
  signIn();
  stage.expectError("no JSON object");
  for (const Value& refusal :
       {Value(Map{{"code", -1}}), Value(Map{{"userId", 1001}}), Value("gibberish")}) {
    stage.server().answer("", refusal);
    std::optional<bool> connected;
    stage.answer("Continue");
    PublishingEngine::ForcePromptConnect(Platform::Apple, "contextMain",
                                         [&](bool is) { connected = is; });
    stage.run(1);
    Question::Answers->clear();
    EXPECT_EQ(connected, false);
    EXPECT_FALSE(PublishingEngine::AuthenticationApple::Connected.get());
    EXPECT_EQ(authority.auth, "token");
    EXPECT_EQ(authority.me()->id(), "1000");
    EXPECT_EQ(PublishingEngine::CurrentSession->userId(), "1000");
  }
}

// Whoever has played on another phone finds his own player again.
TEST_F(MainScreen, TurnsIntoThePlayerWhoSignsIn) {
  stage.server().answer("", Map{{"userId", 2000}, {"auth", "token"}});
  std::optional<bool> connected;
  stage.answer("Continue");
  PublishingEngine::ForcePromptConnect(Platform::Apple, "contextPlay",
                                       [&](bool is) { connected = is; });
  stage.run(1);
  EXPECT_EQ(connected, true);
  EXPECT_EQ(Game::Me->id(), "2000");
  EXPECT_EQ(Game::Context()->name, "contextPlay");
}

TEST_F(SignInTest, ChangesNothingWhenThePlayerCancels) {
  std::optional<bool> connected;
  stage.answer("Cancel");
  PublishingEngine::ForcePromptConnect(Platform::Apple, "contextMain",
                                       [&](bool is) { connected = is; });
  stage.run(1);
  EXPECT_EQ(connected, false);
  PublishingEngine::ForcePromptConnect(Platform::GameCenter, "contextMain",
                                       [&](bool is) { connected = !is; });
  EXPECT_EQ(connected, true);
}

TEST_F(SignInTest, SaysHowTheAccountIsLinkedWithoutItsSecrets) {
  PublishingSession session(Map{{"userId", 7},
                                {"auth", "secret1"},
                                {"platforms", Map{{"DeviceID", Map{{"foreignId", "d"},
                                                                   {"foreignAuth", "secret2"},
                                                                   {"state", "connected"}}},
                                                  {"Apple", Map{{"state", ""}}}}}});
  using State = PublishingSession::ConnectedState;
  EXPECT_EQ(session.getConnectionState(Platform::DeviceID), State::Connected);
  EXPECT_EQ(session.getConnectionState(Platform::Apple), State::CrossConnected);
  EXPECT_EQ(session.getConnectionState(Platform::Facebook), State::NotConnected);
  EXPECT_EQ(session.connections(), 2);
  std::string info = Digest::FromBase64(session.supportInfo()).value();
  EXPECT_EQ(info.find("secret"), info.npos) << info;
  EXPECT_NE(info.find("\"foreignId\":\"d\""), info.npos);
}

TEST(Session, OneThatHasRunOutIsRenewedUnseen) {
  RealGame game;
  game.start();
  const int64_t me = game.me();
  for (int together : {1, 3}) {
    game.backend.world().database.run("DELETE FROM sessions");
    int done = 0;
    for (int i = 0; i < together; ++i)
      ServerBase::GetMe([&](const auto& request) { done += request->code() == 1; });
    game.run(1);
    EXPECT_EQ(done, together);
    EXPECT_EQ(game.me(), me);
  }
}

// The server has forgotten his session when the next command comes, and again when the line is cut.
TEST_F(MatchScene, ASessionThatRunsOutInAMatchIsRenewedForCommandsAndRoom) {
  playRival();
  auto& room = get<RoomConnectionManager>();
  auto runOut = [&] {
    game.backend.world().database.run("DELETE FROM sessions WHERE user = ?", {game.me()});
  };
  runOut();
  int answer = 0;
  ServerBase::CurrencySync([&](const auto& request) { answer = request->code(); });
  game.await([&] { return answer == 1; });
  runOut();
  game.backend.cutSockets();
  game.await([&] { return !room.actors(); });
  game.await([&] { return room.actors(); });
  EXPECT_FALSE(get<MatchState>().over());
}

TEST_F(MainScreen, ARenewedSessionNeverBelongsToSomebodyElse) {
  const std::string me = Game::Me->id();
  server.auth = "his";
  stage.server().answer("", Map{{"userId", 2000}, {"auth", "another"}});
  stage.server().answer("CurrencySync", Map{{"code", -101}});
  int answer = 0;
  ServerBase::CurrencySync([&](const auto& request) { answer = request->code(); });
  stage.run(1);
  EXPECT_EQ(answer, -101);
  EXPECT_EQ(Game::Me->id(), me);
  EXPECT_EQ(server.auth, "his");
}
