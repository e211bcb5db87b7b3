/*
 * Hands peer messages straight to the socket callback on a main screen and checks the notice that
 * comes of them: its text, its place in the queue, how long it stays and which commands go to the
 * server. receive() names user 1001 and fires the message; shown() then steps one frame and reads
 * the toast. What follows depends on the stage being run on, so the waits between the steps are
 * part of what is tested.
 */
#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/MonoModal.h"
#include "core/dialogs/OpenDialog.h"
#include "core/widgets/SharedToast.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "server/transport/ServerTime.h"
#include "social/notices/P2PListener.h"
#include "support/MainScreen.h"

namespace {
class NoticesTest : public MainScreen {
 protected:
  // The listener goes into the context that is current now; a test that changes the context and
  // needs a fresh one adds it again itself.
  NoticesTest() { Game::Context()->add<P2PListener>(); }

  // The sender's name is written to his row before the handler is called, because the notice names
  // him from there. The call is direct, with no socket between, and carries the server's present
  // time.
  void receive(const std::string& command, const std::string& name = "Bob", Map fields = {}) {
    server.get<User>(1001)->getOrCreateDefaultRow()->set("name", name);
    SocketManager::OnP2PMessage.get()(
        {command, "1001", "", std::move(fields), ServerTime::NowAccurate()});
  }
  std::string shown() {  // "" without a notice
    stage.frame();
    return Scene::First<SharedToast>() ? stage.text("sharedToast/container/text") : "";
  }
  static constexpr float life = 5.1f;  // of one that nobody touches
};
}  // namespace

TEST_F(NoticesTest, ComeOneAfterTheOther) {
  // The next receive() sets the row back to plain Bob before a frame has run, yet the first notice
  // must still show this name, with its markup escaped.
  receive("HI", "<size=200>Bob");
  // A command nobody knows takes no turn in the queue: after one life the next notice is that of
  // NJ.
  receive("makeCoffee");
  receive("NJ");
  receive("HIB");
  EXPECT_EQ(shown(), "<b>" + Text::Escape("<size=200>Bob") + "</b> says hi!");
  stage.run(life);
  EXPECT_EQ(shown(), "<b>Bob</b> says nice job!");
  // Frozen while the second notice is up: that one still runs out, and HIB waits until the toasts
  // are released.
  P2PListener::FreezeToasts(true);
  stage.run(life);
  EXPECT_EQ(shown(), "");
  P2PListener::FreezeToasts(false);
  EXPECT_EQ(shown(), "<b>Bob</b> says hi back!");
}

TEST_F(NoticesTest, ComeOverNoRewardThatIsBeingShown) {
  for (const char* reward : {"modal/modalItemsReceived", "modal/modalPackOpen"}) {
    auto dialog = openDialog<MonoModal>(reward);
    receive("HI");
    shown();
    // Scale 0 means held back, not dropped: the same notice stands at scale 1 once the reward is
    // closed.
    EXPECT_EQ(stage.node("sharedToast").scale().x, 0) << reward;
    dialog->close();
    stage.frame(3);
    EXPECT_EQ(stage.node("sharedToast").scale().x, 1);
    stage.run(life);
  }
}

TEST_F(NoticesTest, StayShortAndEndWithTheirScreen) {
  receive("CU", "Bob", {{"word", "MANY"}, {"points", "many"}});  // these two are dropped
  receive("CU", "Bob", {{"points", "12"}});
  // Of the 60000 letters, 21 may reach the notice.
  receive("CU", "Bob", {{"word", std::string(60000, 'W')}, {"points", "12"}});
  // Still waiting when the scene is reloaded, so it must not appear in place of HIB afterwards.
  receive("NJ");
  EXPECT_EQ(stage.text("sharedClubWordToast/container/body"),
            "Bob played \"" + std::string(21, 'W') + '"');
  Game::reloadScene("contextMain");
  stage.run(0.1f);
  receive("HIB");
  EXPECT_EQ(shown(), "<b>Bob</b> says hi back!");
}

TEST_F(NoticesTest, LeaveNoLetterBehind) {
  auto asks = [&] {
    stage.run(0.1f);
    return std::ranges::count(stage.server().commands(), "MessagesSync");
  };
  receive("HI");
  receive("MSG");  // waits, and its screen ends
  Game::reloadScene("contextMain");
  stage.run(0.1f);
  Game::Context()->add<P2PListener>();
  EXPECT_EQ(asks(), 1);
  using State = SocketManager::ConnectionStateType;
  // Connecting makes the listener ask once more, since letters may have come in while it could
  // hear nothing.
  SocketManager::OnConnectionStateChanged.get()(State::Connected);
  EXPECT_EQ(asks(), 2) << "there was no line until now";
}

TEST_F(NoticesTest, TakeARankThatIsNoNumber) {
  // An unreadable rank leaves its name empty, but the notice still comes.
  receive("PROMOTE", "Bob", {{"rank", "admiral"}});
  EXPECT_EQ(shown(), "<b>Bob</b> promoted you to .");
}

TEST_F(NoticesTest, DoWhatTheyAreAbout) {
  receive("FREQ");
  EXPECT_EQ(shown(), "<b>Bob</b> sent you a friend request.");
  EXPECT_EQ(stage.node("sharedToast/container/StateAction/glyph").get<Image>()->sprite(),
            FactoryHelpers::create<Sprite>("sprites/icons/icon_addFriend"));
  stage.run(1.5f);
  stage.tap("sharedToast/container/StateAction");
  stage.run(0.1f);
  EXPECT_EQ(stage.server().commands(),
            (std::vector<std::string>{"FriendListSync", "FriendListReply"}));
  EXPECT_EQ(stage.server().sent("FriendListReply")["userId"], "1001");
  stage.run(2);
  receive("ONLINE");
  EXPECT_EQ(server.get<User>(1001)->getInt("last_request"), ServerTime::Now());
}

TEST_F(NoticesTest, StayAwayWhereTheyAreNotWanted) {
  size_t before = stage.server().commands().size();
  auto silent = [&] {
    receive("FREQ");
    return shown().empty() && stage.server().commands().size() == before;
  };
  // A 1 silences the notices, against what the name suggests. It goes back to 0 so that the next
  // check can pass only because of the block.
  Game::Me->personal()->set("enabled_toast", 1);
  EXPECT_TRUE(silent());
  Game::Me->personal()->set("enabled_toast", 0);
  Game::Me->getRowSet("friends").getOrCreate("1001")->set("state", "Blocked");
  EXPECT_TRUE(silent());
  Game::Me->getRowSet("friends").getOrCreate("1001")->set("state", "Friend");
  Game::Singleton->toContext("contextPlay");
  EXPECT_TRUE(silent());
  Game::Singleton->toContext("contextMain");
  Game::Context()->add<P2PListener>();
  stage.run(0.1f);
  EXPECT_EQ(stage.server().commands().back(), "FriendListSync") << "for who comes back";
}
