/*
 * Sends requests to a server in this process that answers each path with prepared raw bytes, so
 * broken and hostile answers can be written out exactly. Callbacks run only inside `Web::Deliver`,
 * which `wait` calls over and over until the request has finished. The server's handler shares
 * `answers`, `received` and `receivedCount` with the test, guarded by `receiving`.
 */
#include "engine/net/Web.h"

#include <gtest/gtest.h>

#include <boost/asio/write.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http.hpp>

#include "base/Digest.h"
#include "base/Files.h"
#include "support/LocalServer.h"
#include "support/Stage.h"

namespace http = boost::beast::http;

// Answers each path with the bytes given for it; "" stays silent.
struct WebTest : testing::Test {
  Stage stage;
  std::map<std::string, std::string> answers;
  http::request<http::string_body> received;  // the last one
  int receivedCount = 0;
  std::mutex receiving;
  // Declared last, so the server is built after the fields its handler uses and destroyed before
  // them.
  LocalServer server{[this](LocalServer::Socket& socket) {
    boost::beast::flat_buffer buffer;
    // One connection may carry several requests; the loop ends when reading throws because the
    // client has gone.
    while (true) {
      http::request<http::string_body> request;
      http::read(socket, buffer, request);
      std::string answer;
      {
        std::lock_guard hold(receiving);
        // An unknown path gets an empty entry and thus silence.
        answer = answers[std::string(request.target())];
        received = request;
        ++receivedCount;
      }
      if (!answer.empty()) boost::asio::write(socket, boost::asio::buffer(answer));
      // Returning ends the connection, here with less than was promised or with no answer at all.
      if (request.target() == "/broken") return;
    }
  }};

  static std::string page(const std::string& status, const std::string& body,
                          const std::string& headers = "") {
    return "HTTP/1.1 " + status + "\r\n" + headers +
           "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  }

  static void wait(const Web::Request& request) {
    waitUntil([&] {
      Web::Deliver();
      return request->finished();
    });
  }

  static WebReply get(const std::string& address) {
    WebReply reply;
    // Remains in the reply if the callback is not called, so a failing test says why.
    reply.error = "no callback";
    auto request = Web::Get(address, [&](const WebReply& r) { reply = r; });
    // Even a file that could be read at once is not delivered inside `Get`.
    EXPECT_FALSE(request->finished());
    wait(request);
    return reply;
  }
};

TEST_F(WebTest, Gets) {
  answers["/page"] = page("200 OK", "hello");
  answers["/zipped"] = page("200 OK", Digest::Gzip("packed"), "Content-Encoding: gzip\r\n");
  // The redirect is followed: the caller sees status 200 and the text of the page it leads to.
  answers["/moved"] = page("302 Found", "", "Location: /page\r\n");
  for (auto [path, text] : std::map<std::string, std::string>{
           {"/page", "hello"}, {"/zipped", "packed"}, {"/moved", "hello"}}) {
    WebReply reply = get(server.address("http", path));
    EXPECT_TRUE(reply.ok) << reply.error;
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply.text(), text);
  }
  Files::Write(Files::Data() / "note", "from a file");
  EXPECT_EQ(get("file://" + (Files::Data() / "note").string()).text(), "from a file");
}

TEST_F(WebTest, Fails) {
  Web::Most->bytes = 1000;
  answers["/missing"] = page("404 Not Found", "nothing here");
  answers["/large"] = page("200 OK", std::string(1001, 'x'));
  // Packed, this is far below 1000 bytes; the limit has to count what comes out of unpacking.
  answers["/bomb"] =
      page("200 OK", Digest::Gzip(std::string(100000, 'x')), "Content-Encoding: gzip\r\n");
  // A web page must not be able to lead the client to local files.
  answers["/file"] = page("302 Found", "", "Location: file:///etc/hostname\r\n");
  answers["/round"] = page("302 Found", "", "Location: /round\r\n");
  answers["/broken"] = "HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhalf";
  answers["/noise"] = "no web server at all\r\n\r\n";
  std::vector<std::string> addresses{"http://127.0.0.1:1/", "gopher://127.0.0.1/",
                                     "file:///no/such/file", ""};
  for (auto path :
       {"/missing", "/large", "/bomb", "/file", "/round", "/silent", "/broken", "/noise"}) {
    addresses.push_back(server.address("http", path));
  }
  std::vector<Web::Request> requests;
  for (auto& address : addresses) {
    // The others do answer, if a busy machine gives them the time.
    Web::Most->silence = address.ends_with("/silent") ? 1 : Web::Limits().silence;
    requests.push_back(Web::Get(address, [address](const WebReply& reply) {
      EXPECT_FALSE(reply.ok) << address;
      EXPECT_FALSE(reply.error.empty()) << address;
      EXPECT_EQ(reply.status == 404, address.ends_with("/missing"));
      EXPECT_EQ(reply.error == "The answer is larger than 1000 bytes",
                address.ends_with("/large") || address.ends_with("/bomb"));
    }));
  }
  // All requests are under way together; waiting for one also delivers the others.
  for (auto& request : requests) {
    wait(request);
    EXPECT_TRUE(request->finished());
  }
}

TEST_F(WebTest, Posts) {
  answers["/"] = page("200 OK", "thanks");
  WebReply reply;
  auto request =
      Web::Post(server.address(), {{"b", "ä&=+ %"}, {"a", "2"}}, {}, [&](auto& r) { reply = r; });
  wait(request);
  EXPECT_EQ(reply.text(), "thanks");
  EXPECT_EQ(received.method_string(), "POST");
  // Fields keep the order in which they were given. Each byte of the UTF-8 "ä" is escaped on its
  // own, and a blank becomes %20, not a plus.
  EXPECT_EQ(received.body(), "b=%C3%A4%26%3D%2B%20%25&a=2");

  // The length is given because of the zero byte, which must arrive unharmed. With a file the form
  // is sent as multipart instead.
  const std::string picture("\x89PNG\0\r\n", 7);
  request = Web::Post(server.address(), {{"name", "Zoë"}}, {{"avatar", picture}},
                      [&](auto& r) { reply = r; });
  wait(request);
  EXPECT_TRUE(received[http::field::content_type].starts_with("multipart/form-data"));
  EXPECT_NE(received.body().find("name=\"name\"\r\n\r\nZoë\r\n"), std::string::npos);
  EXPECT_NE(received.body().find("name=\"avatar\"; filename=\"avatar\""), std::string::npos);
  EXPECT_NE(received.body().find("\r\n\r\n" + picture + "\r\n"), std::string::npos);
}

TEST_F(WebTest, SendsAFormOnceWithItsHeaders) {
  answers["/"] = page("200 OK", "this connection stays open");
  wait(Web::Post(server.address(), {{"a", "1"}}, {}, {}));
  // The first post leaves a connection open that this one may reuse. No bytes are prepared for
  // this path, so the server hangs up without an answer; sending the form again would make the
  // count 3.
  wait(Web::Post(server.address("http", "/broken"), {{"a", "2"}}, {}, {}, {{"X-Request-Id", "7"}}));
  std::lock_guard hold(receiving);
  EXPECT_EQ(receivedCount, 2);
  EXPECT_EQ(received["X-Request-Id"], "7");
}

TEST_F(WebTest, ADroppedRequestIsNeverHeardOf) {
  int calls = 0;
  auto silent = Web::Get(server.address("http", "/silent"), [&](auto&) { ++calls; });
  // The request has to reach the server first, so that it is dropped while under way.
  EXPECT_TRUE(waitUntil([&] {
    std::lock_guard hold(receiving);
    return receivedCount == 1;
  }));
  silent = nullptr;
  Web::Source = [](const std::string&) { return WebReply{true, 200, "", ""}; };
  Web::Request second;
  auto first = Web::Get(server.address(), [&](auto&) {
    ++calls;
    // Dropping the second request in the first one's callback must silence it, although its reply
    // is already there. Only this callback counts, so `calls` ends at 1.
    second = nullptr;  // both have come by now
  });
  second = Web::Get(server.address(), [&](auto&) { ++calls; });
  Web::Deliver();
  EXPECT_EQ(calls, 1);
}
