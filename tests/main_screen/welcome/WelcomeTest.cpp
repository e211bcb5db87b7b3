// The way into the game, with the templates that ship.
#include "core/assets/AssetBundleLoader.h"
#include "core/canvas/CanvasManager.h"
#include "core/root/Game.h"
#include "engine/draw/Sprite.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Image.h"
#include "main_screen/welcome/BootStrap.h"
#include "main_screen/welcome/ModalTermsAccept.h"
#include "main_screen/welcome/SharedLoading.h"
#include "main_screen/welcome/SharedWelcome.h"
#include "match/words/TurnValidation.h"
#include "support/MainScreen.h"

namespace {
// What GetMe says of the player's row.
Value personal(Map columns) {
  // The meta names object 100, the id that the player of the fake server has, so the columns land
  // in the row of Game::Me.
  Map meta{{"object", "user"}, {"object_id", 100}, {"row_set", "personal"}, {"key", ""}};
  return Map{{"code", 1}, {"ins", List{Map{{"0", "update"}, {"meta", meta}, {"data", columns}}}}};
}
Value table(const char* name, Map rows) {
  return Map{{"0", "TypeSet"}, {"table", name}, {"data", rows}};
}

class WelcomeTest : public testing::Test {
 protected:
  Stage stage;

  // Brings the game up to the welcome screen. The settings below put tos_version at 2, so
  // termsAccepted 2 is up to date while 0 and 1 are not. A room that is not empty makes the player
  // one who left a match open.
  void start(int termsAccepted, int byFirstTap = 0, const char* room = "") {
    auto types = stage.server().answerTo("TypesGetCachable");
    // The standard answer was fetched beforehand and is captured by value. The new answer calls it
    // and adds one more table, so all other types stay as the fake server gives them.
    stage.server().answer("TypesGetCachable", [=](const Map& fields) {
      Value reply = types(fields);
      List instructions = reply["ins"].list();
      instructions.push_back(
          table("settings",
                {{"1", Map{{"id", 1}, {"name", "tos_version"}, {"value", 2}}},
                 {"2", Map{{"id", 2}, {"name", "chat_server"}, {"value", "ws://127.0.0.1:9/"}}},
                 {"112", Map{{"id", 112}, {"name", "first_tap"}, {"value", byFirstTap}}}}));
      Map all = reply.map();
      all.set("ins", instructions);
      return all;
    });
    stage.server().answer(
        "GetMe",
        personal({{"tos_accepted", termsAccepted}, {"in_room", room}, {"mainTutorial", 1}}));
    Game* scene = Resources::Get<Template>("Game")->prototype().get<Game>();
    // The list is set on the prototype, and before Scene::Load, because the Game in the scene is
    // made from it. Only contextWelcome is named by its template path; the other two come from
    // MainScreen::context.
    Game::Info()
        .field("_contexts")
        ->set(*scene, List{"contexts/contextWelcome", MainScreen::context("contextMain"),
                           MainScreen::context("contextPlay")});
    Game::StartUp = BootStrap::Run;
    Scene::Load("Game");
    stage.run(2);
  }
  bool sent(const std::string& command) {
    auto all = stage.server().commands();
    return std::find(all.begin(), all.end(), command) != all.end();
  }
  // Gives an empty text while there is no context, so that a comparison fails with a message
  // instead of reading through null.
  static std::string context() { return Game::Context() ? Game::Context()->name : ""; }
};

TEST_F(WelcomeTest, NobodyPlaysWithoutThePresentTerms) {
  start(1);
  // The word list has been loaded by the time the welcome screen stands, before the player has
  // tapped anything.
  EXPECT_TRUE(TurnValidation::IsWord("HELLO"));
  stage.tap("guest");
  stage.run(1);
  EXPECT_TRUE(sent("TermsPrompted"));
  EXPECT_FALSE(Scene::Find("guest"));
  // With the server silent, the first tap on accept stays unanswered. The second tap falls into
  // that wait and must not open the game either.
  stage.server().silent = true;
  stage.tap("modalTermsAccept/buttons/accept");
  stage.run(0.5f);
  stage.tap("modalTermsAccept/buttons/accept");
  EXPECT_EQ(context(), "contextWelcome") << "until the server has noted it";
  stage.server().silent = false;
  // The long run leaves the unanswered request time to get through once the server speaks again.
  stage.run(20);
  EXPECT_EQ(context(), "contextMain");
}

// Phones fetch these before all others, and players on a slow line wait for each.
TEST_F(WelcomeTest, ThreePicturesServeAllViewsUntilTheTermsAreAccepted) {
  std::set<Texture*> first;
  // Textures are compared, not sprites, so a view may use another sprite as long as it is cut from
  // one of these three pictures.
  for (auto name : {"bg_welcome", "logo", "bird"}) first.insert(Sprite::Find(name)->texture.get());
  // A std::function, because the lambda calls itself for the children and a lambda held by auto
  // could not name itself.
  std::function<void(const Node&)> check = [&](const Node& view) {
    const auto* image = view.get<Image>();
    const auto sprite = image ? image->sprite() : nullptr;
    // A null sprite passes, and the message is built only on failure, so sprite->name is not read
    // through null.
    EXPECT_TRUE(!sprite || first.contains(sprite->texture.get())) << sprite->name;
    for (const Node* child : view.children()) check(*child);
  };
  for (auto view : {"shared/SharedLoading", "shared/sharedNightSky", "contexts/contextWelcome",
                    "modal/modalTermsAccept"})
    check(Resources::Get<Template>(view)->prototype());
}

TEST_F(WelcomeTest, AMissingWordListIsNamed) {
  auto* welcome =
      Resources::Get<Template>("contexts/contextWelcome")->prototype().get<SharedWelcome>();
  // Changed on the prototype before start, since the welcome screen is made from it and would
  // otherwise have the shipped path.
  SharedWelcome::Info().field("_dictionarySowpods")->set(*welcome, "words/lost.txt");
  stage.expectError("words/lost.txt is missing");
  start(2);
  // Lines are matched by their end, so whatever the log puts in front does not matter. Exactly one
  // line is wanted: the missing list must not be reported again and again.
  EXPECT_EQ(std::ranges::count_if(stage.log(),
                                  [](auto& line) { return line.ends_with("lost.txt is missing"); }),
            1);
}

TEST_F(WelcomeTest, WhoHasAcceptedGoesOn) {
  // Terms 2 meet tos_version 2, so the tap leads straight on and TermsAccept is not sent a second
  // time.
  start(2);
  EXPECT_EQ(stage.text("guest"), "Play");
  stage.tap("guest");
  stage.run(0.5f);
  EXPECT_EQ(context(), "contextMain");
  EXPECT_FALSE(sent("TermsAccept"));
}

TEST_F(WelcomeTest, WhoWasInAMatchComesBackToIt) {
  start(2, 0, "room");
  stage.tap("guest");
  stage.run(0.5f);
  EXPECT_EQ(context(), "contextPlay");
}

TEST_F(WelcomeTest, WhoDoesNotSignInAtTheNetworkPlaysOnAsHeIs) {
  start(2);
  // The reply to the sign-in question is laid ready before the tap that brings the question up.
  stage.answer("Not now");
  stage.tap("facebook");
  stage.run(1);
  EXPECT_EQ(context(), "contextMain");
}

TEST_F(WelcomeTest, WhereNoPromptIsNeededTheFirstTapAccepts) {
  // The zone is set before start, so that it is in force when the welcome screen decides about the
  // prompt. Here nothing has been accepted (0) and first_tap is 1: the tap itself sends
  // TermsAccept and no dialog comes between.
  Clock::App().zone = 8;
  start(0, 1);
  EXPECT_EQ(stage.text("guest"), "Play as guest");
  stage.tap("guest");
  stage.run(0.5f);
  EXPECT_EQ(context(), "contextMain");
  EXPECT_TRUE(sent("TermsAccept"));
}

TEST_F(WelcomeTest, TheTermsNeedNoPlayer) {
  // This test does not call start, so no scene has brought a CanvasManager and it must add the one
  // that the dialog needs.
  stage.canvas().add<CanvasManager>();
  int accepted = 0;
  ModalTermsAccept::Make([&] { ++accepted; });
  stage.run(0.5f);
  stage.tap("modalTermsAccept/buttons/accept");
  stage.frame();
  EXPECT_EQ(accepted, 1);
  EXPECT_FALSE(Scene::Find("modalTermsAccept"));
}

TEST_F(WelcomeTest, TheBarFollowsTheLayersOfTheStart) {
  stage.canvas().add<CanvasManager>();
  // Without answers the layers that need the server do not finish by themselves, so the events
  // fired by hand below are what moves the bar.
  stage.server().silent = true;
  BootStrap::Run([] {});
  stage.run(0.5f);
  const Image* bar = stage.node("SharedLoading/bar/fill").get<Image>();
  EXPECT_NEAR(bar->fill(), 1 / 6.0f, 0.001f);
  // Six layers give steps of one sixth, and the bar already stands at 1/6 before the first event.
  // The fourth event takes it from 4/6 straight to full, and the fifth must not push it beyond 1.
  for (float part : {2 / 6.0f, 3 / 6.0f, 4 / 6.0f, 1.0f, 1.0f}) {
    BootStrap::OnLayerComplete();
    stage.run(0.5f);
    EXPECT_NEAR(bar->fill(), part, 0.001f);
  }
  EXPECT_EQ(stage.node("SharedLoading/bar/bird").anchorMin().x, 1);
  EXPECT_FALSE(Scene::Find("SharedLoading/download"));
  AssetBundleLoader::OnBundleDownloadStarted("pictures");
  AssetBundleLoader::OnBundleDownloadProgress(0.4f);
  // Read without a frame in between: the download bar takes its value at once, unlike the main
  // bar, which is given half a second after each event.
  EXPECT_EQ(stage.node("SharedLoading/download/fill").need<Image>().fill(), 0.4f);
  Scene::First<SharedLoading>()->dispose();
  stage.run(0.5f);
  EXPECT_FALSE(Scene::Find("SharedLoading"));
  EXPECT_EQ(stage.sounds().back(), "sfxLoadingDone");
}
}  // namespace
