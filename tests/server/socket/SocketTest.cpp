/*
 * Plays the chat server to SocketManager, the client under test, over a WebSocket. Channel records
 * what it hears and answers as the test tells it, under a lock, because its connections are served
 * beside the test's own thread. A test makes a Channel and opens it, which puts its address into
 * the settings table before SocketManager is added to a node. From there it runs frames until the
 * expected state, message or callback shows up. What the client sent is then read back from the
 * Channel, what it understood from SocketManager.
 */
#include <boost/beast/core.hpp>
#include <boost/beast/websocket.hpp>
#include <mutex>

#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/scene/Node.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerRequest.h"
#include "server/transport/ServerTime.h"
#include "support/LocalServer.h"
#include "support/Stage.h"

namespace {
using Texts = std::vector<std::string>;
using State = SocketManager::ConnectionStateType;

// A socket server that answers each message as the test says; an empty text closes the connection.
class Channel {
 public:
  using Answer = std::function<Texts(const Value& message)>;
  explicit Channel(Answer answer) : _answer(std::move(answer)) {}

  std::string address() const { return _server.address("ws"); }
  // The record is not cleared between connections, so the names come in order of arrival over the
  // whole test. As the client begins with "auth", counting those counts the connections it made.
  Texts commands() {
    std::lock_guard guard(_lock);
    Texts names;
    for (const std::string& text : _heard) names.emplace_back((*Json::Read(text))["c"].text());
    return names;
  }
  // None before the first message, which lets a test wait for one to arrive.
  Value last() {
    std::lock_guard guard(_lock);
    return _heard.empty() ? Value() : *Json::Read(_heard.back());
  }

 private:
  // Serves one connection. It ends in two ways: by an empty answer, or by the exception that read
  // throws once the client is gone.
  void talk(LocalServer::Socket& connection) {
    boost::beast::websocket::stream<LocalServer::Socket&> socket(connection);
    socket.accept();
    while (true) {
      boost::beast::flat_buffer bytes;
      socket.read(bytes);
      std::string text = boost::beast::buffers_to_string(bytes.data());
      EXPECT_TRUE(socket.got_binary());
      Texts answers;
      {
        // The answer runs under the lock too, so one that keeps state is not entered by two
        // connections at once. The lock is gone again before the writes, and a test that reads the
        // record need not wait for them.
        std::lock_guard guard(_lock);
        _heard.push_back(text);
        answers = _answer(*Json::Read(text));
      }
      // The two directions differ: the client has to send binary frames, as checked above, but is
      // answered in text frames.
      socket.text(true);
      for (const std::string& answer : answers) {
        // Answers before the empty one are still sent, those after it are not. There is no closing
        // handshake, so to the client this looks like a lost line.
        if (answer.empty()) return;
        socket.write(boost::asio::buffer(answer));
      }
    }
  }

  Answer _answer;
  std::mutex _lock;
  Texts _heard;
  // Stays the last member: it is built after the answer, the lock and the record that talk uses,
  // and destroyed before them.
  LocalServer _server{[this](auto& connection) { talk(connection); }};
};

class SocketTest : public testing::Test {
 protected:
  SocketTest() {
    OstrandAuthorityServer::Singleton().addDef(
        "user", Map{{"users", List()}, {"personal", List()}, {"friends", List{"userid"}}});
    become(1000, "Ann");
    TypeSelect::Register(std::make_shared<TypeTable>(
        "chat_rooms",
        Map{{"1", Map{{"id", 1}, {"channel", "global"}}},
            {"3", Map{{"id", 3}, {"channel", "match"}, {"max_size", 2}, {"lingual", 0}}}}));
  }
  // Makes the user the current player with a chat key dated now, so that a test which needs an old
  // key has to set the time back itself.
  static void become(int id, const char* name) {
    Game::Me = OstrandAuthorityServer::Singleton().get<User>(id);
    (*Game::Me.get())["users"]->create({{"name", name}, {"alliance", 0}}, "");
    Game::Me->personal()->set("chat_key", "key");
    Game::Me->personal()->set("chat_key_time", ServerTime::Now());
  }
  // The address must be in the table before SocketManager starts, as the client takes it from
  // there.
  void open(Channel& channel) {
    TypeSelect::Register(std::make_shared<TypeTable>(
        "settings",
        Map{{"1", Map{{"id", 1}, {"name", "chat_server"}, {"value", channel.address()}}}}));
    Node::Make("contextMain").add<SocketManager>();
    stage.frame();
  }
  // Runs a frame before each look, as the client's side moves with the stage's frames. If the wait
  // fails the test goes on, so later checks may fail as a consequence.
  void await(const std::function<bool()>& done) {
    EXPECT_TRUE(waitUntil([&] {
      stage.frame();
      return done();
    }));
  }
  void awaitConnection() {
    await([] { return SocketManager::ConnectionState() == State::Connected; });
  }

  Stage stage;
};

// The message that lets the client into global.en, with count earlier lines whose texts are "0",
// "1" and so on, the oldest first.
std::string lines(int count) {
  List buffer;
  for (int i = 0; i < count; ++i)
    buffer.push_back(Map{{"room", "global.en"}, {"message", std::to_string(i)}});
  return Json::Write(Map{{"c", "roomJoined"},
                         {"room", Map{{"full_name", "global.en"}, {"id", 1}, {"buffer", buffer}}}});
}
}  // namespace

TEST_F(SocketTest, ComesBackAfterEveryLoss) {
  Channel channel([](const Value& message) -> Texts {
    if (message["c"] == "auth") return {lines(1)};
    return {""};  // hangs up
  });
  std::vector<State> states;
  // Listens before the channel opens, or the first Connected would be missed.
  SocketManager::OnConnectionStateChanged->listen(nullptr,
                                                  [&](State state) { states.push_back(state); });
  open(channel);
  await([] { return SocketManager::ChatRooms().size() == 1; });
  EXPECT_EQ(channel.last()["userId"], "1000");
  EXPECT_EQ(channel.last()["key"], "key");

  SocketManager::P2PSendMessage("1001", "HI");
  // Any message but "auth" makes the server hang up, so the "HI" costs the connection, and the
  // rooms go with it.
  await([] { return SocketManager::ConnectionState() == State::NotConnected; });
  EXPECT_EQ(SocketManager::ChatRooms().size(), 0u);
  awaitConnection();

  (*Game::Me.get())["users"]->update(Map{{"key", ""}}, {{"name", "Anna"}, {"alliance", 0}});
  await([&] { return states.size() == 6; });  // the server has to learn the new name
  // The first three states are the sign-in, the loss after "HI" and the return. The new name
  // brings the other three, with NotConnected reported twice before the client is back.
  EXPECT_EQ(states, (std::vector{State::Connected, State::NotConnected, State::Connected,
                                 State::NotConnected, State::NotConnected, State::Connected}));
  // Waits, since the client may count as connected before the server has recorded its "auth". The
  // lost "HI" is not repeated.
  await([&] { return channel.commands() == Texts{"auth", "p2p", "auth", "auth"}; });
}

// Two causes for signing in anew: GetMe after the player has changed, and a change of language.
// With the first connection that makes three "auth".
TEST_F(SocketTest, TalksForWhoeverPlaysNowAndInHisLanguage) {
  Channel channel([](const Value&) { return Texts(); });
  open(channel);
  awaitConnection();
  become(2000, "Bob");
  ServerBase::GetMe();
  await([&] { return channel.last()["userId"] == "2000"; });
  LocalizationLoader::OnLanguageChanged(2);
  await([&] { return channel.commands() == Texts{"auth", "auth", "auth"}; });
}

TEST_F(SocketTest, WhoIsBannedStaysAwayUntilThatIsOver) {
  Channel channel([](const Value&) { return Texts{""}; });
  open(channel);
  // The server hangs up on every message, so a second one proves that the client tries again by
  // itself. Only then does the silence during the ban mean anything.
  await([&] { return channel.commands().size() == 2; });
  ServerRequest::OnUserBanned("Insults", -1);
  await([] { return SocketManager::ConnectionState() == State::NotConnected; });
  stage.run(60);
  EXPECT_EQ(channel.commands().size(), 2u);
  ServerRequest::OnBanEnded();
  await([&] { return channel.commands().size() == 3; });
}

TEST_F(SocketTest, RenewsAnOldKeyBeforeItSignsIn) {
  // 21601 seconds back is old enough for the client to ask for a new key. The prepared reply
  // writes "new" into the player's personal row, and the sign-in has to carry that instead of
  // "key".
  Game::Me->personal()->set("chat_key_time", ServerTime::Now() - 21601);
  stage.server().answer(
      "ChatKeyReset",
      Map{{"code", 1},
          {"ins",
           List{Map{
               {"0", "update"},
               {"meta",
                Map{{"object", "user"}, {"object_id", 1000}, {"row_set", "personal"}, {"key", ""}}},
               {"data", Map{{"chat_key", "new"}}}}}}});
  Channel channel([](const Value&) { return Texts(); });
  open(channel);
  awaitConnection();
  await([&] { return !channel.last().isNone(); });
  EXPECT_EQ(channel.last()["key"], "new");
}

TEST_F(SocketTest, TellsSendersWhatBecameOfTheirMessages) {
  Channel channel([](const Value& message) -> Texts {
    if (message["c"] != "p2p") return {};
    std::string reply = Json::Write(Map{{"c", "reply"}, {"seq", message["seq"]}, {"sent", 1}});
    // Four replies to each message: the right one, the same again, one without a number and one
    // with number 0. The callback may run for the first of them only.
    return {reply, reply, R"({"c":"reply"})", R"({"c":"reply","seq":0})"};
  });
  open(channel);
  awaitConnection();
  std::vector<int> sent;
  SocketManager::P2PSendMessage("1001", "MSG");
  SocketManager::P2PSendMessage(
      Texts{"1001", "1002"}, "PROMOTE", {{"rank", 2}}, true,
      [&](const SocketManager::P2PResponse& response) { sent.push_back(response.sent()); });
  await([&] { return !sent.empty(); });
  EXPECT_EQ(channel.last()["to"], R"(["1001","1002"])");
  EXPECT_EQ(channel.last()["seq"], 1);
  EXPECT_EQ(channel.last()["_n"], "Ann");
  // Leaves time for the surplus replies to arrive, which would show as a second entry in sent.
  stage.run(0.2f);
  EXPECT_EQ(sent, std::vector{1});
}

// The line may have been dead for a while before anybody noticed.
TEST_F(SocketTest, NewsThatWentDownWithTheLineAreSentAgainOnce) {
  // Hangs up on the first "p2p" only; the flag lives in the lambda and so outlasts the connection.
  Channel channel([hangsUp = true](const Value& message) mutable -> Texts {
    if (message["c"] != "p2p") return {};
    if (std::exchange(hangsUp, false)) return {""};
    return {Json::Write(Map{{"c", "reply"}, {"seq", message["seq"]}, {"sent", 1}})};
  });
  open(channel);
  awaitConnection();
  SocketManager::P2PSendMessage("1001", "HI");
  SocketManager::P2PSendMessage("1001", "MSG");
  await([] { return SocketManager::ConnectionState() == State::NotConnected; });
  for (int connection = 0; connection < 2; ++connection) {
    awaitConnection();
    bool answered = false;
    SocketManager::P2PSendMessage("1001", "HI", {}, true, [&](const auto&) { answered = true; });
    await([&] { return answered; });
    SocketManager::Close();
  }
  // The first connection ends at "HI". The second brings two "p2p": "MSG" again and the loop's own
  // "HI". The third has just the loop's "HI", so "MSG" was not sent a third time.
  EXPECT_EQ(channel.commands(), (Texts{"auth", "p2p", "auth", "p2p", "p2p", "auth", "p2p"}));
}

// Eleven messages to be ignored, then three good ones. Because the good ones come last, a history
// of three shows that none of the others got in or stopped the reading. Room 77 is not in the
// chat_rooms table.
TEST_F(SocketTest, DropsWhatMakesNoSense) {
  Channel channel([](const Value&) {
    return Texts{
        "not JSON",
        "[1]",
        "{}",
        R"({"c":"p2p"})",
        R"({"c":"p2p","cmd":"HI"})",
        R"({"c":"p2p","cmd":"HI","from":{"id":1}})",
        R"({"c":"roomJoined"})",
        R"({"c":"roomJoined","room":{"full_name":"x","id":77}})",
        R"({"c":"said","room":"x"})",
        R"({"c":"roomDeparted","room":7})",
        R"({"c":"makeCoffee"})",
        R"({"c":"p2p","cmd":"HI","from":"1002","_n":"Eve","_p":""})",
        R"({"c":"p2p","cmd":"HI","from":"support","_n":"Samantha, Grand Duchess of all the Lakes","_p":"shared/sharedToast"})",
        R"({"c":"p2p","cmd":"HI","from":"1001","_n":"Bob","_p":"http://x/bob.png"})"};
  });
  open(channel);
  await([] { return SocketManager::P2PHistory().size() == 3; });
  // The newest message stands at the front, so Eve, who came first, is at the back. Samantha's
  // name is cut to 32 characters, and her picture is dropped because it is not a web address like
  // Bob's.
  EXPECT_EQ(SocketManager::P2PHistory().back().from()->name(), "Eve") << "Without a picture";
  EXPECT_EQ(SocketManager::P2PHistory()[1].from()->name(), "Samantha, Grand Duchess of all t");
  EXPECT_EQ(SocketManager::P2PHistory()[1].from()->defaultRow()->getString("image"), "");
  auto bob = SocketManager::P2PHistory().front().from();
  EXPECT_EQ(bob->name(), "Bob");
  EXPECT_EQ(bob->defaultRow()->getString("image"), "http://x/bob.png");
  EXPECT_EQ(SocketManager::ChatRooms().size(), 0u);
}

TEST_F(SocketTest, ForgetsOldPeerMessages) {
  Channel channel(
      [](const Value&) { return Texts(300, R"({"c":"p2p","cmd":"HI","from":"1001"})"); });
  int heard = 0;
  auto counting = SocketManager::OnP2PMessage->add([&](const auto&) { ++heard; });
  open(channel);
  // Listeners hear all 300 messages; the limit of 200 concerns the history alone.
  await([&] { return heard == 300; });
  EXPECT_EQ(SocketManager::P2PHistory().size(), 200u);
}

TEST_F(SocketTest, KeepsTheLastLinesOfARoom) {
  Channel channel([](const Value& message) -> Texts {
    if (message["c"] == "auth") return {lines(30)};
    return {
        Json::Write(Map{{"c", "said"}, {"room", message["room"]}, {"message", message["body"]}})};
  });
  open(channel);
  await([] { return SocketManager::ChatRooms().size() == 1; });
  Held<SocketManager::ChatRoom> room = SocketManager::ChatRooms().find("global.en");
  // Of the lines "0" to "29" the last 25 stay, so the oldest is "5".
  EXPECT_EQ(room->buffer.front().message(), "5");
  Texts said;
  room->onQuote.listen(nullptr,
                       [&](const SocketManager::Quote& quote) { said.push_back(quote.message()); });

  // The server repeats what it is sent, so said lists the lines that really went out. The blank
  // one does not, nor does the one that follows "one" after 0.05 seconds.
  room->send("  ");
  room->send("one");
  stage.run(0.05f);
  room->send("too soon");
  await([&] { return said.size() == 1; });
  stage.run(0.1f);
  SocketManager::InjectChatMessage(SocketManager::MessageType::System, 1, "two");
  // Room 3 is in the table but was not joined, so this goes nowhere. Room 1 is the id that lines
  // gives to global.en.
  SocketManager::InjectChatMessage(SocketManager::MessageType::System, 3, "nowhere");
  await([&] { return said.size() == 2; });
  EXPECT_EQ(said, (Texts{"one", "two"}));
  EXPECT_EQ(channel.last()["send_type"], "System");
  // Two more lines came in and the two oldest went.
  EXPECT_EQ(room->buffer.size(), 25u);
}
