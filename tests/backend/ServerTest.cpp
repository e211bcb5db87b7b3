/*
 * Runs the real backend as a child process and talks to it over HTTP and a websocket. Program
 * starts it, waits for the line that says it is ready and ends it by signal; the fixture supplies
 * the data folder and a curl function through which Client posts. A Client needs the server's
 * keys, so the tests make both only after awaitReady(). The tests cover sudden death, two starts
 * on one folder, and the socket.
 */
#include <curl/curl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/websocket.hpp>
#include <thread>

#include "engine/values/Json.h"
#include "tests/backend/Client.h"

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using asio::ip::tcp;

namespace {
// The real program on a data folder.
class Program {
 public:
  explicit Program(const std::filesystem::path& data) {
    // The backend is expected in the directory of the running test, wherever that was started
    // from.
    auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "backend";
    int output[2];
    if (pipe(output)) throw std::runtime_error("No pipe");
    id = fork();
    if (!id) {
      dup2(output[1], STDOUT_FILENO);
      close(output[0]);
      execl(program.c_str(), program.c_str(), "--data", data.c_str(), nullptr);
      // Reached only if execl() fails. _exit() leaves without running the exit handlers that the
      // child copied from the test process.
      _exit(127);
    }
    // The parent has to give up its writing end, or awaitReady() would hang instead of seeing the
    // end of the output if the child died early.
    close(output[1]);
    _output = output[0];
  }
  Program(const Program&) = delete;
  ~Program() {
    end(SIGKILL);
    close(_output);
  }

  void awaitReady() {
    // Stops at the newline, which is not kept, or when the output ends, so ready can be empty or
    // cut short.
    for (char c; read(_output, &c, 1) == 1 && c != '\n';) ready += c;
  }

  int end(int signal) {
    int status = 0;
    if (!id) return status;
    kill(id, signal);
    // Zeroing the id makes a later call, such as the destructor's, return 0 and leave alone a
    // number that the system may have given to another process. The result is the raw wait status:
    // 0 for a normal exit with code 0, 9 for death by SIGKILL.
    waitpid(std::exchange(id, 0), &status, 0);
    return status;
  }

  pid_t id = 0;
  std::string ready;

 private:
  int _output = -1;
};

class ServerTest : public testing::Test {
 protected:
  // As the client does: one form, one answer; none when there is no server.
  Value post(const std::string& path, const Map& fields) {
    CURL* request = curl_easy_init();
    std::string body, answer;
    for (auto [name, value] : fields) {
      char* escaped = curl_easy_escape(request, value.text().data(), int(value.text().size()));
      body += std::string(name) + "=" + escaped + "&";
      curl_free(escaped);
    }
    // The leading slash of the path is dropped before it is joined to the endpoint.
    std::string address = backend::Keys().endpoint() + path.substr(1);
    curl_easy_setopt(request, CURLOPT_URL, address.c_str());
    curl_easy_setopt(request, CURLOPT_POSTFIELDS, body.c_str());
    curl_easy_setopt(request, CURLOPT_WRITEDATA, &answer);
    // The plus turns the lambda into a plain function pointer, which a variadic C function needs.
    // Returning less than the bytes received would make curl abort the transfer.
    curl_easy_setopt(
        request, CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t one, size_t count, std::string* answer) {
          answer->append(bytes, count);
          return one * count;
        });
    curl_easy_perform(request);
    curl_easy_cleanup(request);
    // What cannot be read as JSON becomes an empty Value, whose "code" is not 1; the killing test
    // ends its loop on that.
    return Json::Read(answer).value_or(Value());
  }
  Client::Post poster() {
    return [this](const std::string& path, const Map& fields) { return post(path, fields); };
  }

  DataFolder folder;
};
}  // namespace

TEST_F(ServerTest, ForgetsNothingWhenItIsKilled) {
  Map acknowledged;
  std::string address;
  std::optional<backend::Keys> keys;
  std::optional<Client> ann;
  for (int life = 0; life < 3; ++life) {
    Program program(folder.path);
    program.awaitReady();
    // Keys and sign-in come from the first life alone, so the later ones also show that both
    // outlast a kill.
    if (!keys) {
      address = program.ready;
      keys.emplace();
      ann.emplace(*keys, poster());
      ann->signIn("device-a");
    }
    EXPECT_EQ(program.ready, address);  // where running clients look for it
    if (life) {
      std::string name(toldRow(ann->send("GetMe"), ann->user, "users")["name"].text());
      // Not equality: the server may have stored one more name whose answer was lost in the kill.
      // Comparing text works because the numbers have seven digits and grow, from 1000000 in the
      // first life and 2000000 in the second.
      EXPECT_GE(name, acknowledged["name"].text());
    }

    // Strikes after 50, 80 and 110 milliseconds, while names are being sent.
    std::thread killer([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50 + 30 * life));
      program.end(SIGKILL);
    });
    for (int i = 0;; ++i) {
      std::string name = "Name " + std::to_string(life * 1000000 + 1000000 + i);
      if (ann->send("SetName", {{"name", name}, {"method", "2"}})["code"] != 1) break;
      acknowledged.set("name", name);
    }
    // The thread uses program, so it must be done before program goes out of scope.
    killer.join();
    EXPECT_FALSE(acknowledged.empty());
  }
}

TEST_F(ServerTest, StartsOncePerFolderAndStopsWhenAsked) {
  Program programs[] = {Program(folder.path), Program(folder.path)};  // at the same time
  for (Program& program : programs) program.awaitReady();
  EXPECT_TRUE(programs[0].ready.starts_with("ready http://127.0.0.1:"));
  EXPECT_EQ(programs[0].ready, programs[1].ready);
  auto access = std::filesystem::status(folder.path / "server.json").permissions();
  EXPECT_EQ(access, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);

  int status = 0;
  // One of the two has to leave by itself with code 0, and either may be the one. Its id is
  // cleared below because it has been reaped here.
  pid_t superfluous = waitpid(-1, &status, 0);
  EXPECT_EQ(status, 0);
  for (Program& program : programs) {
    if (program.id == superfluous) program.id = 0;
    // A status of 0 means that the server handled the signal and exited; had the signal killed it,
    // the status would be 15.
    EXPECT_EQ(program.end(SIGTERM), 0);
  }
}

TEST_F(ServerTest, SpeaksOverAWebsocket) {
  Program program(folder.path);
  program.awaitReady();
  backend::Keys keys;
  Client ann(keys, poster());
  ann.signIn("device-a");
  Value personal = toldRow(ann.send("ChatKeyReset"), ann.user, "personal");

  asio::io_context io;
  websocket::stream<tcp::socket> socket(io);
  socket.next_layer().connect({asio::ip::address_v4::loopback(), static_cast<unsigned short>(keys.lastPort())});
  socket.handshake("127.0.0.1", "/socket");
  socket.binary(true);
  // The first message proves who is speaking, with the key that came over HTTP.
  Map hello{{"c", "auth"}, {"userId", std::to_string(ann.user)}, {"key", personal["chat_key"]}};
  socket.write(asio::buffer(Json::Write(hello)));
  beast::flat_buffer buffer;
  socket.read(buffer);
  EXPECT_TRUE(socket.got_text());
  EXPECT_EQ(Json::Read(beast::buffers_to_string(buffer.data())).value()["c"], "roomJoined");

  boost::system::error_code error;
  // With an error argument these calls report instead of throwing. The write may still succeed;
  // the read has to fail.
  socket.write(asio::buffer(std::string(100000, ' ')), error);
  buffer.clear();
  socket.read(buffer, error);
  EXPECT_TRUE(error);  // too long a message ends the connection
  EXPECT_EQ(ann.send("GetMe")["code"], 1);
}
