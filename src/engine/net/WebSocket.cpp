/*
 * Carries websocket connections, each on a detached thread with an event loop of its own. Make()
 * parses the address and picks a plain session, an encrypted one or a refusal. In a session,
 * start() spawns receive(), which connects, raises Opened and then reads until something throws;
 * keepAlive() and sendAll() run beside it as coroutines of the same loop. Calls from other threads
 * are posted to that loop, so the queue and most flags need no lock. Failures, time limits and
 * farewells all lead to end(), which raises Closed once and shuts the socket.
 */
#include "engine/net/WebSocket.h"

#include <curl/curl.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/connect.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <deque>
#include <thread>

#include "engine/net/SocketConnection.h"

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::use_awaitable;
using asio::ip::tcp;
using Steps = asio::awaitable<void>;
using Moment = std::chrono::steady_clock::time_point;

static constexpr size_t largestMessage = 1 << 20;

namespace {
struct Address {
  std::string scheme, host, port, target;
  std::string authority;  // host and port as the peer wants to hear them

  explicit Address(const std::string& text) {
    std::unique_ptr<CURLU, void (*)(CURLU*)> url(curl_url(), curl_url_cleanup);
    // CURLU_NON_SUPPORT_SCHEME lets ws and wss through even where curl itself does not speak them.
    // Text that does not parse leaves all fields empty, so Make() finds no known scheme and
    // refuses it.
    if (curl_url_set(url.get(), CURLUPART_URL, text.c_str(), CURLU_NON_SUPPORT_SCHEME)) return;
    auto part = [&](CURLUPart which) {
      char* found = nullptr;
      curl_url_get(url.get(), which, &found, 0);
      std::string copy = found ? found : "";
      curl_free(found);
      return copy;
    };
    scheme = part(CURLUPART_SCHEME);
    host = part(CURLUPART_HOST);
    port = part(CURLUPART_PORT);
    authority = port.empty() ? host : host + ":" + port;
    if (port.empty()) port = scheme == "wss" ? "443" : "80";
    std::string query = part(CURLUPART_QUERY);
    // Curl hands out the query without its question mark, so "/chat" and "room=1" are joined to
    // "/chat?room=1".
    target = part(CURLUPART_PATH) + (query.empty() ? "" : "?" + query);
  }

  // IPv6 addresses stand in brackets.
  std::string bareHost() const {
    return host.starts_with("[") ? host.substr(1, host.size() - 2) : host;
  }
};

auto after(float seconds) { return std::chrono::microseconds(int64_t(seconds * 1e6)); }

// Everything but the constructor, send() and close() runs on the thread of the connection.
template <class Stream>
class Session : public WebSocket::Connection, public std::enable_shared_from_this<Session<Stream>> {
  static constexpr bool isEncrypted = !std::is_same_v<Stream, tcp::socket>;

 public:
  template <class... Security>
  Session(Address address, SocketOptions options, Security&... security)
      : _address(std::move(address)), _options(options), _socket(_context, security...) {}

  // Separate from the constructor, because shared_from_this() works only once a shared_ptr owns
  // the session. The thread holds a reference of its own, so the session lives until run()
  // returns.
  void start() {
    limit(_options.connect,
          "No connection within " + std::to_string(int(_options.connect)) + " seconds");
    spawn([](auto self) { return self->receive(); });
    std::thread([self = this->shared_from_this()] { self->_context.run(); }).detach();
  }

  void send(std::string bytes, Frame frame) override {
    // Posting keeps the order of the calls and leaves _outgoing to the one thread that runs the
    // context.
    asio::post(_context,
               [self = this->shared_from_this(), bytes = std::move(bytes), frame]() mutable {
                 self->_outgoing.push_back({std::move(bytes), frame});
                 self->startSending();
               });
  }

  void close() override {
    isOpen = false;
    asio::post(_context, [self = this->shared_from_this()] { self->sayFarewell(); });
  }

  // The farewell is posted first. Without the work guard, run() still finishes whatever is pending
  // and returns only then.
  void drop() override {
    close();
    asio::post(_context, [self = this->shared_from_this()] { self->_work.reset(); });
  }

 private:
  // Runs steps that keep the connection alive; what they throw ends it.
  void spawn(auto steps) {
    auto self = this->shared_from_this();
    // The coroutine gets a bare pointer; the reference held by this completion handler keeps the
    // session alive until the steps are over.
    asio::co_spawn(_context, steps(self.get()), [self](std::exception_ptr problem) {
      if (!problem) return;
      try {
        std::rethrow_exception(problem);
      } catch (const beast::system_error& error) {
        // Once closing has begun, a failing read or write is expected, so it ends the connection
        // without an Error event.
        bool isFarewell = self->_isClosing || error.code() == beast::websocket::error::closed;
        self->end(isFarewell ? "" : error.code().message());
      } catch (const std::exception& error) {
        self->end(error.what());
      }
    });
  }

  // Ends the connection after so many seconds, unless another limit is set before.
  void limit(float seconds, std::string error) {
    // Setting a new expiry cancels the wait before it, whose handler then sees an error code and
    // does nothing.
    _limit.expires_after(after(seconds));
    _limit.async_wait(
        [self = this->shared_from_this(), error = std::move(error)](beast::error_code cancelled) {
          if (!cancelled) self->end(error);
        });
  }

  Steps receive() {
    co_await connect();
    // The limit may have struck while the last step of connecting was finishing. Closed has been
    // raised by then, and Opened must not follow it.
    if (_isOver) co_return;
    _limit.cancel();
    _wasOpened = isOpen = true;
    raise(SocketEvent::Kind::Opened);
    spawn([](auto self) { return self->keepAlive(); });

    while (true) {
      beast::flat_buffer message;
      co_await _socket.async_read(message, use_awaitable);
      _lastHeard = std::chrono::steady_clock::now();
      // While closing, messages are read and dropped; the loop goes on until the peer's answer
      // makes the read throw.
      if (_isClosing) continue;
      raise(_socket.got_text() ? SocketEvent::Kind::Text : SocketEvent::Kind::Binary,
            beast::buffers_to_string(message.data()));
    }
  }

  Steps connect() {
    tcp::resolver resolver(_context);
    auto places =
        co_await resolver.async_resolve(_address.bareHost(), _address.port, use_awaitable);
    // Closing the socket in end() does not stop a name lookup. Without this check, async_connect()
    // would open the socket again after Closed.
    if (_isOver) co_return;
    for (auto& place : places) {
      // A single address outside the loopback range refuses the whole attempt, since
      // async_connect() may try any of them.
      if (!isEncrypted && !place.endpoint().address().is_loopback()) {
        throw std::runtime_error("Only wss may leave this machine");
      }
    }
    auto& connection = beast::get_lowest_layer(_socket);
    co_await asio::async_connect(connection, places, use_awaitable);
    connection.set_option(tcp::no_delay(true));
    if constexpr (isEncrypted) {
      auto& encryption = _socket.next_layer();
      // Here, since reading the certificates takes longer than a frame.
      SSL_CTX_set_default_verify_paths(SSL_get_SSL_CTX(encryption.native_handle()));
      SSL_set_tlsext_host_name(encryption.native_handle(), _address.host.c_str());
      encryption.set_verify_callback(asio::ssl::host_name_verification(_address.bareHost()));
      co_await encryption.async_handshake(asio::ssl::stream_base::client, use_awaitable);
    }
    _socket.read_message_max(largestMessage);
    // Pings, pongs and close frames count as signs of life too. Otherwise a peer that only answers
    // pings would be taken for lost.
    _socket.control_callback([this](auto, auto) { _lastHeard = std::chrono::steady_clock::now(); });
    co_await _socket.async_handshake(_address.authority, _address.target, use_awaitable);
    _lastHeard = std::chrono::steady_clock::now();
  }

  Steps keepAlive() {
    while (!_isOver) {
      _nextPing.expires_after(after(_options.ping));
      co_await _nextPing.async_wait(use_awaitable);
      // Looked at once per ping: with the defaults of 2 and 8 seconds, a silent peer is noticed
      // about 8 to 10 seconds after its last sign.
      if (std::chrono::steady_clock::now() - _lastHeard > after(_options.silence)) {
        co_return end("The peer has fallen silent");
      }
      // A peer that takes nothing would hold up the ping, so nobody waits for it.
      if (std::exchange(_isPinging, true)) continue;
      _socket.async_ping(
          {}, [self = this->shared_from_this()](beast::error_code) { self->_isPinging = false; });
    }
  }

  void sayFarewell() {
    isOpen = false;  // it may have been opened meanwhile
    if (_isOver || std::exchange(_isClosing, true)) return;
    // Before the handshake is through there is nobody to say goodbye to, so the attempt just ends
    // with Closed.
    if (!_wasOpened) return end();
    // The peer gets this long to answer. The empty text makes a late answer end in Closed without
    // an Error.
    limit(_options.silence, "");
    startSending();
  }

  void startSending() {
    // Beast allows one write at a time, so a running sendAll() is left to find the new entries, or
    // the wish to close, by itself.
    if (!_isOver && !std::exchange(_isSending, true))
      spawn([](auto self) { return self->sendAll(); });
  }

  Steps sendAll() {
    while (!_outgoing.empty()) {
      // Moved into the coroutine's frame, as the bytes must outlive the write while send() may go
      // on changing the queue.
      auto [bytes, frame] = std::move(_outgoing.front());
      _outgoing.pop_front();
      _socket.binary(frame == Frame::Binary);
      co_await _socket.async_write(asio::buffer(bytes), use_awaitable);
    }
    if (_isClosing) {
      // Beast's own goodbye and a read get into each other's way. So receive() goes on reading, and
      // finds the answer.
      static constexpr std::string_view frame("\x88\x82\0\0\0\0\x03\xE8", 8);  // "normal closure"
      co_await asio::async_write(_socket.next_layer(), asio::buffer(frame), use_awaitable);
    }
    _isSending = false;
  }

  // Only the first call counts. Closing the socket makes pending reads and writes fail, and their
  // errors come back here through spawn() to be ignored.
  void end(const std::string& error = {}) {
    if (std::exchange(_isOver, true)) return;
    isOpen = false;
    if (!error.empty()) raise(SocketEvent::Kind::Error, error);
    raise(SocketEvent::Kind::Closed);
    _limit.cancel();
    _nextPing.cancel();
    beast::error_code ignored;
    beast::get_lowest_layer(_socket).close(ignored);
  }

  Address _address;
  SocketOptions _options;
  // Declared before the guard, the socket and the timers, which are built on it and must be
  // destroyed before it.
  asio::io_context _context{1};
  // Keeps run() from returning while nothing is pending; drop() lets go of it.
  asio::executor_work_guard<asio::io_context::executor_type> _work =
      asio::make_work_guard(_context);
  beast::websocket::stream<Stream> _socket;
  asio::steady_timer _limit{_context}, _nextPing{_context};
  Moment _lastHeard;
  std::deque<std::pair<std::string, Frame>> _outgoing;
  bool _wasOpened = false, _isPinging = false, _isSending = false, _isClosing = false,
       _isOver = false;
};

// An attempt that was none.
class Refused : public WebSocket::Connection {
 public:
  explicit Refused(std::string error) {
    raise(SocketEvent::Kind::Error, std::move(error));
    raise(SocketEvent::Kind::Closed);
  }
  void send(std::string, Frame) override {}
  void close() override {}
  void drop() override {}
};
}  // namespace

std::shared_ptr<WebSocket::Connection> WebSocket::Connection::Make(const std::string& text,
                                                                   SocketOptions options) {
  Address address(text);
  if (address.scheme == "ws") {
    auto session = std::make_shared<Session<tcp::socket>>(address, options);
    session->start();
    return session;
  }
  if (address.scheme != "wss") return std::make_shared<Refused>("No websocket address: " + text);
  asio::ssl::context security(asio::ssl::context::tls_client);
  // Must come before the session is made, since its SSL object takes over the mode on creation.
  // That object also holds a reference to the context, so the local one may go.
  security.set_verify_mode(asio::ssl::verify_peer);
  auto session =
      std::make_shared<Session<asio::ssl::stream<tcp::socket>>>(address, options, security);
  session->start();
  return session;
}
