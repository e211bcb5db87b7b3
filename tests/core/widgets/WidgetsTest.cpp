// Notices and signs that every screen shares.
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/root/User.h"
#include "core/widgets/SharedPopupText.h"
#include "core/widgets/SharedQuickPopUp.h"
#include "core/widgets/SharedRequestSpinner.h"
#include "core/widgets/SharedToast.h"
#include "core/widgets/SharedWorldText.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "server/transport/ServerRequest.h"
#include "support/Stage.h"

namespace {
// Gives each test a fresh stage with what the notices need around them. Callbacks write their word
// into said, so one string shows both which of them ran and in what order.
class WidgetsTest : public testing::Test {
 protected:
  Stage stage;
  std::string said;
  void SetUp() override {
    stage.canvas().add<CanvasManager>();
    // The user object has to be defined before a test asks the authority for a user.
    OstrandAuthorityServer::Singleton().addDef("user", Map{{"users", List()}});
    FactoryHelpers::create("shared/soundPlayer");
  }
  // The word is copied into the callback, but said is reached through the fixture, so a callback
  // must not run after the test has ended.
  std::function<void()> say(std::string word) {
    return [this, word] { said += word + " "; };
  }
};

TEST_F(WidgetsTest, ToastsRiseStayAndGo) {
  auto mira = OstrandAuthorityServer::Singleton().get<User>(7);
  mira->getOrCreateDefaultRow()->set("image", "icons/avatar/owl");
  // The first argument is the user's id as text, and it leads to the picture set above. Both
  // button callbacks are empty, which is why the button is hidden.
  auto toast = SharedToast::Make("7", "<b>Mira</b> waves", {}, {}, "", say("gone"));
  stage.frame();
  Node& container = stage.node("sharedToast/container");
  EXPECT_EQ(container.find("avatar")->child(0)->find("picture")->get<Image>()->sprite(),
            FactoryHelpers::create<Sprite>("icons/avatar/owl"));
  EXPECT_FALSE(container.find("StateAction")->shown());
  stage.run(1.1f);
  EXPECT_FLOAT_EQ(container.anchored().y, 272);
  EXPECT_TRUE(stage.played("sfxToastSound"));
  // This reaches 3.9 seconds in all, when the toast must still be up; by 5.2 seconds it has gone
  // and its reference is empty.
  stage.run(2.8f);
  EXPECT_EQ(said, "");
  stage.run(1.3f);
  EXPECT_EQ(said, "gone ");
  EXPECT_FALSE(toast);
}

TEST_F(WidgetsTest, ToastsComeOneAfterTheOther) {
  SharedToast::Make("7", "Mira waves", {}, {}, "", say("first"));
  auto second = SharedToast::Make("8", "Ines waves", {}, {}, "", say("second"));
  stage.run(4);
  // The second toast exists from the start but waits below the edge until the first has finished.
  EXPECT_LT(second->node().find("container")->anchored().y, 0) << "over the first one";
  stage.run(2.5f);
  EXPECT_EQ(said, "first ");
  // At 6.5 seconds the first has reported its end and the second stands at the same height a
  // single toast reaches.
  EXPECT_FLOAT_EQ(second->node().find("container")->anchored().y, 272);
  stage.run(5);
  EXPECT_EQ(said, "first second ");
}

TEST_F(WidgetsTest, ToastsAnswerTheirButtonOnce) {
  // Here the callbacks are, in order, for closing, for the button and for the end.
  auto toast = SharedToast::Make("7", "Mira waves", say("close"), say("wave"),
                                 "sprites/icons/icon_wave", say("gone"));
  stage.run(1.2f);
  stage.tap("sharedToast/container/StateAction");
  EXPECT_EQ(said, "close wave ");
  // The tap has closed the toast already. Closing again must not repeat "close", and "gone" still
  // comes once, later.
  toast->close();
  stage.run(6);
  EXPECT_EQ(said, "close wave gone ");
}

TEST_F(WidgetsTest, PopupsGoByThemselves) {
  // The flag chooses the negative look, and the positive one is hidden.
  auto popup = SharedPopupText::Make("Points Stolen!", true);
  // The two differ in the fifth argument, which decides whether the popup is destroyed at its end.
  // Both report the end, so the callback alone does not tell that the node is gone.
  Ref<SharedQuickPopUp> stays =
      SharedQuickPopUp::Make({}, 2, 0.6f, 1.5f, false, "+5", "", {}, say("stays"));
  Ref<SharedQuickPopUp> goes =
      SharedQuickPopUp::Make({}, 2, 0.6f, 1.5f, true, "", "icons/currency/coin", {}, say("goes"));
  stage.run(0.8f);
  EXPECT_EQ(stage.text("sharedPopupText/StateNegative"), "Points Stolen!");
  EXPECT_EQ(stays->node().find("text")->get<Text>()->text(), "+5");
  EXPECT_FALSE(stays->node().find("image")->shown());
  EXPECT_EQ(goes->node().find("image")->get<Image>()->sprite(),
            FactoryHelpers::create<Sprite>("icons/currency/coin"));
  EXPECT_FALSE(popup->node().find("StatePositive")->shown());
  EXPECT_FLOAT_EQ(stays->node().worldPosition().y, 2);
  stage.run(0.4f);
  EXPECT_EQ(said, "stays goes ");
  EXPECT_TRUE(stays && !goes);
  stage.run(1.5f);
  EXPECT_FALSE(popup);
}

TEST_F(WidgetsTest, WorldTextsRiseToOneHeight) {
  auto text = SharedWorldText::Make("+5");
  text->node().setWorldPosition({2, -3});
  stage.run(1);
  EXPECT_EQ(stage.text("sharedWorldText/text"), "+5");
  // The text starts at height -3 and ends at 1 with its x unchanged. The small tolerance allows
  // for float steps, and by then it has faded out.
  EXPECT_LT(distance(text->node().find("text")->worldPosition(), {2, 1}), 0.01f);
  EXPECT_EQ(stage.alpha("sharedWorldText/text"), 0);
}

TEST_F(WidgetsTest, ASlowServerIsSeenAfterASecond) {
  SharedRequestSpinner::Make();
  stage.frame(2);
  // The spinner lives on a layer that CanvasManager keeps, so it is looked up there and not by a
  // path on the stage.
  Node& art =
      *CanvasManager::GetLayer(CanvasManager::Layer::DoNotDestroy).find("sharedRequestSpinner/art");
  // Tells the listeners a number directly, so the test needs no real request.
  auto count = [](int active) { ServerRequest::OnActiveRequestCountChanged(active); };
  count(1);
  stage.run(0.9f);
  count(2);
  // Falling to zero ends the wait. Without that the spinner would appear here, since 0.9 and 0.5
  // seconds make 1.4.
  count(0);
  stage.run(0.5f);
  EXPECT_FALSE(art.shown());
  count(2);
  stage.run(0.9f);
  // Going from two requests to one must not restart the wait: 0.9 and 0.2 seconds together pass
  // the one second mark. Reaching zero afterwards hides the spinner without waiting for a frame.
  count(1);
  EXPECT_FALSE(art.shown());
  stage.run(0.2f);
  EXPECT_TRUE(art.shown());
  count(0);
  EXPECT_FALSE(art.shown());
}
}  // namespace
