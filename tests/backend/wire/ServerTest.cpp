/*
 * Tests the backend from outside: most tests start it as a program of its own over a fresh data
 * folder, wait until it is ready, and then talk to it by HTTP, websocket or bare socket. The
 * address comes from backend::Keys, so it is asked for only after a server has come up. ServerTest
 * holds the folder and a blocking post(); VisitorTest adds a running program and a signed-in
 * client. Two tests run a backend::Server on a thread of this process instead, to give it services
 * of their own, and have to stop and join it. What a test waits for is polled without a time
 * limit.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/write.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/websocket.hpp>
#include <deque>
#include <fstream>
#include <thread>

#include "backend/Services.h"
#include "backend/wire/HomeNetwork.h"
#include "backend/wire/Server.h"
#include "base/Clock.h"
#include "base/Files.h"
#include "base/Json.h"
#include "engine/net/Web.h"
#include "engine/net/WebSocket.h"
#include "services/rooms/RoomClient.h"
#include "support/Client.h"
#include "support/Program.h"

namespace {
// The condition may do work of its own on each turn, as post() and serveUntil do. One that stays
// false hangs the test instead of failing it.
void await(const std::function<bool()>& done) {
  while (!done()) std::this_thread::sleep_for(std::chrono::microseconds(100));
}

// Sets the soft and the hard limit of the running program alone, so the test itself can still open
// more sockets than the server may hold.
void allowFiles(const Program& program, rlim_t count) {
  const rlimit limit{count, count};
  prlimit(program.id, RLIMIT_NOFILE, &limit, nullptr);
}

class ServerTest : public testing::Test {
 protected:
  // None when there is no server.
  Value post(const std::string& path, const Map& fields, const Web::Fields& headers = {}) {
    // Makes a blocking call of the asynchronous Web::Post. The callback writes to a local
    // variable, so the method must not return before the reply has come.
    Web::Fields form;
    for (auto [name, value] : fields) form.emplace_back(name, value.text());
    std::optional<WebReply> reply;
    // The first character of the path is cut because the endpoint already ends in a slash.
    auto request = Web::Post(
        backend::Keys().endpoint() + path.substr(1), form, {}, [&](auto& came) { reply = came; },
        headers);
    // Replies are handed out by Web::Deliver, so it has to run on every turn; the comma leaves
    // has_value() as the result.
    await([&] { return Web::Deliver(), reply.has_value(); });
    return Json::ReadOrNone(reply->text());
  }
  Client::Post poster() {
    return [this](const std::string& path, const Map& fields) { return post(path, fields); };
  }
  // A server does not end for want of players until that file is closed.
  int holdAsAGame() {
    // The lock belongs to the open file, and closing the returned descriptor gives it up.
    // O_CLOEXEC matters: a program started later would otherwise inherit the descriptor and keep
    // the lock after the test has closed its own.
    const int game = open((folder.path / "playing").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    flock(game, LOCK_SH);
    return game;
  }

  // As a member of the base class it exists before the Program of VisitorTest and is destroyed
  // after it.
  DataFolder folder;
};

// A server that runs, and a player who has signed in there.
class VisitorTest : public ServerTest {
 protected:
  // The order counts: the keys are read once the program is ready, and the client needs the keys.
  VisitorTest() {
    program.awaitReady();
    ann.emplace(backend::Keys(), poster());
    ann->signIn("device-a");
  }
  // Each call asks for a new chat key, takes it from the user's row in the answer and wraps it in
  // the message that opens a channel.
  std::string helloToChannel() {
    const Value key = toldRow(ann->send("ChatKeyReset"), ann->user, "personal")["chat_key"];
    return Json::Write(Map{{"c", "auth"}, {"userId", ann->user}, {"key", key}});
  }

  Program program{folder.path};
  // Optional because it can only be made in the constructor's body, after the program is ready.
  std::optional<Client> ann;
};
}  // namespace

// Or turns would end early, here and on the devices.
TEST_F(ServerTest, FollowsACorrectedClockLittleByLittle) {
  // The application's one clock, which ReadClock corrects too; hence the test sets it wrong
  // through this reference.
  Clock& clock = Clock::App();
  clock.readSystem(true);
  const double right = clock.utc;
  for (double wrongBy : {3600, -3600}) {
    // One reading may take back less than half of the error: from an hour off, the clock must
    // still be within 1800 seconds of the wrong time.
    clock.utc = right + wrongBy;
    backend::World::ReadClock();
    EXPECT_NEAR(clock.utc, right + wrongBy, 1800);
  }
  // Zero stands for a clock without a time. There is nothing to approach slowly then, so one
  // reading has to bring it to the right time.
  clock.utc = 0;
  backend::World::ReadClock();
  EXPECT_NEAR(clock.utc, right, 1800) << "it was never set";
}

TEST_F(ServerTest, TheTablesReachAPhoneWhole) {  // packed on the way
  Program program(folder.path);
  program.awaitReady();
  // The header presents the request as one that a proxy passes on for another address, unlike the
  // plain requests of poster().
  auto asPhone = [&](const std::string& path, const Map& fields) {
    return post(path, fields, {{"X-Forwarded-For", "192.0.2.7"}});
  };
  EXPECT_GT(Client(backend::Keys(), asPhone).send("TypesGetCachable")["ins"].size(), 50u);
}

// Three lives of the server on one folder. In each, names with rising numbers are set until
// SIGKILL comes in between, and the next life must know at least the last name that was
// acknowledged.
TEST_F(ServerTest, ForgetsNothingWhenItIsKilled) {
  Map acknowledged;
  std::string address;
  std::optional<backend::Keys> keys;
  std::optional<Client> ann;
  for (int life = 0; life < 3; ++life) {
    Program program(folder.path);
    program.awaitReady();
    // Only the first life signs in. The later ones go on with the same keys and client, so the
    // session has to outlive the kill as well.
    if (!keys) {
      address = program.ready;
      keys.emplace();
      ann.emplace(*keys, poster());
      ann->signIn("device-a");
    }
    EXPECT_EQ(program.ready, address);  // where running clients look for it
    if (life) {
      std::string name(toldRow(ann->send("GetMe"), ann->user, "users")["name"].text());
      // Not equality: a name may have been stored although the kill cut off its answer, and then
      // the stored one is later than the acknowledged one.
      EXPECT_GE(name, acknowledged["name"].text());
    }

    int sent = 0;
    auto isAcknowledged = [&] {
      // The lives count from 1000000, 2000000 and 3000000. All numbers have seven digits, so
      // comparing the names as text orders them like numbers.
      const std::string name = "Name " + std::to_string(life * 1000000 + 1000000 + sent++);
      // Once the server is gone the code is no longer 1. That ends the loop below, and
      // acknowledged keeps the last name that was confirmed.
      if (ann->send("SetName", {{"name", name}, {"method", "2"}})["code"] != 1) return false;
      acknowledged.set("name", name);
      return true;
    };
    EXPECT_TRUE(isAcknowledged());  // however slow the disk is
    std::thread killer([&] {
      // The kill comes after 50, 80 and 110 milliseconds, so it meets the server at different
      // points of its work.
      std::this_thread::sleep_for(std::chrono::milliseconds(50 + 30 * life));
      program.end(SIGKILL);
    });
    while (isAcknowledged()) {
    }
    // The thread uses the program, so it has to end before the program goes out of scope.
    killer.join();
  }
}

#ifndef __SANITIZE_ADDRESS__  // which keeps what is freed
// Or a small machine could never start again once its rooms have taken their quarter of it.
TEST_F(ServerTest, StartsWithoutTheWholeJournalOfItsRoomsInMemory) {
  // The journal holds 64 events of a little over 1 MiB each, and the peak memory of the started
  // server must stay below 64 << 10 = 65536 kilobytes, less than the file itself.
  constexpr size_t megabytes = 64;
  std::ofstream journal(folder.path / "rooms");
  const std::string event = "[1,1,0,[1,1,\"" + std::string(1 << 20, 'x') + "\"]]\n";
  for (size_t i = 0; i < megabytes; ++i) journal << event;
  journal.close();
  Program program(folder.path);
  program.awaitReady();
  // Read word by word up to the label VmHWM, the peak of resident memory; the number after it is
  // in kilobytes. Without the label the value stays 0, which the first check catches.
  std::ifstream status("/proc/" + std::to_string(program.id) + "/status");
  std::string word;
  size_t most = 0;  // kilobytes
  while (word != "VmHWM:" && status >> word) continue;
  status >> most;
  EXPECT_GT(most, 0u);
  EXPECT_LT(most, megabytes << 10);
}
#endif

// Two players make 300 moves in each of four lives of the server, which is killed after the first
// three. In the end both must have heard all 1200 moves in the same order.
TEST_F(ServerTest, MatchesGoOnWhenItIsKilled) {
  struct Player {
    std::shared_ptr<RoomClient> room;
    std::vector<int> heard;
  } players[2];
  auto serve = [&] {
    for (Player& player : players) {
      // After a kill the client finds itself unconnected and connects again; the listener set in
      // seat() then takes it back to its room.
      if (!player.room->connected()) player.room->connect("us");
      player.room->service();
    }
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  };
  auto seat = [&](Player& player, const std::string& device) {
    const backend::Keys keys;
    Client account(keys, poster());
    account.signIn(device);
    player.room = RoomClient::Make({"ws" + keys.endpoint().substr(4) + "rooms", "", "",
                                    std::to_string(account.user), account.token});
    player.room->onEvent.listen(nullptr, [&player](const RoomEvent& event) {
      if (event.code == 1) player.heard.push_back(*event.data.as<int>());
    });
    // Every connection runs through here: the answer to Authenticate leads to creating the room
    // the first time and to rejoining it later. The flag lives in the mutable lambda, one for each
    // player, and std::exchange lets it be true just once.
    player.room->onOperationResponse.listen(nullptr, [&player, isNew = true](int operation,
                                                                             int code) mutable {
      // The server was killed before it could answer. That is expected here, and serve() connects
      // again.
      if (code == RoomReturn::NoAnswer) return;
      EXPECT_EQ(code, RoomReturn::Ok);
      // Any other answer means that the player is in the room, which sends its events from the
      // beginning; without clearing, the earlier moves would be counted twice.
      if (operation != RoomOperation::Authenticate)
        return player.heard.clear();  // all of it comes now
      std::exchange(isNew, false) ? player.room->createRoom("room", {.emptyLife = 300000}, "", true)
                                  : player.room->rejoinRoom("room");
    });
  };

  int moves = 0;
  for (int life = 0; life < 4; ++life) {
    Program program(folder.path);
    program.awaitReady();
    for (int i = 0; !life && i < 2; ++i) seat(players[i], "device-" + std::to_string(i));
    // The count goes on across the lives. serve() is the loop's step, so it also runs after the
    // continue below, while a player is still on the way back to the room.
    for (const int end = moves + 300; moves < end; serve()) {
      // The players take turns: even moves belong to the first, odd ones to the second.
      RoomClient& mover = *players[moves % 2].room;
      if (!mover.currentRoom()) continue;
      mover.raiseEvent(1, moves, RoomClient::Receivers::All);
      // A move counts once it is raised, not once it is heard, so those under way at the moment of
      // the kill have to arrive as well.
      ++moves;
    }
    if (life < 3) program.end(SIGKILL);
    // Only the last life waits until both have heard everything.
    while (life == 3 &&
           (players[0].heard.size() < size_t(moves) || players[1].heard.size() < size_t(moves)))
      serve();
  }
  EXPECT_EQ(players[0].heard, players[1].heard);
  // Moves of different players may reach the server in another order than they were made. Sorted,
  // they must be 0, 1, 2 and so on; a lost or doubled one would shift those after it.
  std::ranges::sort(players[0].heard);
  for (int move = 0; move < moves; ++move) EXPECT_EQ(players[0].heard[size_t(move)], move);
}

// Two programs start on one folder. Both must name the same address, and the one that is not
// needed ends by itself with status 0.
TEST_F(ServerTest, StartsOncePerFolderAndStopsWhenAsked) {
  Program programs[] = {Program(folder.path), Program(folder.path)};  // at the same time
  for (Program& program : programs) program.awaitReady();
  EXPECT_TRUE(programs[0].ready.starts_with("ready http://127.0.0.1:"));
  EXPECT_EQ(programs[0].ready, programs[1].ready);
  auto access = std::filesystem::status(folder.path / "server.json").permissions();
  EXPECT_EQ(access, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);

  int status = 0;
  // Waits for whichever child ends first, since it is open which of the two becomes the server.
  pid_t superfluous = waitpid(-1, &status, 0);
  EXPECT_EQ(status, 0);
  for (Program& program : programs) {
    // This process has already been waited for and its number may be given to another, so it is
    // cleared before end() could send it a signal.
    if (program.id == superfluous) program.id = 0;
    EXPECT_EQ(program.end(SIGTERM), 0);
  }
}

TEST_F(ServerTest, TakesThePlaceOfAnOlderOne) {
  Program older(folder.path);
  older.awaitReady();
  // The stream is a temporary that closes at the end of the statement, so the file is complete
  // before the newer program starts.
  std::ofstream(folder.path / "lock")
      << backend::Keys().endpoint();  // as one wrote it that did not tell its age
  Program newer(folder.path);
  newer.awaitReady();
  EXPECT_EQ(newer.ready, older.ready);
  EXPECT_TRUE(newer.runs());
  // The status is looked at only after the older one is known to have ended.
  await([&] { return !older.runs(); });
  EXPECT_EQ(older.status, 0);
}

// The lock is taken before the program starts and holds it for 2.5 seconds in spite of --idle 1.
// Closing the file must then let it end.
TEST_F(ServerTest, StaysAsLongAsAGameRuns) {
  const int game = holdAsAGame();
  Program program("backend", {"--data", folder.path, "--idle", "1"});
  program.awaitReady();
  std::this_thread::sleep_for(std::chrono::milliseconds(2500));
  EXPECT_TRUE(program.runs());
  close(game);
  await([&] { return !program.runs(); });
}

// What the server answers there until it closes, or "" when nobody listens.
static std::string answerTo(const boost::asio::ip::address& where, const std::string& requests) {
  boost::asio::io_context context;
  boost::asio::ip::tcp::socket socket(context);
  boost::system::error_code error;
  if (socket.connect({where, uint16_t(backend::Keys().lastPort())}, error)) return "";
  boost::asio::write(socket, boost::asio::buffer(requests));
  std::string answer;
  // Reads until the server closes the line, so the last request has to ask for "Connection: close"
  // or this waits on. The end of the stream arrives as an error, which is expected and not looked
  // at.
  boost::asio::read(socket, boost::asio::dynamic_buffer(answer), error);
  return answer;
}

// Each extra header must bring its own line end, because the blank line that ends the request
// follows directly.
static std::string httpGet(const boost::asio::ip::address& where, const std::string& path,
                           const std::string& headers = "") {
  return answerTo(where, "GET " + path + " HTTP/1.1\r\nConnection: close\r\n" + headers + "\r\n");
}

// As whoever watches over a site asks. A body would be taken for the next answer.
TEST_F(ServerTest, AnswersHeadLikeGetWithoutTheBody) {
  const auto here = boost::asio::ip::address(boost::asio::ip::address_v4::loopback());
  Files::Write(folder.path / "page/index.html", "the game");
  Program program("backend", {"--data", folder.path, "--page", folder.path / "page"});
  program.awaitReady();
  for (const std::string path : {"/", "/pages/help.html", "/nothing"}) {
    const std::string whole = httpGet(here, path), last = "Connection: close\r\n";
    std::string head = whole.substr(0, whole.find("\r\n\r\n") + 4);
    // The HEAD request does not ask to close, so its answer lacks that line; the rest of the head
    // must be the same as for GET.
    head.erase(head.find(last), last.size());
    // Both requests go over one line in one piece. If HEAD sent a body, it would stand between the
    // two heads and the texts would differ.
    EXPECT_EQ(answerTo(here, "HEAD " + path + " HTTP/1.1\r\n\r\nGET " + path + " HTTP/1.1\r\n" +
                                 last + "\r\n"),
              head + whole);
  }
}

// The file "phones" names the folder of the page, and a shared lock on it is the request to serve
// that page. The test follows both changes: from 404 to the page once the lock is held, and back
// after it is released.
TEST_F(ServerTest, LetsTheHomeNetworkInOnlyWhileItIsAskedTo) {
  const auto here = boost::asio::ip::address(boost::asio::ip::address_v4::loopback());
  Files::Write(folder.path / "page/index.html", "the game");
  Files::Write(folder.path / "page/kept/1234.wasm", "its code");
  Files::Write(folder.path / "page/kept/1234.wasm.gz", "packed");
  Program program(folder.path);
  program.awaitReady();
  EXPECT_TRUE(httpGet(here, "/").starts_with("HTTP/1.1 404"));

  Files::Write(folder.path / "phones", (folder.path / "page").string());
  const int phones = open((folder.path / "phones").c_str(), O_RDONLY | O_CLOEXEC);
  flock(phones, LOCK_SH);
  // The server notices the lock in its own time, so the page is asked for again and again.
  await([&] { return httpGet(here, "/").ends_with("the game"); });
  // To a client that takes gzip the neighbour ending in .gz is sent, here the body "packed", but
  // with the type of the file that was asked for.
  const std::string code = httpGet(here, "/kept/1234.wasm", "Accept-Encoding: gzip, deflate\r\n");
  for (const char* part : {"Content-Encoding: gzip", "immutable", "application/wasm",
                           "frame-ancestors 'none'", "\r\npacked"})
    EXPECT_NE(code.find(part), std::string::npos) << part << " in " << code;
  // The paths are sent exactly as written, so the dots reach the server. Refused are ways out of
  // the folder, the folder "kept" itself, files of the data folder, and even an existing file when
  // it is spelled with a detour.
  for (const char* path : {"/../players.db", "/kept/../../players.db", "//players.db", "/kept",
                           "/players.db", "/lock", "/./kept/1234.wasm"})
    EXPECT_TRUE(httpGet(here, path).starts_with("HTTP/1.1 404")) << path;

  const auto own = backend::homeAddress();  // a machine without a network has none
  if (own) await([&] { return httpGet(*own, "/").ends_with("the game"); });
  close(phones);
  await([&] { return httpGet(here, "/").starts_with("HTTP/1.1 404"); });
  // On the home address nobody may listen any more, which httpGet shows as an empty answer,
  // whereas the local address goes on answering with 404.
  if (own) await([&] { return httpGet(*own, "/").empty(); });
}

// Or an open page on a phone would keep the server from ending.
TEST_F(ServerTest, WhoCameFromTheHomeNetworkGoesWhenItIsShutOut) {
  const auto home = boost::asio::ip::make_address_v4("127.0.0.2");
  backend::Server server(0, 0);
  backend::Services services(server.address());
  // Atomic, since the server's thread reads it while the test changes it.
  std::atomic<bool> isOpen = true;
  auto serveHome = [&] { server.openToHome(isOpen ? std::optional(home) : std::nullopt); };
  // The test only turns the flag; opening and shutting happens as a regular task of the server,
  // which here is the only one.
  services.regulars = {{0.01, serveHome}};
  std::thread running([&] { server.run(services); });

  const auto port = uint16_t(backend::Keys().lastPort());
  boost::asio::io_context context;
  boost::beast::websocket::stream<boost::asio::ip::tcp::socket> chat(context);
  boost::asio::ip::tcp::socket page(context), here(context);
  for (auto* guest : {&chat.next_layer(), &page}) {
    boost::system::error_code notYet;
    // The address is not open before the task has run for the first time, so connecting is tried
    // until it succeeds.
    await([&] { return !guest->connect({home, port}, notYet); });
  }
  here.connect({boost::asio::ip::address_v4::loopback(), port});
  chat.handshake("127.0.0.2", "/socket");
  isOpen = false;
  char byte;
  // A result of 0 means that the other side closed the line. The call blocks until then, for the
  // websocket as for the guest who has asked nothing yet.
  for (auto* guest : {&chat.next_layer(), &page})
    EXPECT_EQ(recv(guest->native_handle(), &byte, 1, 0), 0);
  // Without waiting, -1 says that the line is open and nothing has come; a closed one would give
  // 0.
  EXPECT_EQ(recv(here.native_handle(), &byte, 1, MSG_DONTWAIT), -1) << "still welcome";
  server.stop();
  running.join();
}

// A proxy adds whom it asks for at the end; what stands before that anybody may have written.
TEST_F(ServerTest, LimitsHoldForEachAddressBehindAProxy) {
  Program program(folder.path);
  program.awaitReady();
  const backend::Keys keys;
  int devices = 0;
  // Each call signs in as a device not used before, so what runs out can only be the limit of the
  // address.
  auto isLetIn = [&](const std::string& address) {
    auto asProxy = [&](const std::string& path, const Map& fields) {
      return post(path, fields, {{"X-Forwarded-For", address}});
    };
    return Client(keys, asProxy).signIn("device " + std::to_string(++devices))["code"] == 1;
  };
  // In the first round the front part changes and the last address stays the same; in the second,
  // 2001:db8::0 to 2001:db8::109 differ only in their last group. Both times the 110 attempts must
  // count as one visitor: at least 100 get in, but not all.
  for (const auto& [before, after] :
       {std::pair("198.51.100.", ", 192.0.2.7"), {"2001:db8::", ""}}) {
    int letIn = 0;
    for (int i = 0; i < 110; ++i) letIn += isLetIn(before + std::to_string(i) + after);
    EXPECT_GE(letIn, 100) << before;
    EXPECT_LT(letIn, 110) << before;
  }
  // A different address at the end is another visitor, although the one that has used up its limit
  // stands in front.
  EXPECT_TRUE(isLetIn("192.0.2.7, 192.0.2.8"));
  // Differs from the crowd already in the fourth group, so it is another network and has its own
  // limit.
  EXPECT_TRUE(isLetIn("2001:db8:0:1::1"));
}

// Each --portal adds a source to frame-ancestors. X-Frame-Options must be gone then, as it cannot
// name such a list of sites.
TEST_F(ServerTest, ItsPageIsShownInsideThoseOfItsPortalsAlone) {
  Files::Write(folder.path / "page/index.html", "the game");
  const auto here = boost::asio::ip::address(boost::asio::ip::address_v4::loopback());
  Program program("backend",
                  {"--data", folder.path, "--page", folder.path / "page", "--portal",
                   "https://portal.example", "--portal", "https://*.other.example:8443"});
  program.awaitReady();
  await([&] { return httpGet(here, "/").ends_with("the game"); });
  const std::string page = httpGet(here, "/");
  EXPECT_NE(page.find("frame-ancestors https://portal.example https://*.other.example:8443\r\n"),
            std::string::npos);
  EXPECT_EQ(page.find("X-Frame-Options"), std::string::npos);
  // The semicolon would end the directive and let the value add one of its own to the policy, so
  // the program has to end instead of serving.
  Program odd("backend",
              {"--data", folder.path / "odd", "--portal", "https://portal.example; script-src *"});
  await([&] { return !odd.runs(); });
}

// Two crowds from one address take up connections: 40 that announce a large upload and send two
// bytes of it, then 300 that say nothing, as many as the server may have files open. Each time a
// player must still be able to sign in.
TEST_F(ServerTest, ShowsOutThoseWhoOnlyTakeUpRoom) {
  Program program(folder.path);
  program.awaitReady();
  // Lowered only after the start, so that it bears on the connections and not on starting.
  allowFiles(program, 300);
  backend::Keys keys;
  using boost::asio::ip::tcp;
  const std::string upload = "POST /index.php HTTP/1.1\r\nContent-Length: 4000000\r\n";
  const std::pair<std::string, int> crowds[] = {{upload + "\r\nc=", 40}, {"", 300}};
  boost::asio::io_context context;
  tcp::socket other(context);  // by itself, and slow
  other.connect({boost::asio::ip::address_v4::loopback(), uint16_t(keys.lastPort())});
  // Its forwarded address sets this upload apart from the crowd, so it must not be closed along
  // with them.
  boost::asio::write(other, boost::asio::buffer(upload + "X-Forwarded-For: 192.0.2.8\r\n\r\nc="));
  for (const auto& [beginning, count] : crowds) {
    std::vector<tcp::socket> crowd;
    for (int i = 0; i < count; ++i) {
      crowd.emplace_back(context).connect(
          {boost::asio::ip::address_v4::loopback(), uint16_t(keys.lastPort())});
      boost::asio::write(crowd.back(), boost::asio::buffer(beginning));
    }
    // Besides being a check, this round trip gives the server time to act before the sockets are
    // looked at without waiting.
    EXPECT_EQ(Client(keys, poster()).signIn("device-a")["code"], 1);
    char byte;
    // The one who came first has to go, and the latest stays.
    EXPECT_EQ(recv(crowd.front().native_handle(), &byte, 1, MSG_DONTWAIT), 0) << "closed";
    EXPECT_EQ(recv(crowd.back().native_handle(), &byte, 1, MSG_DONTWAIT), -1) << "still waited for";
    if (!beginning.empty()) {
      EXPECT_EQ(recv(other.native_handle(), &byte, 1, MSG_DONTWAIT), -1) << "he takes no room";
    }
  }
}

// 260 strangers earn a goodbye and do not answer it. With at most 300 files the server must not
// keep their lines until they do, so the first has to be closed by the end.
TEST_F(ServerTest, DoesNotWaitForEveryGoodbye) {
  Program program(folder.path);
  program.awaitReady();
  allowFiles(program, 300);
  backend::Keys keys;
  boost::asio::io_context context;
  std::deque<boost::beast::websocket::stream<boost::asio::ip::tcp::socket>> crowd;
  char goodbye[4];
  for (int i = 0; i < 260; ++i) {
    auto& socket = crowd.emplace_back(context);
    socket.next_layer().connect(
        {boost::asio::ip::address_v4::loopback(), uint16_t(keys.lastPort())});
    socket.handshake("127.0.0.1", "/rooms");
    socket.write(boost::asio::buffer("nonsense"));
    // Waits for the four bytes of a close frame, two of header and two of code. They are taken
    // past the websocket stream, which would otherwise answer them.
    recv(socket.next_layer().native_handle(), goodbye, sizeof goodbye, MSG_WAITALL);
  }
  EXPECT_EQ(recv(crowd.front().next_layer().native_handle(), goodbye, 1, MSG_DONTWAIT), 0)
      << "closed";
}

// He says something for which he has to go, and goes on at once. Some stay on the line and answer
// nothing.
TEST_F(ServerTest, OutlivesAndForgetsRudeStrangers) {
  // Keeps the server from ending in a pause between the strangers, until all have been there.
  const int game = holdAsAGame();
  Program program("backend", {"--data", folder.path, "--idle", "1"});
  program.awaitReady();
  const backend::Keys keys;
  // The zero bytes are added as strings of a given length, because a literal would end at the
  // first of them. Being zero, the mask leaves the bytes after it as they are.
  const std::string nonsense = "\x81\x82" + std::string(4, '\0') + "{}",
                    none = std::string(4, '\0');
  const std::string parts =
      "\x01\x81" + none + "x" + std::string("\0\x81", 2) + none + "x\x81\x80" + none;
  // The byte FF does not occur in UTF-8, so this is no valid text. One of the cases below sends
  // only its first 500 bytes and so breaks off in the middle.
  const std::string noText = "\x81\xFE\x03\xE8" + none + std::string(1000, '\xFF');
  boost::asio::io_context context;
  std::deque<boost::beast::websocket::stream<boost::asio::ip::tcp::socket>> staying;
  for (const char* path : {"/socket", "/rooms"}) {
    for (const std::string& behind : {parts, noText, noText.substr(0, 500)}) {
      for (int i = 0; i < 50; ++i) {
        boost::beast::websocket::stream<boost::asio::ip::tcp::socket> socket(context);
        socket.next_layer().connect(
            {boost::asio::ip::address_v4::loopback(), uint16_t(keys.lastPort())});
        socket.handshake("127.0.0.1", path);
        // Written in one piece and past the websocket stream, so that the rest is already there
        // when the server decides to end the conversation.
        boost::asio::write(socket.next_layer(), boost::asio::buffer(nonsense + behind));
        // Of the 300 strangers every second one stays connected; the others hang up at the end of
        // the turn.
        if (i % 2) staying.push_back(std::move(socket));
      }
    }
  }
  close(game);
  // The 150 lines that are still open on this side must not count as somebody being there.
  await([&] { return !program.runs(); });  // since nobody is there any more
  EXPECT_EQ(program.status, 0);
}

// It would be kept as long as the line is open.
TEST_F(ServerTest, NobodyBringsABodyToAWebsocket) {
  Program program(folder.path);
  program.awaitReady();
  // Lacks the blank line at its end, which each of the two cases adds, the second after announcing
  // a body of one byte.
  const std::string upgrade =
      "GET /rooms HTTP/1.1\r\nHost: h\r\nUpgrade: websocket\r\nConnection: upgrade\r\n"
      "Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\nSec-WebSocket-Version: 13\r\n";
  for (const auto& [body, isLetIn] :
       {std::pair("\r\n", true), {"Content-Length: 1\r\n\r\nx", false}}) {
    boost::asio::io_context context;
    boost::asio::ip::tcp::socket socket(context);
    socket.connect({boost::asio::ip::address_v4::loopback(), uint16_t(backend::Keys().lastPort())});
    boost::asio::write(socket, boost::asio::buffer(upgrade + body));
    char byte;
    // A first byte means that the server answers. In the other case it has to close the line
    // without a word.
    EXPECT_EQ(recv(socket.native_handle(), &byte, 1, 0) == 1, isLetIn);
  }
}

// A slow phone gets what waits for it, although others let more and more wait for them.
TEST_F(ServerTest, KeepsSoMuchForThoseWhoDoNotRead) {
  // Answers any message with 1.9 million bytes, so that a client that does not read leaves that
  // much waiting in the server.
  struct Talker : backend::SocketService {
    void received(backend::Socket& socket, std::string_view) override {
      socket.send(std::string(1900000, 'x'));
    }
    void closed(backend::Socket&) override {}
    void showOut(int64_t) override {}
  } talker;
  backend::Server server(0, 0);
  backend::Services services(server.address());
  services.sockets = {{"/", &talker}};
  services.regulars.clear();
  std::thread running([&] { server.run(services); });
  boost::asio::io_context context;
  using Line = boost::beast::websocket::stream<boost::asio::ip::tcp::socket>;
  // Returns a line that has asked and not read yet. The decorator puts the address into the
  // handshake, by which the server tells the visitors apart.
  auto ask = [&](const std::string& address) {
    Line line(context);
    line.next_layer().connect(
        {boost::asio::ip::address_v4::loopback(), uint16_t(backend::Keys().lastPort())});
    line.set_option(boost::beast::websocket::stream_base::decorator(
        [&](auto& request) { request.set("X-Forwarded-For", address); }));
    line.handshake("127.0.0.1", "/");
    line.write(boost::asio::buffer("?"));
    return line;
  };
  Line phone = ask("192.0.2.8");
  std::deque<Line> others;
  // Together these let about 152 million bytes wait under a single address, while the phone has an
  // address to itself.
  for (int i = 0; i < 80; ++i) others.push_back(ask("192.0.2.7"));
  boost::beast::flat_buffer buffer;
  EXPECT_EQ(phone.read(buffer), 1900000u);
  // Among the others the latest still gets its answer and the first has been given up, so room is
  // made at the cost of the address that takes the most.
  EXPECT_EQ(others.back().read(buffer), 1900000u);
  boost::beast::error_code gone;
  others.front().read(buffer, gone);
  EXPECT_TRUE(gone);
  server.stop();
  running.join();
}

// Signs in to the channel and then sends messages that come back, without reading one. The echoes
// pile up until the server closes the line, which shows here as a failed write.
TEST_F(VisitorTest, DropsASocketThatDoesNotRead) {
  boost::asio::io_context context;
  boost::beast::websocket::stream<boost::asio::ip::tcp::socket> socket(context);
  socket.next_layer().connect(
      {boost::asio::ip::address_v4::loopback(), uint16_t(backend::Keys().lastPort())});
  socket.handshake("127.0.0.1", "/socket");
  socket.write(boost::asio::buffer(helloToChannel()));

  const std::string echoed = Json::Write(Map{{"c", "p2p"}, {"seq", std::string(60000, '7')}});
  boost::system::error_code dropped;
  for (int i = 0; i < 900 && !dropped; ++i) {  // about a hundred fill all buffers
    socket.write(boost::asio::buffer(echoed), dropped);
    // The server ignores what comes faster.
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
  }
  EXPECT_TRUE(dropped);
}

// It would be the system's, of which all connections together have little.
TEST_F(VisitorTest, TakesNoMemoryForWhatNobodyFetches) {
  using boost::asio::ip::tcp;
  boost::asio::io_context context;
  tcp::socket socket(context, tcp::v4());
  // Set before connecting, because the size of the window is settled then. A small buffer here
  // leaves the rest of the track on the server's side.
  socket.set_option(tcp::socket::receive_buffer_size(4096));
  socket.connect({boost::asio::ip::address_v4::loopback(), uint16_t(backend::Keys().lastPort())});
  const std::string track = "GET /music/lamplight.ogg HTTP/1.1\r\nHost: h\r\n\r\n";  // 1 MB
  boost::asio::write(socket, boost::asio::buffer(track));
  char byte;
  // Waits until the answer has begun, but leaves the byte in place so that it is counted below.
  EXPECT_EQ(recv(socket.native_handle(), &byte, 1, MSG_PEEK), 1);
  EXPECT_EQ(ann->send("GetMe")["code"], 1);  // by now it has sent what fits
  // A killed program can send nothing more, so what still arrives is what the system had already
  // taken over from it. That must be less than half of the track.
  program.end(SIGKILL);
  std::string came;
  boost::system::error_code ended;
  boost::asio::read(socket, boost::asio::dynamic_buffer(came), ended);
  EXPECT_LT(came.size(), 500000u);
}

TEST_F(VisitorTest, SpeaksOverAWebsocket) {
  WebSocket socket(backend::Keys().socket());
  std::optional<SocketEvent> event;
  // Takes at most one event and keeps it outside, so that the checks after await() can look at it.
  auto next = [&] { return (event = socket.next()).has_value(); };
  await(next);
  ASSERT_EQ(event->kind, SocketEvent::Kind::Opened);
  socket.send(helloToChannel());
  await(next);
  ASSERT_EQ(event->kind, SocketEvent::Kind::Text);
  EXPECT_EQ(Json::Read(event->bytes).value()["c"], "roomJoined");

  socket.send(std::string(100000, ' '));  // too long for a message
  // Other events may come before the end and are passed over.
  await([&] { return next() && event->kind == SocketEvent::Kind::Closed; });
  // Only the one line was closed; the server still serves the player.
  EXPECT_EQ(ann->send("GetMe")["code"], 1);
}

// The first visit fills the room with 249 events of 4000 letters, about a million bytes. The
// second finds the room again and must receive all of them.
TEST_F(VisitorTest, GivesAFullRoomBackInOneMessage) {
  std::string address = "ws" + backend::Keys().endpoint().substr(4) + "rooms";
  auto client = RoomClient::Make({address, "", "", std::to_string(ann->user), ann->token});
  int answers = 0, events = 0;
  client->onOperationResponse.listen(nullptr, [&](int, int code) {
    EXPECT_EQ(code, RoomReturn::Ok);
    ++answers;
  });
  client->onEvent.listen(nullptr, [&](const RoomEvent&) { ++events; });
  auto serveUntil = [&](auto done) {
    // Also ends when the line is lost, so that the checks fail instead of the test waiting on.
    await([&] { return client->service(), done() || !client->connected(); });
  };

  for (int visit = 0; visit < 2; ++visit) {
    answers = events = 0;
    client->connect("us");
    // The first answer is the one to signing in, the second the one to entering the room.
    serveUntil([&] { return answers == 1; });
    client->createRoom("room", {.mostMembers = 1, .emptyLife = 300000}, "", true);
    serveUntil([&] { return answers == 2; });
    for (int i = 0; !visit && i < 249; ++i)
      client->raiseEvent(1, std::string(4000, 'x'), RoomClient::Receivers::All);
    if (!visit) serveUntil([&] { return events == 249; });
    // The second visit does not wait for events, so all must have come by the time the room's
    // answer has been served.
    EXPECT_EQ(events, 249);
    client->disconnect();
    client->service();
  }
}
