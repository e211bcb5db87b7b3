/*
 * Talks to small servers in this process, which speak through Beast or deliberately misbehave, and
 * checks the events a WebSocket reports. `hear` collects these events as short texts, so a whole
 * course can be compared at once. An attempt ends with "closed", with "error" before it if
 * something went wrong. Server handlers mostly loop until a read or write throws, which is how
 * they notice that the peer has gone.
 */
#include "engine/net/WebSocket.h"

#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <boost/asio/ssl.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <chrono>
#include <semaphore>

#include "base/Files.h"
#include "engine/net/Web.h"
#include "support/LocalServer.h"
#include "support/Stage.h"

namespace asio = boost::asio;
namespace beast = boost::beast;
using Kind = SocketEvent::Kind;
using Texts = std::vector<std::string>;
using namespace std::chrono;

// Sends back what it gets, as long as the peer listens.
template <class Stream>
static void echo(Stream& socket) {
  socket.accept();
  while (true) {
    beast::flat_buffer message;
    socket.read(message);
    // Answers in the kind of frame that came, so text returns as text and binary as binary.
    socket.text(socket.got_text());
    socket.write(message.data());
  }
}

// Takes everything and answers nothing.
static void listenOnly(LocalServer::Socket& connection) {
  char bytes[100];
  while (true) connection.read_some(asio::buffer(bytes));
}

static void echoPlain(LocalServer::Socket& connection) {
  beast::websocket::stream<LocalServer::Socket&> socket(connection);
  echo(socket);
}

// What comes until the connection has closed, or `count` events.
static Texts hear(WebSocket& socket, size_t count = SIZE_MAX) {
  static constexpr std::array names{"opened", "text ", "binary ", "error", "closed"};
  Texts heard;
  waitUntil([&] {
    while (heard.size() < count) {
      auto event = socket.next();
      if (!event) return false;
      bool isMessage = event->kind == Kind::Text || event->kind == Kind::Binary;
      heard.push_back(names[size_t(event->kind)] + (isMessage ? event->bytes : ""));
      if (event->kind == Kind::Closed) break;
    }
    return true;
  });
  return heard;
}

TEST(WebSocket, Talks) {
  std::binary_semaphore answers(0);
  LocalServer server([&](auto& connection) {
    // The server holds back its handshake until the test has sent too early; otherwise the socket
    // might already be open by then.
    answers.acquire();
    echoPlain(connection);
  });
  WebSocket socket(server.address("ws", "/room?id=1"));
  EXPECT_FALSE(socket.open());
  socket.send("too early");
  answers.release();
  // The early message is reported as an error and dropped: its echo does not turn up below, and
  // the connection still opens.
  EXPECT_EQ(hear(socket, 2), (Texts{"error", "opened"}));
  EXPECT_TRUE(socket.open());
  socket.send("héllo", Frame::Text);
  socket.send(std::string("\0\xFF", 2));
  // 1 << 20 bytes is the largest message accepted; a later test sends one byte more and is
  // refused.
  socket.send(std::string(1 << 20, 'x'));
  EXPECT_EQ(hear(socket, 3), (Texts{"text héllo", "binary " + std::string("\0\xFF", 2),
                                    "binary " + std::string(1 << 20, 'x')}));
  socket.close();
  // The socket counts as closed at once, before its last event has been fetched.
  EXPECT_FALSE(socket.open());
  EXPECT_EQ(hear(socket), Texts{"closed"});
  EXPECT_FALSE(socket.next());
}

TEST(WebSocket, EveryAttemptEnds) {
  LocalServer silent(listenOnly);
  LocalServer web([](auto& socket) {
    asio::write(socket, asio::buffer("HTTP/1.1 404 Not Found\r\n\r\n", 26));
  });
  // The silent server accepts the connection but answers neither the TLS nor the WebSocket
  // handshake, so only this limit ends those attempts.
  SocketOptions quick{.connect = 0.2f};
  for (auto address : {silent.address("ws"), silent.address("wss"), web.address("ws"),
                       std::string("ws://127.0.0.1:1/"), std::string("ws://192.0.2.1/"),
                       std::string("http://127.0.0.1/"), std::string("nonsense")}) {
    // Even an address that makes no sense is reported through events, not by the constructor.
    WebSocket socket(address, quick);
    EXPECT_EQ(hear(socket), (Texts{"error", "closed"})) << address;
  }
  WebSocket given(silent.address("ws"));
  // Closing an attempt that is still under way is no error.
  given.close();
  EXPECT_EQ(hear(given), Texts{"closed"});
}

TEST(WebSocket, NoticesAPeerThatHasFallenSilent) {
  LocalServer server([](LocalServer::Socket& connection) {
    beast::websocket::stream<LocalServer::Socket&> socket(connection);
    socket.accept();
    // Reads the raw bytes past Beast, so pings are swallowed and no pong goes back.
    listenOnly(connection);
  });
  WebSocket socket(server.address("ws"), {.ping = 0.05f, .silence = 0.2f});
  EXPECT_EQ(hear(socket), (Texts{"opened", "error", "closed"}));
  EXPECT_FALSE(socket.open());
}

// A busy machine may answer a ping too late: then it gets more time.
TEST(WebSocket, PingsKeepAQuietConnection) {
  LocalServer server(echoPlain);
  auto isKept = [&](float silence) {
    WebSocket socket(server.address("ws"), {.ping = silence / 5, .silence = silence});
    EXPECT_EQ(hear(socket, 1), Texts{"opened"});
    // Waits three times the permitted silence. The echo server sits in a read, where Beast answers
    // pings by itself; without those pongs the socket would have closed.
    std::this_thread::sleep_for(duration<float>(3 * silence));
    return socket.open() && !socket.next();
  };
  // The longer spans are tried only if the shorter ones fail.
  EXPECT_TRUE(isKept(0.1f) || isKept(1) || isKept(5));
}

TEST(WebSocket, RefusesMessagesThatAreTooLarge) {
  LocalServer server([](LocalServer::Socket& connection) {
    beast::websocket::stream<LocalServer::Socket&> socket(connection);
    socket.accept();
    socket.write(asio::buffer(std::string((1 << 20) + 1, 'x')));
    beast::flat_buffer buffer;
    // Keeps the connection up, so that the end comes from the client and not from a server that
    // leaves.
    socket.read(buffer);
  });
  WebSocket socket(server.address("ws"));
  EXPECT_EQ(hear(socket), (Texts{"opened", "error", "closed"}));
}

TEST(WebSocket, ADroppedOneClosesItsConnection) {
  std::atomic<bool> wasClosed = false;
  LocalServer server([&](LocalServer::Socket& connection) {
    beast::websocket::stream<LocalServer::Socket&> socket(connection);
    socket.accept();
    beast::flat_buffer buffer;
    beast::error_code error;
    socket.read(buffer, error);
    // The first read takes the last words, the second the goodbye. `closed` is reported only after
    // a proper closing handshake, so merely cutting the connection would not do.
    socket.read(buffer, error);
    wasClosed = error == beast::websocket::error::closed;
  });
  {
    WebSocket socket(server.address("ws"));
    hear(socket, 1);
    socket.send("last words");
  }
  EXPECT_TRUE(waitUntil([&] { return wasClosed.load(); }));
}

TEST(WebSocket, ClosesWhileAMessageComesInParts) {
  LocalServer server([](LocalServer::Socket& connection) {
    beast::websocket::stream<LocalServer::Socket&> socket(connection);
    socket.accept();
    beast::flat_buffer buffer;
    socket.read(buffer);  // the last word; behind it comes the goodbye
    // These parts of one message reach a client that has already called `close`. They must neither
    // disturb the closing nor be reported as an event.
    socket.write_some(false, asio::buffer("a", 1));
    socket.write_some(false, asio::buffer("b", 1));
    socket.write_some(true, asio::buffer("c", 1));
    socket.read(buffer);
  });
  // Where the parts meet the goodbye depends on timing, hence many rounds.
  for (int i = 0; i < 50; ++i) {
    WebSocket socket(server.address("ws"));
    hear(socket, 1);
    socket.send("last word");
    socket.close();
    EXPECT_EQ(hear(socket), Texts{"closed"});
  }
}

// A certificate for 127.0.0.1 that vouches for itself, with its key, as PEM.
static std::string makeCertificate() {
  std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
  std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), X509_free);
  X509* x = certificate.get();
  // The value 2 stands for version 3, the one that allows extensions.
  X509_set_version(x, 2);
  ASN1_INTEGER_set(X509_get_serialNumber(x), 1);
  // Valid from an hour ago until an hour from now.
  X509_gmtime_adj(X509_getm_notBefore(x), -3600);
  X509_gmtime_adj(X509_getm_notAfter(x), 3600);
  X509_set_pubkey(x, key.get());
  auto name = reinterpret_cast<const unsigned char*>("test");
  X509_NAME_add_entry_by_txt(X509_get_subject_name(x), "CN", MBSTRING_ASC, name, -1, -1, 0);
  X509_set_issuer_name(x, X509_get_subject_name(x));
  // Clients look for an IP address among the alternative names, so the common name alone would not
  // do.
  X509_EXTENSION* address =
      X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1");
  X509_add_ext(x, address, -1);
  // X509_add_ext has added a copy, so this one is still ours to free.
  X509_EXTENSION_free(address);
  // The signature covers all that was set above and therefore comes last.
  X509_sign(x, key.get(), EVP_sha256());

  std::unique_ptr<BIO, decltype(&BIO_free)> out(BIO_new(BIO_s_mem()), BIO_free);
  PEM_write_bio_X509(out.get(), x);
  PEM_write_bio_PrivateKey(out.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr);
  char* bytes = nullptr;
  long size = BIO_get_mem_data(out.get(), &bytes);
  // The bytes belong to the BIO; the string copies them before it is freed.
  return {bytes, size_t(size)};
}

TEST(WebSocket, TrustsOnlyKnownCertificates) {
  Stage stage;
  std::string pem = makeCertificate();
  asio::ssl::context security(asio::ssl::context::tls_server);
  // One PEM text serves both calls, since each picks out the block it needs.
  security.use_certificate_chain(asio::buffer(pem));
  security.use_private_key(asio::buffer(pem), asio::ssl::context::pem);
  LocalServer server([&](LocalServer::Socket& connection) {
    beast::websocket::stream<asio::ssl::stream<LocalServer::Socket&>> socket(connection, security);
    socket.next_layer().handshake(asio::ssl::stream_base::server);
    echo(socket);
  });
  {
    WebSocket socket(server.address("wss"));
    // As yet no one vouches for the certificate, so both WebSocket and Web must refuse it.
    EXPECT_EQ(hear(socket), (Texts{"error", "closed"}));
    bool isDone = false;
    auto request = Web::Get(server.address("https"), [&](const WebReply& reply) {
      isDone = true;
      EXPECT_FALSE(reply.ok);
      EXPECT_NE(reply.error.find("certificate"), std::string::npos) << reply.error;
    });
    EXPECT_TRUE(waitUntil([&] {
      Web::Deliver();
      return isDone;
    }));
  }
  Files::Write(Files::Data() / "trusted.pem", pem);
  // OpenSSL takes its trusted certificates from the file named here. It is set before the socket
  // is made and stays until the connection has opened.
  setenv("SSL_CERT_FILE", (Files::Data() / "trusted.pem").c_str(), 1);
  WebSocket socket(server.address("wss"));
  EXPECT_EQ(hear(socket, 1), Texts{"opened"});
  unsetenv("SSL_CERT_FILE");
  socket.send("secret", Frame::Text);
  EXPECT_EQ(hear(socket, 1), Texts{"text secret"});
  socket.close();
  EXPECT_EQ(hear(socket), Texts{"closed"});
}
