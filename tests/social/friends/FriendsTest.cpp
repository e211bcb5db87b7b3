/*
 * Plays through the social side of the game from the seat of one player, with simulated neighbours
 * as the other people. A test moves the player's screens by touches at node paths, lets neighbours
 * send requests or socket messages of their own, then compares what the screens show with the rows
 * the backend holds. The shared fixture supplies ids, friendships, letters, gifts and stock, so
 * that a test starts from a known state. Order matters throughout: backend rows changed behind the
 * client's back show up after a sync, a refetch or a reopened screen, and a refusal or delay has
 * to be set before the request it should meet.
 */
#include "base/Numbers.h"
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoTray.h"
#include "core/root/User.h"
#include "engine/system/Device.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/welcome/BootStrap.h"
#include "match/players/LocalPlayerManager.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "services/SocialNetwork.h"
#include "social/card/CardChicklets.h"
#include "social/card/ModalGiftQuickPick.h"
#include "social/card/ModalPlayerCard.h"
#include "social/friends/FriendsList.h"
#include "social/friends/ModalFriends.h"
#include "social/friends/RelationDialogs.h"
#include "social/inbox/ModalMessageCompose.h"
#include "social/inbox/ModalMessages.h"
#include "social/network/ModalFacebookGifts.h"
#include "social/people/Presence.h"
#include "social/people/Relation.h"
#include "social/referrals/ModalReferrals.h"
#include "support/Lobby.h"
#include "support/Neighbour.h"
#include "support/Table.h"
#include "support/Wanderer.h"

namespace {
using Trouble = RealServer::Trouble;
// These are node paths, built up from one another so that a renamed parent is changed in one
// place. Rows share one name, so a path through firstRow suits a list with one row or the row that
// sorts first; for others the tests go by child index.
const std::string panel = "sharedPanelFriends/", rows = panel + "list/content",
                  firstRow = rows + "/chickletFriends(Clone)/";
// Both paths run through StateLoaded, so waiting for a node beneath them also waits until the data
// has come and the loading view has gone.
const std::string card = "modalPlayerCard/StateLoaded/",
                  letters = "modalMessages/body/letters/StateLoaded/list/content";
// With several letters in the inbox this path serves for the top one.
const std::string letter = letters + "/chickletMessage(Clone)/",
                  tryAgain = "There was an error. Please try again.";

// Fixture for everything below. Its helpers act from two sides: some speak as a neighbour through
// that neighbour's own requests, others as the player through ServerBase or straight on the
// backend's rows.
class Friends : public Lobby {
 protected:
  std::string me() const { return std::to_string(game.me()); }
  static std::string idOf(const Neighbour& other) { return std::to_string(other.id()); }
  void openPanel() {
    game.touch("sharedMainNavigator/buttonFriends");
    game.run(1);
  }
  // Needs both sides in this order: the neighbour's request must exist before the player can
  // answer it, and 1 accepts. The short run gives the answer time to arrive. The neighbour need
  // not be connected, since requests don't go over the socket.
  void befriend(Neighbour& other) {
    other.send("FriendListAsk", {{"userId", me()}});
    ServerBase::FriendListReply(idOf(other), 1);
    game.run(0.2f);
  }
  // Gives back the server's code, which the tests read as 1 for accepted and -1 for refused. The
  // replyTo of -1 marks a letter that answers no other one; a real answer carries the id of the
  // earlier letter.
  int write(Neighbour& from, const std::string& text) {
    return *from.send("MessageCompose",
                      {{"userId", me()}, {"message", text}, {"replyTo", "-1"}})["code"]
                .toInt();
  }
  // The kind has to fit the key: the tests pass 2 with a letter tile's key and 1 with a key from
  // piece(). One item goes per call, and the code comes back as in write().
  int gift(Neighbour& from, int kind, const std::string& key) {
    Map fields{{"giftingType", std::to_string(kind)},
               {"recipient", me()},
               {"amount", "1"},
               {"rowKey", key}};
    return *from.send("GiftingSendAmount", fields)["code"].toInt();
  }
  // Sets the amount outright rather than adding to it, and does so on the backend without a
  // request, so a client that has already loaded the row is not told. It works for any user id,
  // also one without a Neighbour.
  void grant(int64_t user, const char* set, const std::string& key, int amount) {
    game.backend.change([&](backend::Rows& all) {
      all.row(backend::player(user), set, key).set("amount", amount);
    });
  }
  // Joins the puzzle's subtype, the piece's index and the puzzle's id: for a puzzle of subtype 3
  // with id 12, index 2 would give "3|2|12". The current puzzle is used unchecked, so one must be
  // running and known to the client, which is why the tests call this after arrive().
  static std::string piece(int index) {
    auto puzzle = EventSync::Current(EventSync::Puzzle);
    return std::to_string(puzzle->subType()) + "|" + std::to_string(index) + "|" +
           std::to_string(puzzle->id());
  }
};

TEST_F(Friends, AreFoundAskedWavedAtWrittenToAndBlocked) {
  arrive();
  Neighbour ines(game, "Ines of Quillhaven");
  // She has to be on the socket from the start, or the notice of the friend request checked
  // further down could not reach her.
  ines.connect();
  openPanel();
  look("friends_none");
  game.touch(panel + "doors/search");
  game.run(0.5f);
  EXPECT_TRUE(InputField::Focused()) << "he may write at once";
  EXPECT_PRED_FORMAT2(testing::IsSubstring, ">" + me() + "<", game.reads("modalUserSearch/body"))
      << "by which others find him";
  type("modalUserSearch/body/query/input", "zzz");
  game.touch("modalUserSearch/body/query/search");
  game.await("modalUserSearch/body/found/nothing");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "No Results", game.reads("modalUserSearch/body/found"));
  // Lower case and cut off in the middle of a word: "quillh" must still find "Ines of Quillhaven",
  // so the search heeds neither case nor the beginning of the full name.
  type("modalUserSearch/body/query/input", "quillh");
  game.touch("modalUserSearch/body/query/search");
  game.await("chickletUserSearch(Clone)/StateNotFriends");
  look("friends_search");
  // The refusal is spent on the next such request. The first touch therefore fails with a message,
  // and the same button must still work for the second, which leads to the pending row.
  game.backend.next("FriendListAsk", Trouble::Refusal);
  game.touch("chickletUserSearch(Clone)/StateNotFriends");
  EXPECT_EQ(message(), tryAgain);
  game.touch("chickletUserSearch(Clone)/StateNotFriends");
  game.touch("modalUserSearch/close");
  game.await(firstRow + "StatePending");
  EXPECT_EQ(ines.last("p2p")["cmd"], "FREQ");

  // She accepts on the server without sending a socket message, so the player's client learns of
  // it through the sync that follows. The count then shows that the pending row turned into the
  // friend's row instead of gaining a second one.
  ines.send("FriendListReply", {{"userId", me()}, {"acceptValue", "1"}});
  ServerBase::FriendListSync();
  game.await(firstRow + "StateFriends");
  EXPECT_EQ(game.node(rows).count(), 1u);
  EXPECT_EQ(game.text(firstRow + "who/status"), "In Lobby");

  game.touch(firstRow + "avatar");
  game.touch(card + "foot/actions/wave/button");
  EXPECT_TRUE(Scene::Find(card + "foot/main/challenge"));
  EXPECT_FALSE(Scene::Find(card + "foot/main/call")) << "she is online";
  EXPECT_FALSE(game.node(card + "foot/actions/wave/button").need<Button>().interactable());
  game.touch(card + "foot/actions/message/button");
  EXPECT_FALSE(game.node("modalMessageCompose/buttons/send").need<Button>().interactable())
      << "there is nothing to send";
  // The unclosed tag is there on purpose: it has to come through as plain characters, as the quote
  // in the inbox shows later.
  type("modalMessageCompose/body/input", "One more match <b>tonight?");
  // After a refusal the dialog must stay open with its text, since the same send button is touched
  // again without typing. The delay then holds the second request in flight long enough to see the
  // button locked.
  game.backend.next("MessageCompose", Trouble::Refusal);
  game.touch("modalMessageCompose/buttons/send");
  EXPECT_EQ(message(), tryAgain);
  game.backend.next("MessageCompose", Trouble::Delay);
  game.touch("modalMessageCompose/buttons/send");
  EXPECT_FALSE(game.node("modalMessageCompose/buttons/send").need<Button>().interactable())
      << "two taps are one letter";
  EXPECT_EQ(message(), "Message Sent!");
  EXPECT_TRUE(game.played("sfxSendMail"));
  // last_message holds the id of the newest letter in her box. It is read before anything else is
  // written to her, because her answer must name this very letter for the quote to appear.
  const Value sent = game.backend.row(ines.id(), "personal")["last_message"];
  ines.send("MessageCompose",
            {{"userId", me()}, {"message", "Gladly!"}, {"replyTo", *sent.toText()}});
  // Opening the card afresh shows that the lock on waving belongs to the friend and not to the
  // card that was closed.
  game.touch("modalPlayerCard/close");
  game.touch(firstRow + "avatar");
  game.await(card + "foot/actions/gift");
  EXPECT_FALSE(game.node(card + "foot/actions/wave/button").need<Button>().interactable())
      << "so soon again";
  game.touch("modalPlayerCard/close");

  game.touch("buttonMessages");
  game.await(letter + "quote");
  EXPECT_EQ(game.text(letter + "quote"), "RE: One more match <b>tonight?");
  game.touch(letter + "head/reply");
  type("modalMessageCompose/body/input", "Eight o'clock, and bring your best words.");
  look("friends_compose");
  game.touch("modalMessageCompose/close");
  game.touch("modalConfirm/buttons/okay");  // what was written is lost
  game.touch(letter + "head/reply");
  type("modalMessageCompose/body/input", "At nine.");
  game.touch("modalMessageCompose/buttons/send");
  EXPECT_EQ(message(), "Message Sent!");
  // The stored answer carries the text it replies to, so the quote can be shown without looking up
  // the earlier letter.
  const std::string answer = *game.backend.row(ines.id(), "personal")["last_message"].toText();
  EXPECT_EQ(game.backend.row(ines.id(), "messages", answer)["reply"], "Gladly!");
  // The refused try has to come first: it must leave the letter and its report button usable,
  // whereas the successful one ends the matter.
  for (Trouble trouble : {Trouble::Refusal, Trouble::None}) {
    game.backend.next("FriendListBlock", trouble);
    game.touch(letter + "head/report");
    look("friends_blockOrReport");
    game.touch("modalBlockOrReport/body/block");
    game.touch("modalConfirm/buttons/okay");
    EXPECT_EQ(message(), trouble == Trouble::None ? "This sender has been blocked." : tryAgain);
  }
  // The block holds on the server too: her letter is refused there, whatever the player's screen
  // shows.
  EXPECT_EQ(write(ines, "Hello?"), -1);
  game.touch("modalMessages/close");
  game.await(firstRow + "StateBlocked");
  // His one friend is now blocked, so the choice of recipients has to be empty.
  ModalMessageCompose::Make();
  game.touch("modalMessageCompose/body/to/who/select");
  game.await("modalFriends/body/players/nothing");
}

TEST_F(Friends, StandInOrderOnThePanelAndAmongTheLeaders) {
  arrive();
  // Names chosen to strain the layout in the pictures: 32 of the widest letter, a script that runs
  // from right to left, and Chinese characters with emoji.
  Neighbour wide(game, std::string(32, 'W')), arabic(game, "ليلى الكاتبة"),
      chinese(game, "小明的单词 🦊🎉");
  // The first and last of the alphabet are given the opposite places in the list, so an order by
  // name alone would fail.
  Neighbour asks(game, "Zora"), pest(game, "Aaron");
  for (Neighbour* other : {&wide, &arabic, &chinese}) befriend(*other);
  asks.send("FriendListAsk", {{"userId", me()}});
  ServerBase::FriendListBlock(idOf(pest));
  // Each change drives one thing seen later: a last request from long ago makes a friend offline,
  // a current round puts another in a game, and 1234 trophies lead the friends' board.
  game.backend.change([&](backend::Rows& all) {
    all.row(backend::player(arabic.id()), "users").set("last_request", 5);
    all.row(backend::player(chinese.id()), "users").set("current_round", 3);
    all.row(backend::player(wide.id()), "users").set("trophies", 1234);
  });
  // A bare friend row made on the client, without a name or a state. Five neighbours are expected
  // as five rows below, so this one must not show up as a sixth.
  Game::Me->getRowSet("friends").getOrCreate("301");
  ServerBase::GetMe();
  game.run(0.3f);
  openPanel();
  look("friends_panel");
  ASSERT_EQ(game.node(rows).count(), 5u);
  // The order under test: who asks comes first, then friends in the lobby, in a game and offline,
  // and the blocked last. Aaron is in the lobby and still ends up at the bottom, so being blocked
  // outweighs presence.
  EXPECT_EQ(game.reads(rows), "Zora | In Lobby | Accept | " + std::string(32, 'W') +
                                  " | In Lobby | 小明的单词 🦊🎉 | In Game (Round 3) | "
                                  "ليلى الكاتبة | Offline | Aaron | In Lobby | Unblock");
  EXPECT_TRUE(game.node(rows).child(4)->find("StateBlocked")->shown());
  for (size_t row : {1, 3})  // the second one is offline
    EXPECT_EQ(game.node(rows).child(row)->find("StateFriends/challenge")->shown(), row == 1);
  game.touch(firstRow + "StateAsked/accept");
  game.await(firstRow + "StateFriends");
  game.touch(firstRow + "StateFriends/more");
  game.touch(card + "foot/actions/unfriend/button");
  game.touch("modalUnfriend/body/unfriend");
  game.touch("modalPlayerCard/close");
  game.await([&] { return game.node(rows).count() == 4; });
  // Just over half a minute on the panel may cost one presence request, no more; the count covers
  // the whole test so far.
  wait(31);
  EXPECT_EQ(game.backend.count("LobbyPresenseUpdate"), 1);
  // Having been unfriended must not keep her from asking again: the list goes from four rows back
  // to five.
  asks.send("FriendListAsk", {{"userId", me()}});
  ServerBase::FriendListSync();
  game.await([&] { return game.node(rows).count() == 5; });

  game.backend.next("PELeaderboardsTop", Trouble::Delay);
  game.touch(panel + "doors/leaders");
  look("friends_leadersLoading");
  game.await("chickletLeaders(Clone)");
  look("friends_leaders");
  game.await([&] {  // his own place stands at the end, however far down it is
    game.node("modalLeaders/body/board/StateGlobal").need<Scroll>().setNormalised({0, 0});
    return game.reads("modalLeaders").find(Game::Me->name()) != std::string::npos;
  });
  game.touch("modalLeaders/body/tabs/friends");
  game.run(0.5f);
  const Node& leaders = game.node("modalLeaders/body/board/StateGlobal/content");
  // Three friends and the player himself. Zora has merely asked again and does not count as a
  // friend.
  ASSERT_EQ(leaders.count(), 4u);
  // With 1,234 trophies one friend leads alone. The other three are level and share the second
  // place, so no "#3" may appear although there are four rows.
  EXPECT_EQ(game.reads("chickletLeaders(Clone)"), "#1 | " + std::string(32, 'W') + " | 1,234");
  EXPECT_TRUE(game.reads("modalLeaders/body/board/StateGlobal/content").find("#3") ==
              std::string::npos)
      << "all others are second";
  for (const Node* row : leaders.children())
    EXPECT_EQ(row->find("mine")->shown(),
              row->find("name")->need<Text>().text() == Game::Me->name());
  game.touch("modalLeaders/close");

  Held<User> chosen;
  int calls = 0;
  // Choosing does not close the list by itself here; the callback does it. Counting the calls
  // makes sure that one touch reports one choice.
  ModalFriends::Make(ModalFriends::Mode::Select, [&](Held<User> who) {
    chosen = who;
    ++calls;
    MonoModal::CloseAll();
  });
  look("friends_select");
  game.touch("modalFriends/body/players/list/content/chickletFriends(Clone)/StateSelectable");
  EXPECT_TRUE(chosen && calls == 1);
}

TEST_F(Friends, CardsOfOthersAndOfOneself) {
  arrive();
  wait(1);  // the standings move at the full hour, which it is
  // Key 11 is the tile that the prepared letter below calls "K", as key 1 is "A" in the gift list.
  // The rows must be in place before the card is opened and fetches them.
  grant(305, "letter_tiles", "11", 2);
  grant(305, "trophies", "6", 3);
  game.backend.change([&](backend::Rows& all) {
    all.row(backend::player(305), "stats", "plays").set("c", 1200);
    all.row(backend::player(305), "stats", "wins").set("c", 700);
  });
  // Without the delay the loading view would be gone before its picture could be taken.
  game.backend.next("GetPlayerCard", Trouble::Delay);
  ModalPlayerCard::Make("305", false);
  look("friends_cardLoading");
  game.await(card + "head");
  look("friends_stranger");
  EXPECT_FALSE(Scene::Find(card + "foot/actions/gift"));
  EXPECT_TRUE(Scene::Find(card + "page/content/trophies"));
  EXPECT_FALSE(Scene::Find(card + "head/who/edit")) << "it is not his own name";
  EXPECT_EQ(game.text(card + "head/seen"), "Offline");
  EXPECT_TRUE(Scene::Find(card + "head/offline") && !Scene::Find(card + "head/online"));
  Neighbour ines(game, "Ines");
  // The expected score and rank are fetched by a second client instead of being written down, so
  // the check holds whatever the standings are at this moment. The card shows them with grouped
  // digits, hence Numbers::Grouped.
  const Value today = ines.send("GetPlayerCard", {{"userId", "305"}, {"isFacebook", "0"}})["event"];
  EXPECT_EQ(game.text(card + "event/score"), Numbers::Grouped(*today["points"].toLong()));
  EXPECT_EQ(game.text(card + "event/rank"), Numbers::Grouped(*today["rank"].toLong()));
  // The other player's figure stands left of the label and one's own right of it, here 1,200 and
  // 700 against nothing. The larger side is coloured green, which the next lines check on the
  // games played.
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "1,200 | Games Played | 0 | 700 | Games Won | 0 | ",
                      game.reads(card + "page/content/stats"));
  const Node& played = Scene::All<ChickletPlayerCardStat>()[1]->node();
  EXPECT_EQ(played.find("left")->below<Text>()->colour(), Colour::Hex("#13B700")) << "who has more";
  EXPECT_NE(played.find("right")->below<Text>()->colour(), Colour::Hex("#13B700"));
  game.touch(card + "foot/actions/block/button");
  game.await("modalUnfriend/body/others/block");
  EXPECT_FALSE(Scene::Find("modalUnfriend/body/unfriend")) << "they are no friends";
  game.touch("modalUnfriend/close");
  // The card has to follow the new relation while it stays open; the unfriend action, missing a
  // moment ago, is the sign of it.
  game.touch(card + "foot/main/StateNotFriends");
  game.await(card + "foot/actions/unfriend");
  look("friends_card");
  // Touching a tile on a friend's card opens a letter that already asks for it by its character.
  game.touch("chickletLetterTile(Clone)");
  EXPECT_EQ(game.node("modalMessageCompose/body/input").need<InputField>().text(),
            "I am looking for a \"K\" club tile.  Are you interested in trading yours?");
  game.touch("modalMessageCompose/close");
  game.touch(card + "foot/actions/unfriend/button");
  look("friends_unfriend");
  game.touch("modalUnfriend/body/others/block");
  EXPECT_EQ(message(), "Player has been blocked");
  game.touch(card + "foot/main/StateBlocked");
  game.touch("modalConfirm/buttons/okay");
  game.await(card + "foot/main/StateNotFriends");
  game.touch("modalPlayerCard/close");

  // Three currencies get the same large amount so that the purse can be checked for grouping. A
  // best word stored as "0" means none yet and has to read as a dash.
  for (const char* currency : {"1", "2", "5"})
    game.give("currencies", currency, {{"amount", 1234567}});
  game.give("stats", "best_word", {{"c", "0"}});
  ModalPlayerCard::Make(me(), false);
  look("friends_own");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Best Word | - | ",
                      game.reads(card + "page/content/stats"));
  EXPECT_EQ(game.reads(card + "purse"), "1,234,567 | 1,234,567 | 1,234,567");
  game.tap(game.node(card + "head/portrait").toScreen());
  game.run(0.5f);
  EXPECT_EQ(Scene::All<ModalPlayerCard>().size(), 1u) << "the picture is on its card already";
  game.touch(card + "head/who/edit");
  type("modalSetField/body/StateSingleLine", "Roxanne");
  game.touch("modalSetField/buttons/save");
  game.await([&] { return game.text(card + "head/who/name") == "Roxanne"; });
  // The reason ticked in the report decides the subject of the support letter. The first pair
  // names the type for the whole list; the second takes it over.
  for (auto [reason, subject] : {std::pair{"toggleChat", "Inappropriate Chat Messages"},
                                 {"toggleImage", "Inappropriate Image"}}) {
    ModalReportUser::Make(userOf("305"));
    game.touch(reason);
    game.touch("modalReportUser/buttons/report");
    game.await("modalSupport");
    EXPECT_EQ(game.node("subject/input").need<InputField>().text(), subject);
    MonoModal::CloseAll();
    game.run(0.5f);
  }
}

TEST_F(Friends, WhoOnlyLooksAtTheLobbyStaysOnline) {
  arrive();
  Neighbour ines(game, "Ines");
  // For two and a half minutes the player does nothing. Ines then asks the server for his last
  // sign of life, so it is the server's knowledge that is tested and not what his own client
  // believes.
  wait(150);
  const Map reply = ines.send("LobbyPresenseUpdate", {{"list", me()}});
  EXPECT_TRUE(Presence::Recent(*reply["data"][me()].at(0).toLong(), Presence::Strict));
}

TEST_F(Friends, HearWhenHeComes) {
  // Stops short of entering the game. The friendship must exist and Ines must be listening before
  // he enters, or his ONLINE notice would have nobody to go to.
  settleIn();
  Neighbour ines(game, "Ines");
  ines.connect();
  befriend(ines);
  game.enter();
  game.await([&] { return ines.last("p2p")["cmd"] == "ONLINE"; });
}

TEST_F(Friends, WhoComesOnlineCanBeChallengedAtOnce) {
  arrive();
  Neighbour ines(game, "Ines");
  befriend(ines);
  // Befriending her took a request of hers, which makes her look present, so her last request is
  // moved far into the past. The cache has to be dropped as well, or the panel could still show
  // the list from before.
  game.backend.change([&](backend::Rows& all) {
    all.row(backend::player(ines.id()), "users").set("last_request", 5);
  });
  FriendsList::InvalidCache();
  openPanel();
  EXPECT_EQ(game.text(firstRow + "who/status"), "Offline");
  ines.connect();
  // Her notice alone must turn the row from offline to one that can be challenged, with no sync in
  // between.
  ines.tell({{"c", "p2p"}, {"to", me()}, {"cmd", "ONLINE"}});
  EXPECT_TRUE(game.node(firstRow + "StateFriends/challenge").shown());
  // The two rounds differ in what the notice's button sends: after her ONLINE it is a wave, HI;
  // after her own HI it is the wave back, HIB. Each round ends with her HI, which brings up the
  // next notice.
  for (const char* wave : {"HI", "HIB"}) {
    game.touch("sharedToast/container/StateAction");
    game.await([&] { return ines.last("p2p")["cmd"] == wave; });
    ines.tell({{"c", "p2p"}, {"to", me()}, {"cmd", "HI"}});
  }
}

TEST_F(Friends, WhoCannotBeReachedIsAwayUntilHeIsHeardOfAgain) {
  arrive();
  // She never connects. Her recent request makes her look present in the list while no message can
  // reach her, which is the contradiction this test needs.
  Neighbour ines(game, "Ines");
  befriend(ines);
  FriendsList::InvalidCache();
  openPanel();
  game.touch(firstRow + "StateFriends/challenge");
  EXPECT_EQ(message(), "Unable to challenge Ines");
  EXPECT_TRUE(game.node(firstRow + "StateFriends/call").shown());
  // Long enough for a further presence request. Her old request is still recent, but it must not
  // bring her back after a failed challenge; the new one she sends next does, once another such
  // wait has passed.
  wait(35);
  EXPECT_EQ(game.text(firstRow + "who/status"), "Offline");
  ines.send("FriendListSync");
  wait(35);
  EXPECT_EQ(game.text(firstRow + "who/status"), "In Lobby");
}

TEST_F(Friends, WhoIsCalledFindsALetterAndOnlyOne) {
  arrive();
  Neighbour ines(game, "Ines");
  befriend(ines);
  ines.connect();
  game.backend.change([&](backend::Rows& all) {
    all.row(backend::player(ines.id()), "users").set("last_request", 5);
  });
  FriendsList::InvalidCache();
  openPanel();
  // The delay keeps the first call open while the second tap falls on the same button. One message
  // may follow: after it is read and a second has gone by, no other may be on the screen. The path
  // is captured by value, so the lambda doesn't depend on a temporary.
  auto call = [&, button = firstRow + "StateFriends/call"] {
    game.backend.next("LobbyCallOnline", Trouble::Delay);
    game.touch(button);
    game.tap({button});  // he is in a hurry
    const std::string told = message();
    game.run(1);
    EXPECT_FALSE(Scene::Find("modalMessage"));
    return told;
  };
  // The newest letter's id serves as a counter. Two calls, each with a double tap, must raise it
  // by one in total, so the second call is confirmed to the caller without writing again.
  auto letters = [&] { return *game.backend.row(ines.id(), "personal")["last_message"].toInt(); };
  const int before = letters();
  for (int calls = 0; calls < 2; ++calls) EXPECT_TRUE(call().starts_with("We've called "));
  EXPECT_EQ(ines.last("p2p")["cmd"], "MSG");
  EXPECT_EQ(letters(), before + 1);
  // Once she has blocked him, the call fails with the general message, which does not tell him
  // why.
  ines.send("FriendListBlock", {{"userId", me()}});
  EXPECT_EQ(call(), tryAgain);
}

TEST_F(Friends, ARequestThatComesWithTheListIsListedOnceAndEndedOnTheCard) {
  arrive();
  Neighbour kofi(game, "Kofi");
  kofi.send("FriendListAsk", {{"userId", me()}});
  // The request reaches the client with the fetched list and without a socket notice. Dropping the
  // cache makes the panel fetch, and the request must not appear twice.
  FriendsList::InvalidCache();
  openPanel();
  EXPECT_EQ(game.node(rows).count(), 1u);
  game.touch(firstRow + "avatar");
  game.touch(card + "foot/main/StatePending");
  game.touch("modalConfirm/buttons/okay");
  game.await(card + "foot/main/StateNotFriends");
  // Ending the request on the card has to clear the panel behind it too.
  EXPECT_EQ(game.node(rows).count(), 0u);
}

TEST_F(Friends, SeveralAreChosenAtOnce) {
  arrive();
  Neighbour ines(game, "Ines"), kofi(game, "Kofi"), pip(game, "Pip");
  for (Neighbour* other : {&ines, &kofi, &pip}) befriend(*other);
  ModalFriends::Users chosen;
  // At most two may be chosen, and Ines and Pip are chosen beforehand. With the limit reached,
  // Ines has to be released before Kofi can be taken.
  ModalFriends::Make(ModalFriends::Mode::MultiSelect, {}, 2,
                     [&](const auto& users) { chosen = users; },
                     {userOf(idOf(ines)), userOf(idOf(pip))});
  game.touch("chickletFriends(Clone)/StateSelected");
  // The rows share one name, so the second is renamed to be reached by a path of its own.
  game.node("modalFriends/body/players/list/content").child(1)->name = "second";
  game.touch("second/StateSelectable");
  look("friends_several");
  EXPECT_EQ(game.text("modalFriends/buttons/selected"), "Selected: 2/2");
  game.touch("modalFriends/buttons/continue");
  // Starting from Ines and Pip, releasing Ines leaves Pip, and Kofi joins at the end. The result
  // keeps the order of choosing, not that of the list.
  EXPECT_EQ(chosen, (ModalFriends::Users{userOf(idOf(pip)), userOf(idOf(kofi))}));
}

TEST_F(Friends, ACardOpenedFromTheNetworkFollowsThePlayersName) {
  arrive();
  ModalPlayerCard::Make("700100", true);
  game.await(card + "head");
  // The card was opened with the network's id, but the player behind it is 300 in the game.
  // Changing that local row must show after one frame, so the card follows the user's data instead
  // of keeping a copy of the name.
  userOf("300")->defaultRow()->set("name", "Renamed");
  game.frame();
  EXPECT_EQ(game.text(card + "head/who/name"), "Renamed");
}

TEST_F(Friends, WhoFollowsAnInvitationOnAPhoneIsTheHostsGuest) {
  Neighbour host(game, "Marisol");
  host.send("ReferralCreateLink");
  // Platform, link and the answer to the coming question must be set before start(), because the
  // invitation is taken up while the game starts.
  Device::ActAs("android");
  SocialNetwork::OpenedBy = textForm(game.backend.row(host.id(), "personal")["referral_url"]);
  game.answer("Not now");
  game.start();
  // The host's row is keyed by the guest's id; a time in it shows that the server has joined the
  // two.
  EXPECT_FALSE(game.backend.row(host.id(), "referred_users", me())["time"].isNone());
}

TEST_F(Friends, GiftsTravelByLetter) {
  arrive();
  Neighbour kofi(game, "小明 Kofi 🦊");
  game.give("letter_tiles", "1", {{"amount", 1}});
  for (int index : {0, 4}) game.give("collection_pieces", piece(index), {{"amount", 2}});
  // The counter holds for the day stored beside it, counted in whole days of 86400 seconds. With
  // ten gifts of kind 2 noted for today the next is refused; a row with another day would not
  // stand in the way.
  game.give("personal", "", {{"gifted_2", 10}, {"gifted_2_day", int(RealGame::Noon / 86400)}});
  ModalGiftQuickPick::Make(idOf(kofi), 4);
  game.touch("chickletGiftQuickPick(Clone)/send");
  game.touch("modalConfirm/buttons/okay");
  EXPECT_EQ(message(), "You have given away enough of these for today.");
  game.give("personal", "", {{"gifted_2", 0}});
  ModalGiftQuickPick::Make(idOf(kofi), 4);
  look("friends_gifts");
  // Index 0 reads A1 and index 4 reads B2, which fits a grid three pieces wide: 4 = 1 × 3 + 1.
  EXPECT_EQ(game.reads("modalGiftQuickPick/body/gifts"),
            "A | 1 | Send | A1 | x2 | Send | B2 | x2 | Send");
  EXPECT_EQ(game.text("modalGiftQuickPick/body/who/body/name"), "小明 Kofi 🦊");
  game.touch("chickletGiftQuickPick(Clone)/send");
  game.touch("modalConfirm/buttons/okay");
  EXPECT_EQ(message(), "Successfully gifted to 小明 Kofi 🦊");
  // The tile leaves the giver on sending, not when the other opens the letter.
  EXPECT_EQ(game.backend.row(game.me(), "letter_tiles", "1")["amount"], 0);

  // A gift belongs to the receiver after its letter is opened. Until then passing it on is
  // refused, and the same request succeeds afterwards.
  EXPECT_EQ(gift(kofi, 2, "1"), -1) << "it is still in its envelope";
  kofi.send("MessageOpenAttachment",
            {{"messageId", *game.backend.row(kofi.id(), "personal")["last_message"].toText()}});
  EXPECT_EQ(gift(kofi, 2, "1"), 1);
  // 141 characters are too many. The next text has 107 characters but takes 145 bytes in UTF-8, so
  // it would fail if the limit were measured in bytes.
  EXPECT_EQ(write(kofi, std::string(141, 'a')), -1);
  EXPECT_EQ(write(kofi, "مرحبا! هل نلعب بعد العشاء؟ 今晚再来一局吧 🎉 " + std::string(70, 'W')), 1);
  grant(kofi.id(), "collection_pieces", piece(2), 1);
  EXPECT_EQ(gift(kofi, 1, piece(2)), 1);

  game.backend.next("MessagesSync", Trouble::Delay);
  game.touch("buttonMessages");
  look("friends_inboxLoading");
  // The gift was sent last and stands on top. Deleting its letter would lose what is inside, so
  // this is refused until the attachment has been opened.
  game.touch(letter + "head/delete");
  EXPECT_EQ(message(), "You should open the attachment first!");
  look("friends_inbox");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "found a puzzle piece", game.reads(letters));
  game.touch(letter + "head/player");
  game.await([&] { return game.text(card + "head/who/name") == "小明 Kofi 🦊"; });
  game.touch("modalPlayerCard/close");
  // Opening a letter with a puzzle piece leads on to the puzzle, and the piece is then entered in
  // the player's own row.
  game.touch(letter + "StateAttachmentReady/open");
  game.await("sharedPuzzleExchange");
  EXPECT_EQ(game.backend.row(game.me(), "collection_pieces", piece(2))["amount"], 1);
}

TEST_F(Friends, AnInvitationInTheInboxLeadsIntoTheClub) {
  arrive();
  Neighbour host(game, "Juniper");
  // She needs a club of her own before she can invite. The invitation lies on the server
  // unannounced until her MSG notice brings up the toast, which leads to the inbox.
  host.found("Paper Boats");
  host.send("AllianceInvite", {{"whoId", me()}});
  host.connect();
  host.tell({{"c", "p2p"}, {"to", me()}, {"cmd", "MSG"}});
  game.touch("sharedToast/container");
  game.touch(letter + "invitation/join");
  EXPECT_EQ(message(), "Accepted! You are now a member of Paper Boats");
  look("friends_noPost");
}

TEST_F(Friends, WhoAsksIsAcceptedFromTheNoticeAndChallenged) {
  arrive();
  Neighbour kofi(game, "Kofi");
  kofi.connect();
  kofi.send("FriendListAsk", {{"userId", me()}});
  kofi.tell({{"c", "p2p"}, {"to", me()}, {"cmd", "FREQ"}});
  // The toast must remain usable with the panel open. Accepting there tells Kofi with FACC and
  // turns the asking row into a friend's row, so the list still counts one.
  openPanel();
  game.touch("sharedToast/container/StateAction");
  game.await([&] { return kofi.last("p2p")["cmd"] == "FACC"; });
  game.touch(firstRow + "StateFriends/challenge");
  game.await("modalP2PChallenge");
  EXPECT_EQ(game.node(rows).count(), 1u);
}

TEST_F(Friends, TheOpponentIsMutedOnHisCard) {
  Table table(game);
  // The mute action and the missing challenge both depend on a match in progress with this
  // opponent, so the card is opened after the table has begun.
  table.begin();
  const Player& opponent = Context::Get<LocalPlayerManager>()->upperPlayer();
  ModalPlayerCard::Make(opponent.userId(), false);
  game.touch(card + "foot/actions/mute/button");
  EXPECT_FALSE(Scene::Find(card + "foot/main/challenge")) << "this match comes first";
  look("friends_opponent");
  EXPECT_TRUE(opponent.muted());
  EXPECT_EQ(game.text(card + "foot/actions/mute/label"), "Unmute");
}

TEST_F(Friends, WhoInvitesEarnsEachPrizeOnce) {
  arrive();
  Neighbour guest(game, "Marisol");
  // The pieces join into a small JSON text: for a player with id 42 it reads {"ref":"42"}. It must
  // be logged before the referral check, which has nothing to go by otherwise.
  guest.send("LogRunParameters",
             {{"runParameters", R"({"ref":")" + me() + "\"}"}, {"device", "Editor"}});
  guest.send("AttributionReferralCheck");
  auto reach = [&] {
    return guest.send("ReferralRewardReached", {{"referralRewardType", "1"}})["code"];
  };
  // The server judges for itself whether the prize is earned: with no finished match it refuses,
  // after one it accepts, and a repeated report is refused again.
  EXPECT_EQ(reach(), -1);
  game.backend.change([&](backend::Rows& all) {
    all.row(backend::player(guest.id()), "stats", "finished").set("c", 1);
  });
  EXPECT_EQ(reach(), 1);
  EXPECT_EQ(reach(), -1);

  openPanel();
  const std::string waiting = panel + "referrals/invite/badge/seal";
  EXPECT_FALSE(Scene::Find(waiting)) << "nobody is known to have come";
  game.backend.next("ReferralCreateLink", Trouble::Delay);
  game.touch(panel + "referrals/invite/button");
  // The reference is kept across the wait, so the same button is seen locked without a link and
  // released once the delayed answer has come.
  const Button& share = game.node("modalReferrals/body/ways/share").need<Button>();
  EXPECT_FALSE(share.interactable()) << "there is no link yet";
  game.await("chickletReferredPersonPrize(Clone)/StateReached");
  EXPECT_TRUE(share.interactable());
  EXPECT_EQ(game.text(waiting), "1");
  look("friends_referrals");
  EXPECT_EQ(
      game.reads("chickletReferredPerson(Clone)"),
      "Marisol | January 07, 2026 | First match | Claim | Five wins | Club mate | Owl league");
  game.touch("modalReferrals/body/offer/info");
  look("friends_prizes");
  game.touch("modalReferralRewards/buttons/okay");
  game.run(0.5f);
  // The second prize in the row is not reached yet. Tapping it explains what is missing instead of
  // claiming.
  game.tap(game.node("chickletReferredPersonPrize(Clone)").parent()->child(1)->toScreen());
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Your friend wins five matches.", message());
  // A refused claim must leave the prize claimable, as must the daily limit after it; each later
  // touch is on the same prize.
  game.backend.next("ReferralRewardClaim", Trouble::Refusal);
  game.touch("chickletReferredPersonPrize(Clone)");
  EXPECT_EQ(message(), tryAgain);
  // Ten prizes noted for today reach the limit. The day has to be set with the count, or the count
  // would not apply.
  const int today = int(RealGame::Noon / 86400);
  game.give("personal", "", {{"guest_prizes_day", today}, {"guest_prizes", 10}});
  game.touch("chickletReferredPersonPrize(Clone)");
  EXPECT_EQ(message(), "You have claimed enough prizes for today. This one waits for you.");
  game.give("personal", "", {{"guest_prizes", 0}});
  game.touch("chickletReferredPersonPrize(Clone)");
  game.await("modalItemsReceived");
  // Claims the same prize again, past the screen and straight at the server. The balance read
  // afterwards must hold the prize once.
  ServerBase::ReferralRewardClaim(int(guest.id()), 1);
  game.run(0.3f);
  EXPECT_EQ(game.backend.row(game.me(), "currencies", "1")["amount"], 800);
  MonoModal::CloseAll();
  ModalReferrals::Make();
  game.await("chickletReferredPersonPrize(Clone)/StateClaimed");
}

TEST_F(Friends, PrizesThatWaitAreCountedFromTheStart) {
  settleIn();
  // One guest with two waiting prizes: the badge has to say 2, so it counts prizes and not guests.
  // The row is given before entering because the count must be right without opening the
  // referrals.
  game.give("referred_users", "7", {{"rewards", "[1, 2]"}});
  game.enter();
  game.await(arrived);
  openPanel();
  EXPECT_EQ(game.text(panel + "referrals/invite/badge/seal"), "2");
}

TEST_F(Friends, ManyGuestsPayTheirHostOverManyDays) {
  arrive();
  Neighbour host(game, "Marisol");
  game.backend.change([&](backend::Rows& all) {
    for (int guest = 1; guest <= 15; ++guest)
      all.row(backend::player(host.id()), "referred_users", std::to_string(guest))
          .set("rewards", "[1]");
  });
  // All fifteen are tried on both days. On the first, ten are paid and five meet the daily limit;
  // on the second, those ten are refused as claimed and the remaining five are paid.
  for (int paid : {10, 5}) {
    int claimed = 0;
    for (int guest = 1; guest <= 15; ++guest) {
      const Map prize{{"referredUserId", std::to_string(guest)}, {"referralRewardType", "1"}};
      // A comparison adds 1 when the claim was paid and 0 otherwise, so claimed counts the
      // payments.
      claimed += host.send("ReferralRewardClaim", prize)["code"] == 1;
    }
    EXPECT_EQ(claimed, paid);
    game.pass(86400);
  }
}

TEST_F(Friends, WhoAskIsCountedUntilHeIsAnswered) {
  arrive();
  Neighbour ines(game, "Ines"), kofi(game, "Kofi");
  const std::string badge = "sharedMainNavigator/buttonFriends/badge/requests/seal";
  for (Neighbour* other : {&ines, &kofi}) other->send("FriendListAsk", {{"userId", me()}});
  ServerBase::FriendListSync();
  game.run(0.5f);
  EXPECT_EQ(game.text(badge), "2");
  // Answering must bring the badge from 2 to nothing; at zero it is hidden rather than showing a
  // 0.
  for (Neighbour* other : {&ines, &kofi}) ServerBase::FriendListReply(idOf(*other), 1);
  game.run(0.5f);
  EXPECT_FALSE(Scene::Find(badge));
}

TEST_F(Friends, OfTheNetworkSendGiftsAndGetOneBack) {
  arrive();
  openPanel();
  // The answers to the network's own dialogs are laid ready in the order in which they will be
  // asked for, so a step added or moved below needs its answer at the matching place.
  for (const char* choice : {"Allow", "Allow", "Allow", "Send", "Send", "Share"})
    game.answer(choice);
  game.touch(panel + "doors/gifts/button");
  game.touch("modalConfirm/buttons/okay");
  game.touch("modalFacebookGifts/buttons/acceptAll");  // on arrival
  game.await("chickletFacebookGifts(Clone)/StateAccepted");
  game.run(2);
  look("friends_networkGifts");
  EXPECT_EQ(game.backend.count("FacebookGiftAccept"), 2);

  game.touch("modalFacebookGifts/buttons/ask/button");
  const std::string pages = "modalFacebookFriendSelect/body/pages/";
  game.touch(pages + "StateNoAccess/allow");
  // Clears the choice made beforehand, so that the single friend ticked after filtering by "ma" is
  // the one who is asked.
  game.touch(pages + "StateLoaded/choices/none");
  type(pages + "StateLoaded/input", "ma");
  game.touch("chickletFacebookFriendSelect(Clone)/toggle");
  look("friends_networkSelect");
  game.touch(pages + "StateLoaded/send");
  EXPECT_TRUE(message().starts_with("1 Gift Request"));
  MonoModal::CloseAll();  // a gift may have been a pack of spells, which opens by itself
  EXPECT_EQ(message(), "2 Gift Requests Sent!");
  // Checks inside a callback pass silently if it never runs. Counting the answers and waiting for
  // both rules that out, and it keeps the captured counter alive until the last reply.
  int answers = 0;
  ServerBase::FacebookGiftExclude([&](const auto& reply) {
    ++answers;
    // Three people: the one request and the two requests reported in the messages above.
    EXPECT_EQ(reply->field("who").size(), 3u) << "none of them is asked again today";
  });
  ServerBase::FacebookGiftAccept("880001", [&](const auto& reply) {
    ++answers;
    EXPECT_EQ(reply->code(), -1) << "each gift comes once";
  });
  game.await([&] { return answers == 2; });
  ModalFacebookGifts::Make(false);
  game.await("modalFacebookGifts");
  game.run(1);
  EXPECT_FALSE(Scene::Find("chickletFacebookGifts(Clone)")) << "nothing is offered twice";
  MonoModal::CloseAll();
  game.run(0.5f);

  ModalReferralQuick::Make();
  look("friends_quick");
  game.touch("modalReferralQuick/buttons/share");
}

// Whoever runs the server writes that into the player's row, as backend/README.md tells.
TEST_F(Friends, WhoIsBannedIsToldAndHeardByNobodyUntilItsEnd) {
  arrive();
  Neighbour kofi(game, "Kofi");
  kofi.connect();
  backend::Database& database = game.backend.world().database;
  const std::string room(kofi.last("roomJoined")["room"]["full_name"].text());
  // Speaks first and counts afterwards, over the whole chat table. The result grows by one if the
  // line was kept and stays the same if it was dropped, so every call is itself an attempt.
  auto linesSaid = [&] {
    kofi.say(room, "Hello");
    return database.run("SELECT count(*) FROM chat")[0][0];
  };
  EXPECT_EQ(linesSaid(), 1);
  for (int64_t user : {game.me(), kofi.id()})
    ban(game.backend.world(), user, backend::World::Now() + 2 * 86400);
  game.await("modalUserBanned", 10);  // although he does nothing
  game.run(0.1f);
  EXPECT_EQ(game.text("modalUserBanned/body/reason"), "You have been banned for: Insults");
  // Two days less the moments that have passed, cut down to whole hours: just under 48 hours read
  // as 1d 23h.
  EXPECT_EQ(game.text("modalUserBanned/body/time"), "1d 23h");
  EXPECT_EQ(linesSaid(), 1);
  // A new connection must not get round the ban either.
  kofi.connect();
  EXPECT_EQ(linesSaid(), 1);

  // One day on, half of the ban is left and the notice comes up again at launch. After a second
  // day it is over, and the start runs through.
  game.launch(86400);
  game.await("modalUserBanned");
  game.start(86400);
}

TEST_F(Friends, WhoWasBannedPlaysOnWhenItsTimeIsOverOrHeIsPardoned) {
  // Hides the free function of the same name, hence the :: inside. The player's id is read on the
  // first call and kept in the lambda, which has to be mutable for that.
  auto ban = [&, me = int64_t(0)](int64_t until) mutable {
    if (!me) me = game.me();
    ::ban(game.backend.world(), me, until);
  };
  auto isConnected = [] {
    return SocketManager::ConnectionState() == SocketManager::ConnectionStateType::Connected;
  };
  arrive();
  // Two ways out of a ban: the first round's runs out after 30 seconds by itself; the second's,
  // set with -1, has no end and is lifted by writing 0. In both the notice must go and the
  // connection return without the player doing anything.
  for (const bool isPardoned : {false, true}) {
    ban(isPardoned ? -1 : backend::World::Now() + 30);
    game.await("modalUserBanned");
    if (isPardoned) ban(0);
    game.await([&] { return !Scene::Find("modalUserBanned") && isConnected(); }, 65);
    int code = 0;
    // A vanished notice is not enough: the server has to answer his requests again with code 1.
    ServerBase::GetMe([&](const auto& reply) { code = reply->code(); });
    game.await([&] { return code == 1; }, 1);
  }

  // Here the ban ends while the game is put away, after a launch that was halted by the notice. On
  // return the start must finish from where it stood, without another launch.
  ban(backend::World::Now() + 3600);
  game.await("modalUserBanned");
  game.launch();
  game.await("modalUserBanned");
  game.pass(3600);  // in his pocket
  game.await([] { return BootStrap::Complete.get(); }, 5);
  EXPECT_FALSE(Scene::Find("modalUserBanned"));
}

TEST_F(Friends, TheScreensBearAPlayerWithoutAPlanAndAServerInTrouble) {
  arrive();
  Neighbour ines(game, "Ines"), kofi(game, "Kofi");
  befriend(ines);
  // Nine tiles last for nine of her gifts. What write() and gift() return is not checked below, so
  // a refused one merely leaves that round with less to find.
  grant(ines.id(), "letter_tiles", "1", 9);
  const Action views[] = {
      [] { ModalMessages::Make(); }, [&] { ModalPlayerCard::Make(idOf(ines), false); },
      [] { ModalFriends::Make(ModalFriends::Mode::Explore); }, [] { ModalReferrals::Make(); }};
  // The environment variable sets the number of rounds for longer walks and must hold a number,
  // since std::stoi throws otherwise. The default of four opens each view once, as round % 4 picks
  // them in turn.
  const char* rounds = getenv("WANDER_FRIENDS");
  Wanderer wanderer(game, 3, true);
  for (int round = 0; round < (rounds ? std::stoi(rounds) : 4) && !HasFailure(); ++round) {
    kofi.send("FriendListAsk", {{"userId", me()}});
    write(kofi, "Hello");
    gift(ines, 2, "1");
    // The walk may have ended away from the lobby; then no view is opened and the wandering goes
    // on from wherever it is. The loop stops at the first failure, so the state that caused it is
    // not walked over.
    if (arrived()) views[round % 4]();
    wanderer.walk(10);
  }
}
}  // namespace
