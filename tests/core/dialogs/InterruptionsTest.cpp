/*
 * Checks how dialogs behave when something cuts across them on a running main screen: a scene
 * reload, a key of the device, a second finger or another dialog. Each test opens dialogs through
 * their Make functions, lets the stage run so that they finish coming in, and then reads the
 * shared list in MonoModal or the text on screen. Reloads go through Game::reloadScene and take
 * effect over the following frames, so a test has to advance the stage before it looks at the
 * result.
 */
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalConnectionError.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/ModalOldVersion.h"
#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/ui/Input.h"
#include "engine/ui/WindowEvents.h"
#include "server/transport/ServerTime.h"
#include "social/friends/ModalUserBanned.h"
#include "support/MainScreen.h"

namespace {
using Interruptions = MainScreen;

TEST_F(Interruptions, WhatTheGameWaitsForComesBack) {
  int retries = 0;
  ModalOldVersion::Make();
  // An end time of -1 gives a ban without end, so the body says "permanently" and shows no date.
  ModalUserBanned::Make("", -1);
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "permanently", stage.reads("modalUserBanned/body"));
  ModalConnectionError::Make([&] { ++retries; });
  // Closing everything does not settle these three. After the reload they are open again, and the
  // retry callback still works.
  MonoModal::CloseAll();
  stage.run(1);
  Game::reloadScene("contextMain");
  stage.run(1);
  ASSERT_EQ(MonoModal::OpenModals().size(), 3u);
  // Retrying settles only the connection error, so the count drops from three to two and the
  // callback runs once.
  Scene::First<ModalConnectionError>()->tapRetry();
  stage.run(1);
  EXPECT_EQ(retries, 1);
  EXPECT_EQ(MonoModal::OpenModals().size(), 2u);
}

TEST_F(Interruptions, ABanIsCountedDown) {
  // The text is worked out from the server's clock as time passes: 100 seconds read as 1m 40s, and
  // ten seconds later as 1m 30s.
  ModalUserBanned::Make("Insults", ServerTime::Now() + 100);
  for (const char* left : {"1m 40s", "1m 30s"}) {
    stage.frame();
    EXPECT_EQ(stage.text("modalUserBanned/body/time"), left);
    stage.run(10);
  }
}

TEST_F(Interruptions, TheKeysOfTheDeviceAnswerADialog) {
  for (auto* key : {&WindowEvents::OnEnter, &WindowEvents::OnBack}) {
    ModalMessage::Make("Hello");
    stage.run(0.5f);
    // The first pair of parentheses fetches the event and the second fires it, as the device
    // would.
    key->get()();
    stage.frame();
    EXPECT_TRUE(MonoModal::OpenModals().empty());
  }
}

TEST_F(Interruptions, ThereIsAWayBackWhereItClosesSomething) {
  auto hasWayBack = [&] {
    stage.run(0.5f);
    return MonoModal::HasWayBack();
  };
  EXPECT_FALSE(hasWayBack());
  ModalMessage::Make("Hello");
  EXPECT_TRUE(hasWayBack());
  ModalConnectionError::Make({});  // which insists on an answer
  // The message underneath could still be closed, but the dialog on top decides.
  EXPECT_FALSE(hasWayBack());
}

TEST_F(Interruptions, ADialogOpenedByAReloadGoesWithIt) {
  // The second dialog is born while the reload is closing the first. It belongs to the scene that
  // is going, so it must not turn up in the new one.
  ModalMessage::Make("First")->onModalClose.listen(nullptr, [] { ModalMessage::Make("Second"); });
  Game::reloadScene("contextMain");
  stage.frame(3);
  EXPECT_TRUE(MonoModal::OpenModals().empty());
}

TEST_F(Interruptions, TheActionOfAReloadRunsInItsOwnScene) {
  std::string ranIn;
  // This asks for another reload from inside a context change. The action must wait until
  // contextMain is the current context, and the single name in ranIn shows that it ran once.
  auto givesUp = Game::OnContextChange->add([&](Node*, Node* entered) {
    if (entered->name == "contextPlay")
      Game::reloadScene("contextMain", [&] { ranIn += Game::Context()->name; });
  });
  Game::reloadScene("contextPlay");
  stage.frame(5);
  EXPECT_EQ(ranIn, "contextMain");
}

TEST_F(Interruptions, TwoFingersGiveOneAnswer) {
  std::string answers;
  ModalConfirm::Make(
      "Really?", {}, [&] { answers += "yes"; }, [&] { answers += "no"; });
  stage.run(0.5f);
  Vector okay = stage.node("modalConfirm/buttons/okay").toScreen(), beside{540, 100};
  // Both fingers are down before either lifts. A tap beside the dialog would count as "no", so
  // without a guard the result would be "yesno".
  Input::Press(0, okay);
  Input::Press(1, beside);
  stage.frame();
  Input::Lift(0, okay);
  Input::Lift(1, beside);
  stage.frame();
  EXPECT_EQ(answers, "yes");
}

class NamedByNoTemplate : public Component {
  DESCRIBED(NamedByNoTemplate, Component)
};
void NamedByNoTemplate::describe(Class<NamedByNoTemplate>&) {}

TEST_F(Interruptions, ADialogIsFoundUntilItCloses) {
  auto message = ModalMessage::Make("Hello");
  message->node().add<NamedByNoTemplate>();
  // The question mark stands for the dialog's own node, whatever its name. The lookup must work
  // with the extra component attached, and must stop finding the button once the dialog has
  // closed.
  EXPECT_TRUE(SceneHelpers::findByPath("?/buttons/okay"));
  message->close();
  stage.frame();
  EXPECT_FALSE(SceneHelpers::findByPath("?/buttons/okay"));
}
}  // namespace
