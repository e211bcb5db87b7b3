/*
 * Walks through the social screens of the running app and saves pictures of them for a person to
 * look at; a name on one card is the only thing asserted. The tests call arrive() first, prepare
 * players, clubs or purses through the backend or through neighbours, open a dialog and call
 * look(). Several dialogs in one test are closed with MonoModal::CloseAll() and a frame or two, so
 * that one does not stand in the picture of the next.
 */
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoTray.h"
#include "core/root/User.h"
#include "backend/Club.h"
#include "engine/system/Device.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "social/card/ModalGiftQuickPick.h"
#include "social/card/ModalPlayerCard.h"
#include "social/chat/SharedChatClient.h"
#include "social/clubs/ModalAllianceInfo.h"
#include "social/clubs/ModalAllianceSearch.h"
#include "social/friends/ModalFriends.h"
#include "social/friends/ModalLeaders.h"
#include "social/friends/ModalUserBanned.h"
#include "social/friends/ModalUserSearch.h"
#include "social/inbox/ModalMessageCompose.h"
#include "social/inbox/ModalMessages.h"
#include "social/network/ModalFacebookFriendSelect.h"
#include "social/network/ModalFacebookGifts.h"
#include "social/network/ShareableMoments.h"
#include "social/people/Relation.h"
#include "social/referrals/ModalReferrals.h"
#include "support/Lobby.h"
#include "support/Neighbour.h"
#include "support/Table.h"

namespace {
using Trouble = RealServer::Trouble;
class Scratch : public Lobby {
 protected:
  // The wait of 0.8 seconds lets a dialog finish opening before the picture. The name becomes part
  // of the file name, so two looks with the same name would write to the same file.
  void look(const std::string& name) {
    game.run(0.8f);
    game.picture("scratch_" + name + ".png");
  }
  std::string me() const { return std::to_string(game.me()); }
};

TEST_F(Scratch, CardOverTheSearch) {
  arrive();
  game.touch("sharedPanelPlay/play");
  // With few spells this dialog comes between the play button and the match, and "anyway" goes on
  // into contextPlay.
  game.await("modalLowSpells");
  for (Node* n : game.node("modalLowSpells").parent()->children()) (void)n;
  game.touch("anyway");
  game.await([] { return Game::Context()->name == "contextPlay"; });
  ModalPlayerCard::Make("305", false);
  game.await("modalPlayerCard/StateLoaded/head");
  EXPECT_EQ(game.text("modalPlayerCard/StateLoaded/head/who/name"), "Lotte");
  look("card_search");
}

TEST_F(Scratch, Views) {
  arrive();
  // The first ban ends at a time ahead of the app's clock and gives no reason; the second, with -1
  // for its end, has a long reason whose bold tag is never closed.
  ModalUserBanned::Make("", int64_t(Clock::App().utc) + 90000);
  look("banned");
  // Starting and entering again gives the second dialog a fresh lobby instead of laying it over
  // the first.
  game.start(1);
  game.enter();
  game.await(arrived);
  game.run(1);
  ModalUserBanned::Make("Writing <b>rude things to everybody in the world chat again and again", -1);
  look("banned_ever");
}

TEST_F(Scratch, Promo) {
  arrive();
  for (int reward : {0, 1}) {
    // Given before the promo is created, so that it is built with this value already in place.
    game.give("personal", "", {{"mobile_reward", reward}});
    auto promo = FactoryHelpers::create<MobilePromo>("shared/mobilePromo");
    // On the topmost layer nothing of the lobby can cover it in the picture.
    TransformExtensions::SetCanvasLayer(promo->node(), CanvasManager::Layer::TopMost);
    look("promo" + std::to_string(reward));
    destroy(promo->node());
  }
}

TEST_F(Scratch, CardsOfEveryRelation) {
  arrive();
  // One neighbour for each relation: asks stays unanswered, friends is accepted, blocked is shut
  // out by this player, and blocks shuts this player out.
  Neighbour asks(game, "Zora"), friends(game, "Ines of Quillhaven the Third and Last"), blocked(game, "Kofi"), blocks(game, "Pip");
  for (Neighbour* n : {&asks, &friends}) n->send("FriendListAsk", {{"userId", me()}});
  // A reply needs a request to answer, so it comes after both neighbours have asked.
  ServerBase::FriendListReply(std::to_string(friends.id()), 1);
  ServerBase::FriendListBlock(std::to_string(blocked.id()));
  blocks.send("FriendListBlock", {{"userId", me()}});
  friends.found("Wide Wide Boats");
  // The neighbours act on their own, so the app fetches the friend list again before the cards are
  // opened.
  ServerBase::FriendListSync();
  ServerBase::AllianceJoin(1, "");
  game.run(0.5f);
  int i = 0;
  // The pictures are numbered in this order: card0 is the one who asks, card3 the one who blocks.
  for (Neighbour* n : {&asks, &friends, &blocked, &blocks}) {
    ModalPlayerCard::Make(std::to_string(n->id()), false);
    look("card" + std::to_string(i++));
    MonoModal::CloseAll();
    game.frame();
  }
}

TEST_F(Scratch, Shapes) {
  arrive();
  Neighbour ines(game, "Ines"), kofi(game, "Kofi");
  for (Neighbour* n : {&kofi, &ines}) {
    n->send("FriendListAsk", {{"userId", me()}});
    ServerBase::FriendListReply(std::to_string(n->id()), 1);
    n->send("MessageCompose", {{"userId", me()}, {"message", "Hello"}, {"replyTo", "-1"}});
  }
  ServerBase::AllianceJoin(1, "");
  game.run(0.5f);
  // Functions rather than open dialogs, so each view is built anew for each screen size. The one
  // for the card refers to ines, who lives until the test ends.
  const std::pair<const char*, Action> views[] = {
      {"card", [&] { ModalPlayerCard::Make(std::to_string(ines.id()), false); }},
      {"info", [] { ModalAllianceInfo::Make(); }},
      {"inbox", [] { ModalMessages::Make(); }},
      {"friends", [] { ModalFriends::Make(ModalFriends::Mode::Explore); }},
      {"leaders", [] { ModalLeaders::Make(); }},
      {"referrals", [] { ModalReferrals::Make(); }},
      {"search", [] { ModalAllianceSearch::Make(); }},
      {"compose", [&] { ModalMessageCompose::Make(); }}};
  // Only the width goes into the file name, as in scratch_card_1080.png, so another size needs a
  // width of its own.
  for (auto [w, h] : {std::pair{1080, 2340}, {1536, 2048}}) {
    game.screen(w, h);
    for (const auto& [name, open] : views) {
      open();
      look(std::string(name) + "_" + std::to_string(w));
      MonoModal::CloseAll();
      game.frame(2);
    }
    game.touch("sharedMainNavigator/buttonFriends");
    look("panel_" + std::to_string(w));
  }
}

TEST_F(Scratch, TwoClubsAtOnce) {
  arrive();
  ModalAllianceSearch::Make();
  game.await("chickletAllianceSearch(Clone)");
  game.run(1);
  // Both entries carry the same name, so they are renamed by their place in the list to be tapped
  // one by one.
  Node& list = *game.node("chickletAllianceSearch(Clone)").parent();
  list.child(0)->name = "one";
  list.child(1)->name = "two";
  // Only the next join is delayed: the first club has not answered yet when the second is tapped.
  game.backend.next("AllianceJoin", Trouble::Delay);
  game.tap("one/StateNormal");
  game.frame();
  look("joining");
  game.tap("two/StateNormal");
  game.run(8);
  look("joined_two");
  // The list of open dialogs can hold empty entries, hence the check before the name is read.
  for (const auto& m : MonoModal::OpenModals()) if (m) printf("open %s\n", m->node().name.c_str());
}

TEST_F(Scratch, CoinsLand) {
  arrive();
  // The answers to the prompts are laid ready in the order in which the prompts will ask.
  for (const char* choice : {"Allow", "Allow", "Allow", "Send", "Send", "Share"}) game.answer(choice);
  ModalFacebookGifts::Make(false);
  game.touch("modalConfirm/buttons/okay");
  game.touch("modalFacebookGifts/buttons/acceptAll");
  game.await("chickletFacebookGifts(Clone)/StateAccepted");
  // look() adds its own 0.8 seconds to the 1.5 here, so the pictures are 2.3 seconds apart: about
  // 0.8, 3.1, 5.4 and 7.7 seconds after the gift was accepted.
  for (int i = 0; i < 4; ++i) {
    look("coins" + std::to_string(i));
    game.run(1.5f);
  }
}

TEST_F(Scratch, MembersGoWhileTheListIsOpen) {
  arrive();
  ServerBase::AllianceJoin(1, "");
  game.run(0.5f);
  // Thirty members, 5000 to 5029, are written directly on the backend. The club is found by the
  // alliance in the player's own row, so the join must have come through first.
  game.backend.change([&](backend::Rows& rows) {
    auto club = backend::Club::Find(game.backend.world(), rows, Game::Me->getInt("alliance"));
    for (int64_t user = 5000; user < 5030; ++user) club->admit(user, 1);
  });
  ModalAllianceInfo::Make();
  game.touch("modalAllianceInfo/tabs/members");
  game.run(0.5f);
  // The app learns nothing of this by itself; the open list still holds the thirty until
  // AllianceSync.
  game.backend.change([&](backend::Rows& rows) {
    auto club = backend::Club::Find(game.backend.world(), rows, Game::Me->getInt("alliance"));
    for (int64_t user = 5000; user < 5030; ++user) club->dismiss(user);
  });
  ServerBase::AllianceSync();
  game.run(0.5f);
  // Scrolled only after the list has shrunk, so the picture shows how it lies with its shorter
  // content.
  game.node("StateMembers/list").need<Scroll>().setNormalised({0, 0});
  game.run(1);
  look("members_gone");
}

TEST_F(Scratch, JoinAnswerComesInAMatch) {
  arrive();
  game.backend.next("AllianceJoin", Trouble::Delay);
  ModalAllianceSearch::Make();
  game.touch("chickletAllianceSearch(Clone)/StateNormal");
  // The scene changes while the join is still unanswered; the twelve seconds that follow give the
  // answer time to come during the match.
  Game::reloadScene("contextPlay");
  game.run(12);
  look("join_in_match");
}

TEST_F(Scratch, Empties) {
  arrive();
  Neighbour ines(game, "Ines");
  ModalGiftQuickPick::Make(std::to_string(ines.id()), -1);
  look("e_gifts");
  MonoModal::CloseAll();
  ModalMessageCompose::Make();
  look("e_compose");
  ModalFriends::Make(ModalFriends::Mode::Explore);
  look("e_friends");
  MonoModal::CloseAll();
  game.frame();
  ModalUserSearch::Make();
  look("e_search0");
  // The touch gives the field the focus, without which Focused() on the next line would not return
  // it.
  game.touch("modalUserSearch/body/query/input");
  InputField::Focused()->insert("zzzzz");
  game.touch("modalUserSearch/body/query/search");
  look("e_search");
  MonoModal::CloseAll();
  game.frame();
  ModalLeaders::Make();
  game.touch("modalLeaders/body/tabs/friends");
  look("e_leaders");
}

TEST_F(Scratch, OnAPhone) {
  // The platform and the answer to the prompt are set before arrive(), so that entering the app
  // already runs as on a phone.
  Device::ActAs("android");
  game.answer("Not now");
  arrive();
  SharedChatClient::OpenToTab(1);
  look("p_chat");
  SharedChatClient::Singleton()->tapTab();
  game.run(0.5f);
  ModalPlayerCard::Make(me(), false);
  look("p_own");
  MonoModal::CloseAll();
  game.frame();
  ModalReferrals::Make();
  look("p_referrals");
  MonoModal::CloseAll();
  game.frame();
  // The purse is filled first, so that the founding of the club cannot fail for want of this
  // currency.
  game.give("currencies", "1", {{"amount", 5000}});
  ServerBase::AllianceCreate("Boats", 0, "", "", {}, true);
  game.run(0.5f);
  ModalAllianceInfo::Make();
  game.touch("modalAllianceInfo/StateInfo/page/content/head/body/avatar");
  look("p_emblem");
}
}  // namespace
