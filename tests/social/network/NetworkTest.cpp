/*
 * Exercises sharing, gift requests and gift acceptance with a simulated network whose questions
 * are answered by the test. Answers are queued with game.answer before the step that raises the
 * question, and are used in the order given. connect() leads up to the waiting gifts, where most
 * of the tests begin.
 */
#include "server/commands/ServerBase.h"
#include "social/network/ModalFacebookFriendSelect.h"
#include "social/network/ModalFacebookGifts.h"
#include "social/network/ShareableMoments.h"
#include "social/people/Relation.h"
#include "support/Lobby.h"

namespace {
class OnTheNetwork : public Lobby {
 protected:
  void connect() {  // up to the gifts that wait on arrival
    arrive();
    for (int question = 0; question < 2; ++question) game.answer("Allow");
    ModalFacebookGifts::Make(false);
    game.touch("modalConfirm/buttons/okay");
    game.await("modalFacebookGifts/buttons/acceptAll");
  }
  // The short run gives a question time to appear, so "" means that none came up.
  std::string question() {  // "" when the network asks nothing
    game.run(0.2f);
    return Scene::Find("question") ? game.text("question") : "";
  }
};

TEST_F(OnTheNetwork, AMomentIsSharedWithFriendsOnly) {
  connect();
  for (const char* id : {"300", "340"}) ServerBase::FetchObject(id, User::ObjectType);
  game.run(0.2f);
  constexpr int bestWord = 4;
  const Map word{{"word", "R&B"}, {"points", 31}};
  ShareableMoments::Share(bestWord, -1, word, userOf("340"));
  EXPECT_EQ(question(), "");
  ShareableMoments::Share(bestWord, -1, word, userOf("300"));
  // The ampersand in R&B has to arrive as %26, or the title would end after the R.
  // %3Fshareable%3D4 is an encoded "?shareable=4", which carries bestWord.
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "%3Fshareable%3D4&title=R%26B%20for%2031%20points%21&",
                      question());
}

TEST_F(OnTheNetwork, RequestsGoInFiftiesUntilOneIsCancelled) {
  for (const char* choice : {"Send", "Cancel"}) game.answer(choice);
  game.start();
  // -1 marks a callback that has not run yet, since 0 could be a real count.
  int sent = -1;
  // 120 recipients split into 50, 50 and 20. The first request is sent and the second cancelled,
  // so 50 is reported.
  ModalFacebookFriendSelect::ChunkAndSend(std::vector<std::string>(120, "700100"), "Hello", "", "",
                                          [&](int count) { sent = count; });
  game.await([&] { return sent >= 0; });
  EXPECT_EQ(sent, 50);
}

TEST_F(OnTheNetwork, AGiftThatIsRefusedSaysSo) {
  connect();
  game.backend.next("FacebookGiftAccept", RealServer::Trouble::Refusal);
  game.touch("modalFacebookGifts/buttons/acceptAll");
  game.await("chickletFacebookGifts(Clone)/StateFailed");
}

TEST_F(OnTheNetwork, TheArrivalEndsOnceThoughTheGiftsEndTwice) {
  connect();
  int ends = 0;
  // The lambda refers to ends, which is declared first and so outlives the subscription.
  Subscription counted = Context::Get<MainQueue>()->onQueueComplete.add([&] { ++ends; });
  const std::string pages = "modalFacebookFriendSelect/body/pages/";
  game.touch("modalFacebookGifts/buttons/ask/button");
  // Allow answers the question raised by the allow button, Send the one raised by the send button.
  for (const char* choice : {"Allow", "Send"}) game.answer(choice);
  game.touch(pages + "StateNoAccess/allow");
  game.touch(pages + "StateLoaded/send");
  EXPECT_EQ(message(), "28 Gift Requests Sent!");
  game.touch("modalFacebookGifts/close");
  // Leaves time for a second end to show up before the count is checked.
  game.run(1);
  EXPECT_EQ(ends, 1);
}
}  // namespace
