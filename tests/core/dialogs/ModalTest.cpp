// Dialogs, with the templates that ship.
#include "base/Json.h"
#include "core/dialogs/ModalBlocker.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalConnectionError.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/Ostrand.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "main_screen/settings/ModalSetField.h"
#include "support/Stage.h"

namespace {
// Shared by all Flyers and longer lived than any fixture, so SetUp sets it back to zero before
// each test.
int flights = 0;

// Answers as the items of a reward do.
class Flyer : public Component {
  DESCRIBED(Flyer, Component)
 public:
  void doAtoB() { ++flights; }
};
// Registering the operation by name lets a dialog start it without knowing this class. No test
// calls doAtoB itself, yet flights rises when a dialog that carries a Flyer closes or is
// confirmed.
void Flyer::describe(Class<Flyer>& c) { c.operation("doAtoB", &Flyer::doAtoB); }

class ModalTest : public testing::Test {
 protected:
  std::string said;  // outlives the stage, whose dialogs speak as they go
  Stage stage;
  void SetUp() override {
    // Dialogs are placed in the manager's layers, so it has to be there before a test makes one.
    stage.canvas().add<CanvasManager>();
    flights = 0;
  }
  // Writes both events into one string, so a test can check their order and that neither comes
  // twice. onClose speaks as soon as closing begins, and onModalClose when the dialog leaves the
  // list of open ones.
  void listen(MonoModal& modal) {
    modal.onClose.listen(nullptr, [this] { said += "close "; });
    modal.onModalClose.listen(nullptr, [this] { said += "gone "; });
  }
  static size_t open() { return MonoModal::OpenModals().size(); }
};

TEST_F(ModalTest, TheWayBackCancelsTheTopmostOrClosesIt) {
  int cancelled = 0;
  ModalMessage::Make("Below");
  ModalConfirm::Make(
      "Sure?", {}, [] {}, [&] { ++cancelled; });
  // Going back has no effect while the question is still coming in. After half a second the first
  // Back cancels it and leaves one dialog, the second closes the message, and the third finds
  // nothing to do.
  MonoModal::Back();
  EXPECT_EQ(cancelled, 0) << "it is still coming in";
  for (size_t left : {1u, 0u, 0u}) {
    stage.run(0.5f);
    MonoModal::Back();
    stage.frame();
    EXPECT_EQ(open(), left);
  }
  EXPECT_EQ(cancelled, 1);
}

TEST_F(ModalTest, EnterPressesTheOnlyButtonOfAMessageAndNoOther) {
  int retries = 0;
  ModalConfirm::Make("Sure?");
  ModalMessage::Make("Hello");
  ModalConnectionError::Make([&] { ++retries; });
  // Works from the top down. The first Enter retries and closes the connection error, the second
  // closes the message, and the third leaves the question open because it has two answers to
  // choose from.
  for (size_t left : {2u, 1u, 1u}) {
    stage.run(0.5f);
    MonoModal::Enter();
    stage.frame();
    EXPECT_EQ(open(), left);
  }
  EXPECT_EQ(retries, 1);
}

TEST_F(ModalTest, TheFieldOfADialogTakesTheTypingAtOnceAndAfterARefusal) {
  ModalSetField::Make(
      "Al", "Name", [](const std::string&) {}, ModalSetField::EditType::SingleLine, 20, 4, true,
      CanvasManager::Layer::Modal);
  // The name "Al" is refused on both rounds. The second round shows that the field takes the focus
  // again after the refusal has been dismissed, without a tap on it.
  for (int tries : {1, 2}) {
    stage.run(0.5f);
    ASSERT_TRUE(InputField::Focused()) << tries;
    InputField::Focused()->press(InputField::Key::Enter);
    stage.run(0.5f);
    EXPECT_EQ(stage.text("modalMessage/ribbon"), "Sorry!");
    // A refusal uses the same message template as good news, so one of the two pictures has to be
    // hidden.
    EXPECT_TRUE(Scene::Find("modalMessage/body/badNews"));
    EXPECT_FALSE(Scene::Find("modalMessage/body/news"));
    EXPECT_FALSE(InputField::Focused()) << "Enter is meant for the message now";
    // Closing the message hands the typing back to the field, which the next round relies on.
    stage.tap("modalMessage/buttons/okay");
  }
}

TEST_F(ModalTest, ALetterIsNotLostByASlip) {
  ModalSetField::Make("Dear", "News", {}, ModalSetField::EditType::MultiLine, 200, 0, true,
                      CanvasManager::Layer::TopMost);
  stage.run(0.5f);
  // The text now differs from what the dialog was opened with, and from here on closing it asks
  // first.
  InputField::Focused()->insert(" friends");
  MonoModal::Back();
  stage.run(0.5f);
  EXPECT_EQ(stage.text("modalConfirm/body"), "What you have written will be lost.");
  EXPECT_FALSE(InputField::Focused()) << "what is typed now is not for the letter";
  // Back on the question counts as "no", so the letter returns with its text and its focus. Only
  // the okay button, pressed further down, throws the letter away, and it closes both dialogs.
  MonoModal::Back();
  stage.run(0.5f);
  ASSERT_TRUE(InputField::Focused());
  EXPECT_EQ(InputField::Focused()->text(), "Dear friends");
  stage.tap("modalSetField/close");
  stage.run(0.5f);
  stage.tap("modalConfirm/buttons/okay");
  stage.frame();
  EXPECT_EQ(open(), 0u);
}

TEST_F(ModalTest, MessagesCloseOnceOnATapBesideThem) {
  auto message = ModalMessage::Make("Hello");
  listen(*message);
  message->node().add<Flyer>();
  // Held separately because the blocker lives longer than the dialog's place in the list, and the
  // checks at the end follow it until it is destroyed.
  Ref<Node> blocker = message->node().get<ModalBlocker>()->blocker();
  stage.run(0.5f);
  EXPECT_EQ(stage.text("modalMessage/body"), "Hello");
  EXPECT_EQ(stage.text("modalMessage/buttons/okay"), "Okay");
  EXPECT_EQ(stage.text("modalMessage/ribbon"), "Good to know");
  EXPECT_TRUE(Scene::Find("modalMessage/body/news"));
  EXPECT_FALSE(Scene::Find("modalMessage/body/reward"));
  EXPECT_EQ(message->node().scale(), Vector(1, 1, 1));

  // The tap already closes the message, so the direct call after it must do nothing. A second
  // "close " in the text would show that it had run twice.
  message->node().get<ModalBlocker>()->tap();
  message->close();
  EXPECT_EQ(said, "close ");
  EXPECT_EQ(open(), 1u) << "listed until the end of the frame";
  stage.frame();
  EXPECT_EQ(said, "close gone ");
  EXPECT_EQ(flights, 1);
  EXPECT_EQ(open(), 0u);
  EXPECT_TRUE(blocker);
  EXPECT_TRUE(Scene::Find("leaving")) << "it fades away";
  // Leaving takes two steps. At the end of the frame the dialog is dropped from the list and
  // renamed "leaving", and only after the fade are the blocker and the node destroyed.
  stage.run(0.5f);
  EXPECT_FALSE(blocker);
  EXPECT_EQ(CanvasManager::GetLayer(CanvasManager::Layer::Modal).count(), 0u);
}

TEST_F(ModalTest, TheScreenIsDimmedOnceHoweverManyAreOpen) {
  const std::vector<Ref<MonoModal>> dialogs{ModalMessage::Make("First"),
                                            ModalMessage::Make("Last")};
  // Lets the fades finish before it reads the blocker's alpha. Only the topmost dialog darkens the
  // screen, so two open ones do not make it twice as dark.
  auto dims = [&](size_t i) {
    stage.run(0.5f);
    return dialogs[i]->node().get<ModalBlocker>()->blocker()->get<Image>()->alpha() > 0;
  };
  EXPECT_TRUE(!dims(0) && dims(1));
  // Closing the top dialog passes the dimming on to the one below.
  dialogs[1]->close();
  EXPECT_TRUE(dims(0));
}

TEST_F(ModalTest, ATapBesideAQuestionMeansNo) {
  auto confirm = ModalConfirm::Make(
      "Really?", {}, [&] { said += "yes "; }, [&] { said += "no "; });
  stage.run(0.5f);
  stage.tap(Vector{540, 100});
  EXPECT_EQ(said, "no ");
  EXPECT_FALSE(confirm);
  // The dialog is gone by now, so a second tap in the same place must not answer again.
  stage.tap(Vector{540, 100});
  EXPECT_EQ(said, "no ");
}

TEST_F(ModalTest, ADoubleClickDoesNotAnswerTheQuestionThatItOpens) {
  auto confirm = ModalConfirm::Make(
      "Really?", {}, [&] { said += "yes "; }, [&] { said += "no "; });
  stage.frame();
  // Both taps land one frame after the dialog appears, one on the button and one beside it.
  // Neither may count, since they could belong to the double click that opened the question. After
  // half a second the same button works.
  for (Vector at : {stage.node("modalConfirm/buttons/okay").toScreen(), Vector{540, 100}})
    stage.tap(at);
  EXPECT_EQ(said, "");
  EXPECT_TRUE(confirm);
  stage.run(0.5f);
  stage.tap("modalConfirm/buttons/okay");
  EXPECT_EQ(said, "yes ");
}

TEST_F(ModalTest, ConfirmAnswersItsButtons) {
  // The callback writes down flights at the moment it runs. "yes1" therefore proves that the Flyer
  // was started before the answer was given.
  ModalConfirm::Make(
      "Really?", {}, [&] { said += "yes" + std::to_string(flights); }, {}, "Leave", "", true)
      ->node()
      .add<Flyer>();
  stage.run(0.5f);
  EXPECT_EQ(stage.text("modalConfirm/buttons/okay"), "Leave");
  EXPECT_EQ(stage.text("modalConfirm/buttons/cancel"), "Cancel");
  EXPECT_FALSE(Scene::Find("modalConfirm/buttons/okay/content/cost"));
  stage.tap("modalConfirm/buttons/okay");
  EXPECT_EQ(said, "yes1") << "the flight comes first";
  EXPECT_EQ(open(), 0u);
}

// On a phone with a notch.
TEST_F(ModalTest, QuestionsShowWhatTheAnswerCostsAndMessagesWhatThereIs) {
  auto& server = Ostrand::GetAuthority(Ostrand::AuthorityType::Server);
  // The definition must exist before the user is fetched. The currency row names "counter" as its
  // receiver, so a node of that name is also needed for the coins to fly to.
  server.addDef("user", {{"users", List()}, {"currencies", List{"id"}}});
  Game::Me = server.get<User>("7");
  TypeSelect::Register(std::make_shared<TypeTable>(
      "currencies", *Json::Read(R"({"1": {"id": 1, "name": "Coins", "sprite": "icons/currency/coin",
                                          "atob_receiver": "counter"}})")));
  Node::Make("counter", &CanvasManager::GetLayer(CanvasManager::Layer::UI)).makeElement();
  // The safe area ends 132 pixels below the top of the window, as it would under a notch.
  stage.screen(1080, 2340, Rect{0, 0, 1080, 2208});
  auto cost = OstrandML::Make(
      R"([{"type": "cell", "rowSet": "currencies", "rowKey": "1", "column": "amount",
                                   "operator": ">=", "target": 1250}])");
  auto confirm = ModalConfirm::Make(
      "Ask the owl for the best word on the board?", cost, [&] { said += "asked"; }, {}, "Ask for",
      "Not now", true);
  stage.run(0.7f);
  EXPECT_EQ(stage.text("modalConfirm/buttons/okay/content/cost"), "1,250");
  stage.tap("modalConfirm/buttons/okay");
  EXPECT_EQ(said, "asked");
  // The number of flying coins is not the amount: a cost of 1250 sends ten. They fly in the
  // topmost layer and have to be gone again six seconds later.
  EXPECT_EQ(CanvasManager::GetLayer(CanvasManager::Layer::TopMost).count(), 10u)
      << "coins in flight";
  stage.run(6);
  EXPECT_EQ(CanvasManager::GetLayer(CanvasManager::Layer::TopMost).count(), 0u);
  // The same expression that served as a cost is shown as a reward when it is passed to a message.
  ModalMessage::Make("They are yours!", cost);
  stage.run(2);
  EXPECT_EQ(stage.text("modalMessage/body/reward"), "1,250");
}

TEST_F(ModalTest, SomeCloseTogether) {
  Ref<MonoModal> first = ModalMessage::Make("1"), question = ModalConfirm::Make("2"),
                 second = ModalMessage::Make("3");
  first->onClose.listen(nullptr, [&] { said += "1"; });
  second->onClose.listen(nullptr, [&] { said += "3"; });
  // Closes from the newest to the oldest, hence "31", and passes over the question that lies
  // between the two messages. CloseAll then takes that one as well.
  MonoModal::CloseModalsOfType<ModalMessage>();
  EXPECT_EQ(said, "31");
  EXPECT_FALSE(question->closing());
  MonoModal::CloseAll();
  EXPECT_TRUE(question->closing());
  stage.run(0.5f);
  EXPECT_EQ(CanvasManager::GetLayer(CanvasManager::Layer::Modal).count(), 0u);
}

TEST_F(ModalTest, OneIsKeptForLater) {
  auto message = ModalMessage::Make("Hello");
  listen(*message);
  // Unlike close, this reports both events at once, without waiting for the end of the frame.
  message->closeAndRetain();
  EXPECT_EQ(said, "close gone ");
  EXPECT_EQ(open(), 0u);
  stage.run(1);
  // The node would have been destroyed by now after an ordinary close. Here it is only hidden, so
  // restore can show it and list it again.
  ASSERT_TRUE(message);
  EXPECT_FALSE(message->node().shown());
  message->restore();
  EXPECT_EQ(open(), 1u);
  EXPECT_TRUE(message->node().shown());
}

TEST_F(ModalTest, SomeAreSmallerOnBigScreens) {
  stage.screen(1440, 1080);
  auto message = ModalMessage::Make("Hello");
  stage.run(0.5f);
  EXPECT_EQ(message->node().scale(), Vector(1, 1, 1));
  // The mode decides whether a wide screen shrinks the dialog. A message keeps its full size by
  // default, and with Scale75 it rests at three quarters.
  message->scaleMode = MonoModal::ScaleMode::Scale75;
  EXPECT_EQ(message->restingScale(), 0.75f);
}

TEST_F(ModalTest, RetriesOncePerDialog) {
  ModalConnectionError::Make([&] { said += "again "; });
  stage.run(0.5f);
  stage.tap("modalConnectionError/buttons/retry");
  stage.run(0.5f);
  EXPECT_EQ(said, "again ");
  EXPECT_EQ(open(), 0u);
}
}  // namespace
