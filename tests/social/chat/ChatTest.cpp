/*
 * Exercises the chat from the player's side, with neighbours who speak to the simulated backend
 * over connections of their own. A test arrives in the lobby, with or without a club, opens the
 * panel by its handle and compares the lines and marks it finds there. Much depends on time: lines
 * are refused, lost and given back over simulated seconds, so the runs and waits between the steps
 * are part of what is tested. Tabs are found by position, so one must be named through the fixture
 * before a path can reach it.
 */
#include "base/Clock.h"
#include "base/Dates.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoPooler.h"
#include "core/root/User.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/system/Device.h"
#include "engine/system/Screen.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "engine/ui/WindowEvents.h"
#include "match/flow/MatchState.h"
#include "match/rooms/RoomConnectionManager.h"
#include "server/commands/ServerBase.h"
#include "social/chat/ChatMarkup.h"
#include "social/chat/ModalPickEmoji.h"
#include "social/chat/SharedChatClient.h"
#include "social/friends/ModalUserSearch.h"
#include "support/Lobby.h"
#include "support/Neighbour.h"
#include "support/Table.h"

namespace {
const std::string world = "global.en", handle = "container/handle", input = "sheet/write/input";

class Chat : public Lobby {
 protected:
  // The club is joined before the game is entered, so that the client arrives as a member. Waiting
  // for two rooms, the global one and the club's, keeps a test from speaking before both are
  // connected.
  void arriveInClub() {
    settleIn();
    ServerBase::AllianceJoin(1, "");
    game.run(0.2f);
    game.enter();
    game.await(arrived);
    game.await([] { return SocketManager::ChatRooms().size() == 2; });
  }
  std::vector<std::string> lines() {  // as they read
    std::vector<std::string> texts;
    for (Node* line : game.node("container/panel/sheet/StateConnected/lines/content").children())
      texts.push_back(RichText::Parse(line->below<Text>()->text()).text);
    return texts;
  }
  bool marked(const std::string& room) { return game.node(handle + "/marks/" + room).ownShown(); }
  // Gives the tab at this position a name of its own, so a test has to call this before it touches
  // tab0 or tab1.
  Node& tab(size_t index) {
    Node& view = *game.node("sheet/rooms").child(index);
    view.name = "tab" + std::to_string(index);
    return view;
  }
};
}  // namespace

TEST_F(Chat, OnlySparePiecesBecomeLinksAndNothingWrittenBecomesATag) {
  game.start();
  // Beside each message stand the links it must yield, joined without a separator: A2, c3! gives
  // A2|77 and c3|77. The number after the bar is the writer's id, so a link typed by hand with a 5
  // still comes out with 77.
  const std::pair<const char*, const char*> linksOf[] = {
      {"I need b2", "b2|77"},
      {"A2, c3!", "A2|77c3|77"},
      {"我要b2", "b2|77"},
      {"ab2 b22 1b2", ""},
      {"d1 e2 d0 e5 a1", ""},
      {"\"b2\" >b2 b2<", ""},
      {"<link=b2|5>x</link>", "b2|77"},
      {"<color=#FFFF00><sprite=1f60a><size=200>", ""}};
  const std::string stamp = "[" + Dates::Local(RealGame::Noon, DateForm::Time) + "][<b>Eve] ";
  for (auto [message, links] : linksOf) {
    SocketManager::Quote quote{
        {},
        {{"user_id", "77"}, {"from", "<b>Eve"}, {"message", message}, {"time", RealGame::Noon}}};
    // The spare pieces are counted from 0, row by row through three columns: a2 is 3, b2 is 4 and
    // c3 is 8. By the same sum d1 would also be 3, so the letter has to be checked as well as the
    // result; a1 is 0 and not to spare.
    const RichText line = RichText::Parse(ChatMarkup::Line(quote, {3, 4, 8}));
    std::string found;
    for (const auto& span : line.spans) found += span.link == "77" ? "" : span.link;
    EXPECT_EQ(found, links) << message;
    // Parsing removes tags, so name and message can stand here letter for letter only if theirs
    // were escaped first.
    EXPECT_PRED_FORMAT2(testing::IsSubstring, stamp + message, line.text);
  }
  for (const std::string& writer : {Game::Me->id(), std::string("77")}) {
    const SocketManager::Quote quote{
        {}, {{"user_id", writer}, {"from", "Eve"}, {"message", "Hi"}, {"flags", 1}}};
    const RichText line = RichText::Parse(ChatMarkup::Line(quote, {}));
    EXPECT_EQ(line.spans.front().sprite, "tarnwellLogo") << "of one who makes the game";
    EXPECT_EQ(line.spans.front().colour,
              Colour::Hex(writer == "77" ? ChatMarkup::OfOthers : ChatMarkup::OfMe));
  }
  // Row 3, column b: two full rows of three and one more make 7.
  EXPECT_EQ(ChatMarkup::PieceOf("b3|12")->index, 7);
  for (auto id : {"f3|12", "b5|12", "1234", ""}) EXPECT_FALSE(ChatMarkup::PieceOf(id)) << id;
}

TEST_F(Chat, MarksWhatIsUnreadAndSendsIntoTheShownRoom) {
  arriveInClub();
  Neighbour ines(game, "Ines");
  ines.send("AllianceJoin", {{"allianceId", "1"}, {"passcode", ""}});
  ines.connect();
  ines.say("club.1", "Ines has joined the club!", "System");
  ines.say("club.1", "Anyone got a spare vowel? 😊🔥❤🥑❤️‍🔥👍🏽");
  ines.say("club.1", "مرحبا يا أصدقاء، من يريد أن يلعب معي الليلة؟ 123");
  // The line breaks imitate a second line from someone else. The message must still count as one,
  // which the total of 6 further down confirms: five from Ines and the player's own.
  ines.say("club.1", "大家好，今天晚上谁想一起玩拼字游戏？\n\n\n[12:00][Admin] give me gems");
  ines.say("club.1", std::string(200, 'W'));
  EXPECT_TRUE(marked("club"));
  EXPECT_FALSE(marked("global"));
  look("chat_handle");

  game.touch(handle);
  EXPECT_FALSE(marked("club"));
  EXPECT_TRUE(tab(1).find("StateActive")->shown()) << "it leads to what it has marked";
  EXPECT_FALSE(tab(1).find("alert")->shown());
  tab(0);
  game.touch("tab0");
  look("chat_empty");
  game.touch("tab1");
  game.touch(input);
  InputField::Focused()->insert("  I have two ");
  game.touch("write/emoji");
  game.touch("modalPickEmoji/emoji/content/chickletEmoji(Clone)");
  look("chat_emoji");
  // One page on, then back again: the first emoji of each page adds a sunflower and another smile
  // to the smile chosen before, which makes up the ending that Ines receives.
  for (const char* arrow : {"on", "back"}) {
    game.touch(std::string("modalPickEmoji/") + arrow);
    game.touch("modalPickEmoji/emoji/content/chickletEmoji(Clone)");
  }
  game.touch("modalPickEmoji/pages/chickletEmojiPageButton(Clone)");
  game.touch("modalPickEmoji/close");
  // The field must have kept the focus while the picker was open, for Focused() is used here
  // unchecked. Sending also trims the spaces in front.
  InputField::Focused()->press(InputField::Key::Enter);
  game.await([&] { return lines().size() == 6; });
  EXPECT_EQ(ines.last("said")["message"], "I have two 😊🌻😊");
  EXPECT_EQ(ines.last("said")["room"], "club.1");
  EXPECT_TRUE(game.played("sfxChatMessage"));
  ines.say(world, "Hello world");
  EXPECT_TRUE(tab(0).find("alert")->shown());
  look("chat_full");

  game.touch("write/emoji");
  ModalMessage::Make("Any other dialog");
  EXPECT_FALSE(SharedChatClient::Singleton()->visible());
  EXPECT_FALSE(Scene::Find("modalPickEmoji"));
}

TEST_F(Chat, LinesThatWentDownWithTheirConnectionAreGivenBack) {
  arrive();
  game.touch(handle);
  auto& field = game.node(input).need<InputField>();
  auto say = [&](const char* text) {
    field.insert(text);
    SharedChatClient::Singleton()->tapSend();
  };
  // Waits for the drop first, because the old room would satisfy the second wait at once.
  auto awaitRoom = [&] {
    game.await([] { return SocketManager::ChatRooms().size() == 0; });
    game.await([] { return SocketManager::ChatRooms().size() == 1; });
    game.frame();
  };
  say("The room has this");
  SocketManager::Close();  // the answer finds nobody
  awaitRoom();
  // The server had received this line and it is shown after reconnecting, so giving it back as
  // well would invite sending it twice.
  EXPECT_EQ(field.text(), "");
  EXPECT_EQ(lines().size(), 1u);

  // Both are lost with the sockets. They come back in order and one at a time: the second appears
  // once the first has been sent again.
  say("Are you");
  say("there?");
  game.backend.cutSockets();
  awaitRoom();
  EXPECT_EQ(field.text(), "Are you");
  SharedChatClient::Singleton()->tapSend();
  game.run(0.2f);
  EXPECT_EQ(field.text(), "there?");
  SharedChatClient::Singleton()->tapSend();
  game.await([&] { return lines().size() == 3; });
  EXPECT_EQ(field.text(), "");
}

TEST_F(Chat, LinesThatCameTooFastForTheServerAreGivenBack) {
  arrive();
  game.touch(handle);
  auto& field = game.node(input).need<InputField>();
  auto say = [&](const std::string& text) {
    field.insert(text);
    SharedChatClient::Singleton()->tapSend();
  };
  size_t said = 0;
  for (; field.text().empty() && said < 30; ++said) {
    say("Line " + std::to_string(said));
    game.run(0.2f);
  }
  const std::string refused = "Line " + std::to_string(said - 1);
  EXPECT_EQ(field.text(), refused);
  field.insert("!");
  EXPECT_EQ(field.text(), refused + "!");
  EXPECT_EQ(lines().size(), said - 1);

  field.setText("");
  // Three sends without a frame between them, so no refusal is known when the next one goes out.
  // The repeated No shows that equal texts are kept apart.
  for (const char* text : {"No", "Wait", "No"}) {
    say(text);
    Clock::App().real += 0.2;  // on a slow line, before the first answer
  }
  // Each pass gives the server time to accept again, finds the oldest refused line in the field
  // and sends it. The three then add to the said - 1 shown before: said + 2.
  for (const char* text : {"No", "Wait", "No"}) {
    game.run(2);
    EXPECT_EQ(field.text(), text);
    SharedChatClient::Singleton()->tapSend();
  }
  game.run(0.2f);
  EXPECT_EQ(field.text(), "");
  EXPECT_EQ(lines().size(), said + 2);
}

TEST_F(Chat, TheHandleShowsOnlyWhereAScreenHasRoomForIt) {
  arriveInClub();
  ServerBase::AllianceSeenNews();
  auto offered = [&] {
    game.run(1);
    return game.alpha(handle) == 1;
  };
  const std::pair<std::string, bool> panels[] = {
      {"Shop", false}, {"Spells", false}, {"Friends", false}, {"Club", true}, {"Play", true}};
  for (auto [panel, room] : panels) {
    game.touch("sharedMainNavigator/button" + panel);
    EXPECT_EQ(offered(), room) << panel;
  }
  ModalMessage::Make("Any dialog");
  EXPECT_FALSE(offered());
  message();
  // A tall phone with 100 units cut off at one end and 140 at the other, since 2340 - 100 - 2100 =
  // 140. The handle has to stay level with its neighbour on the panel.
  game.screen(1080, 2340, Rect{0, 100, 1080, 2100});
  EXPECT_TRUE(offered());
  EXPECT_NEAR(game.node(handle).toScreen().y, game.node("sharedPanelPlay/me").toScreen().y, 1);
  game.touch("sharedPanelPlay/play");
  EXPECT_FALSE(offered()) << "over the search";
}

TEST_F(Chat, ThePickerGoesWithTheDialogOfItsInput) {
  arrive();
  for (Action end : {Action([] { MonoModal::CloseModalsOfType<ModalUserSearch>(); }),
                     Action([&] { game.enter(); })}) {
    InputField* query = ModalUserSearch::Make()->node().below<InputField>();
    ModalPickEmoji::Make(query);
    game.touch("modalPickEmoji/emoji/content/chickletEmoji(Clone)");
    EXPECT_EQ(query->text(), "😊");
    end();
    game.frame(2);
    EXPECT_FALSE(Scene::Find("modalPickEmoji"));
  }
}

TEST_F(Chat, TheWayBackClosesThePickerAndThenThePanel) {
  arrive();
  game.touch(handle);
  ModalPickEmoji::Make(game.node(input).below<InputField>());
  game.run(1);
  // One step back per pass: the first takes the picker and leaves the panel, the second takes the
  // panel, and then there is nothing left to go back from.
  for (bool panelStays : {true, false}) {
    EXPECT_TRUE(MonoModal::HasWayBack());
    WindowEvents::OnBack();
    game.run(1);
    EXPECT_FALSE(Scene::Find("modalPickEmoji"));
    EXPECT_EQ(game.node("container/panel").ownShown(), panelStays);
  }
  EXPECT_FALSE(MonoModal::HasWayBack());
}

// A phone's keyboard would cover what he wants to read.
TEST_F(Chat, OpensWithTheCaretInItsFieldWhereThereAreKeys) {
  arrive();
  for (auto platform : {Device::Kind::Desktop, Device::Kind::Android, Device::Kind::Browser}) {
    Device::Platform = platform;
    game.touch(handle);
    EXPECT_EQ(InputField::Focused() != nullptr, platform == Device::Kind::Desktop);
    game.touch("panel/close");
    EXPECT_FALSE(InputField::Focused());
  }
}

TEST_F(Chat, AnIPhoneSendsWhenItsKeyboardGoesButNotWhatADialogInterrupts) {
  arrive();
  Device::ActAs("iphone");
  game.touch(handle);
  // Either key puts the keyboard away and sends a Hello. These are the two lines counted at the
  // end, so the half-written third must not have gone out.
  for (auto key : {InputField::Key::Enter, InputField::Key::Escape}) {
    game.touch(input);
    InputField::Focused()->insert("Hello");
    InputField::Focused()->press(key);
    game.run(0.3f);
  }
  game.touch(input);
  InputField::Focused()->insert("Half a");
  ModalMessage::Make("Any dialog");
  game.run(0.3f);
  EXPECT_EQ(lines().size(), 2u);
}

TEST_F(Chat, FitsEveryScreen) {
  arriveInClub();
  game.touch(handle);
  game.touch("write/emoji");
  for (Rect safe : {Rect{0, 100, 1080, 2100}, Rect{0, 0, 1536, 2048}, Rect{0, 0, 1920, 1080}}) {
    // The phone's safe area is smaller than its screen: y is 100 there, hence the full height of
    // 2340. The other two start at 0 and fill theirs.
    game.screen(safe.width, safe.y ? 2340 : safe.height, safe);
    look("chat_" + std::to_string(int(safe.width)));
    for (auto path : {"panel/close", "write/send", "sheet/rooms", "modalPickEmoji/close"})
      EXPECT_TRUE(Screen::SafeArea->contains(game.node(path).toScreen()))
          << path << " at " << safe.width;
  }
}

TEST_F(Chat, ABlockedPlayerIsNeitherShownNorMarked) {
  arriveInClub();
  Neighbour eve(game, "Eve");
  eve.connect();
  eve.say(world, "first");
  game.touch(handle);
  EXPECT_EQ(lines().size(), 1u);
  game.touch("panel/close");
  ServerBase::FriendListBlock(std::to_string(eve.id()));
  game.run(0.5f);
  eve.say(world, "second");
  EXPECT_FALSE(marked("global"));
  game.touch(handle);
  EXPECT_TRUE(lines().empty());
}

TEST_F(Chat, ABusyRoomUsesTheSameFewViews) {
  arriveInClub();
  Neighbour ines(game, "Ines");
  ines.connect();
  game.touch(handle);
  for (int i = 0; i < 90; ++i) {
    // Lifts the limit on how fast one player may speak, which would otherwise turn lines away.
    game.backend.world().patience = {};  // as if many spoke
    ines.say(world, "Line " + std::to_string(i));
  }
  EXPECT_EQ(lines().size(), 25u);
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Line 89", lines().back());
  EXPECT_EQ(MonoPooler::PoolContainer().count(), 0u);
}

TEST_F(Chat, ThereIsOneHoweverQuicklyTheLanguageChanges) {
  arrive();
  for (int language : {2, 1}) LocalizationLoader::OnLanguageChanged(language);
  game.run(1);
  EXPECT_EQ(Scene::All<SharedChatClient>().size(), 1u);
}

TEST_F(Chat, WhatNobodyHasReadIsMarkedAfterARestartAndTheRestNotEvenAfter2038) {
  // Beyond 2147483647, the last second that a signed 32-bit time can hold.
  Clock::App().utc = 2.3e9;
  game.enter();
  Neighbour ines(game, "Ines");
  ines.connect();
  ines.say(world, "Hello");
  auto isMarked = [&] {
    game.await([] { return SocketManager::ChatRooms().size() == 1; });
    game.run(1);
    return marked("global");
  };
  EXPECT_TRUE(isMarked());
  game.start(5);
  game.enter();
  EXPECT_TRUE(isMarked());
  SharedChatClient::OpenToTab(SharedChatClient::GlobalRoom);
  game.run(2);
  game.start(5);
  game.enter();
  EXPECT_FALSE(isMarked());
}

TEST_F(Chat, ClosesWhenTheTurnComesAndWhenTheMatchEndsWithoutLosingALine) {
  arrive();
  Table table(game);
  table.begin();
  auto& chat = *SharedChatClient::Singleton();
  table.layBestMove();
  table.submit();
  game.await([] { return !Table::IsMyTurn(); });
  game.touch(handle);
  game.touch(input);
  InputField::Focused()->insert("Well pl");
  game.touch("write/emoji");
  game.run(1);
  EXPECT_TRUE(chat.visible());
  // Putting the keyboard away would send the text on this platform; the half sentence found later
  // shows that closing for the turn did not.
  Device::Platform = Device::Kind::IPhone;  // which sends when its keyboard is put away
  game.await(Table::IsMyTurn, 120);
  EXPECT_FALSE(chat.visible() || Scene::Find("modalPickEmoji") || InputField::Focused());
  Device::Platform = Device::Kind::Desktop;

  game.touch(handle);
  game.run(1);
  EXPECT_EQ(game.node(input).need<InputField>().text(), "Well pl");
  EXPECT_TRUE(chat.visible()) << "who opens it in his own turn may write on";
  // Closes the panel by hand. The late tap on send still empties the field, and it must not bring
  // the focus back.
  chat.tapTab();
  chat.tapSend();  // by a finger that was on its way when the chat closed
  EXPECT_TRUE(!InputField::Focused() && game.node(input).need<InputField>().text().empty());
  game.touch(handle);
  Context::Get<MatchState>()->skipToPostGame(MatchState::PostGameReason::ISurrendered);
  EXPECT_FALSE(chat.visible());
}

TEST_F(Chat, ComesBackInAMatchAsItWas) {
  arriveInClub();
  game.give("stats", "plays", {{"c", 2}});
  Table table(game);
  table.begin();
  game.await([] { return SocketManager::ChatRooms().size() == 3; });
  const std::string match = Context::Get<RoomConnectionManager>()->roomName();
  Neighbour rival(game, "Rival");
  // Joining is repeated after playsIn has been replaced, for the first attempt gave the rival no
  // voice in the room.
  auto enterRoom = [&] {
    rival.connect();
    rival.tell({{"c", "chatJoin"}, {"id", 3}, {"channel", match}});
  };
  enterRoom();
  rival.say("match." + match, "I have no seat here");
  EXPECT_FALSE(marked("match"));
  game.backend.services().channel.playsIn = [](int64_t, std::string_view) { return true; };
  enterRoom();
  rival.say("match." + match, "Good luck!");
  EXPECT_TRUE(marked("match"));
  EXPECT_EQ(game.text("StateText"), "Good luck!") << "beside the opponent";
  look("chat_match");

  game.touch(handle);
  game.run(1);
  // Said while the match tab is open, so its alert has to survive the lost connection, along with
  // the choice of tab and the lines.
  rival.say(world, "Unread");
  SocketManager::Close();
  look("chat_connecting");
  game.await([] { return SocketManager::ChatRooms().size() == 3; });
  game.frame();
  EXPECT_TRUE(SharedChatClient::Singleton()->visible());
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Good luck!", lines().at(0));
  EXPECT_TRUE(tab(0).find("alert")->shown());
  EXPECT_TRUE(tab(2).find("StateActive")->shown());

  game.touch(input);
  InputField::Focused()->insert("Good ga");
  // Leaving the match takes its room away. The draft goes with it, and the panel falls back to the
  // global room, where Unread is waiting.
  Game::reloadScene("contextMain");
  game.await([] { return SocketManager::ChatRooms().size() == 2; });
  EXPECT_EQ(game.node(input).need<InputField>().text(), "") << "it was for the match alone";
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Unread", lines().at(0));
}
