/*
 * Listens for connections and answers their HTTP requests and websockets. accept() starts a
 * serve() coroutine for each connection, which reads one request after another and answers from
 * the page, the downloads or the gate; an upgrade hands the socket to a Connection, which passes
 * messages to its service. All this runs on the thread that calls run(), so shared state such as
 * the waiting rooms has no locks. Slow work goes to the disk thread and its follow-up comes back.
 * run() sets services before it starts to accept.
 */
#include "backend/Server.h"

#include <sys/resource.h>

#include <utility>  // before the coroutines of this Boost, which forget it

#include <ifaddrs.h>
#include <netinet/in.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/redirect_error.hpp>
#include <boost/asio/signal_set.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/thread_pool.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/websocket.hpp>
#include <chrono>
#include <deque>
#include <map>
#include <set>

#include "backend/Services.h"
#include "backend/Socket.h"
#include "base/Clock.h"
#include "base/Log.h"

namespace backend {
namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
namespace websocket = beast::websocket;
using asio::use_awaitable;
using asio::ip::tcp;
using namespace std::chrono_literals;

namespace {
// 4 << 20 is 4 MiB, 64 << 10 is 64 KiB and 2 << 20 is 2 MiB. LargestMessage is also the size above
// which a request or an answer counts as bulky.
constexpr size_t LargestForm = 4 << 20, LargestMessage = 64 << 10, MostWaiting = 2 << 20;  // bytes
using Request = http::request<http::string_body>;
using Response = http::response<http::string_body>;

std::string_view view(beast::string_view text) { return {text.data(), text.size()}; }

// Connections that cost us something while we wait for them. All come from this machine, so their owners cannot be told
// apart: when there are too many, the one that has waited longest is closed.
class WaitingRoom {
 public:
  using Seat = std::shared_ptr<tcp::socket>;  // taken as long as it is held; it does not own the socket
  explicit WaitingRoom(size_t seats = SIZE_MAX) : _seats(seats) {}

  [[nodiscard]] Seat seat(tcp::socket& socket) {
    if (_taken.size() == _seats) closeLongest();
    const int64_t number = ++_last;
    _taken.emplace(number, &socket);
    // Dropping the last copy runs this deleter, which frees the seat and leaves the socket alone.
    // If closeLongest() was there first, the number is gone and erase() does nothing.
    return Seat(&socket, [this, number](tcp::socket*) { _taken.erase(number); });
  }

  void closeLongest() {
    if (_taken.empty()) return;
    boost::system::error_code ignored;
    _taken.begin()->second->close(ignored);
    // Erased at once, because the owner gives up its seat only later and would otherwise be chosen
    // again.
    _taken.erase(_taken.begin());
  }

 private:
  size_t _seats;
  int64_t _last = 0;
  std::map<int64_t, tcp::socket*> _taken;  // in the order in which they came
};

// What browsers are told with every answer: nothing here runs code from elsewhere, or is shown inside
// another page, unless that is a portal of ours.
void setPolicy(http::fields& response, const std::string& portals) {
  response.set("Content-Security-Policy",
               "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; connect-src 'self' ws: wss:; "
               "img-src 'self' blob: data:; base-uri 'none'; form-action 'none'; frame-ancestors " +
                   (portals.empty() ? "'none'" : portals));
  if (portals.empty()) response.set("X-Frame-Options", "DENY");  // it cannot name who may
  response.set("X-Content-Type-Options", "nosniff");
  response.set("Referrer-Policy", "no-referrer");
}

// Empty for this machine.
std::string addressOf(const tcp::socket& socket) {
  boost::system::error_code gone;
  const auto address = socket.remote_endpoint(gone).address();
  // A connection that is already gone must not count as this machine, which the gate does not slow
  // down.
  return gone ? "unknown" : address.is_loopback() ? "" : address.to_string();
}

// Every player has three, and all may come at once after a restart.
size_t mostConnections() {
  constexpr rlim_t ownFiles = 64;
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  // A limit of 1024 leaves 960. The minimum keeps a limit below 64 from wrapping round to a huge
  // number.
  return files.rlim_cur - std::min(files.rlim_cur, ownFiles);
}

// One websocket with its queue of outgoing texts. Beast allows one write at a time, so send() only
// queues while write() is running. The connection counts as silent, and may be closed in favour of
// others, until its first message has come and again once it is being closed. It has to be made as
// a shared pointer, because start() holds on to it while a step runs.
class Connection : public Socket, public std::enable_shared_from_this<Connection> {
 public:
  Connection(tcp::socket socket, const std::string& address, WaitingRoom& silent)
      : _address(address), _stream(std::move(socket)), _silent(silent) {}

  std::string address() const override { return _address; }

  void send(std::string text) override {
    if (_closing) return;
    if (_waitingBytes > MostWaiting) return beast::get_lowest_layer(_stream).close();  // it does not listen
    _waitingBytes += text.size();
    _waiting.push_back(std::move(text));
    // One waiting text means that no write() is running; with more, the running one gets to it.
    if (_waiting.size() == 1) start(write());
  }

  void close() override {
    if (std::exchange(_closing, true)) return;
    takeSeat();  // it may never answer the goodbye
    // Otherwise write() says goodbye after the last text.
    if (_waiting.empty()) start(sayGoodbye());
  }

  asio::awaitable<void> serve(Request request, SocketService& service) {
    takeSeat();
    // Ten seconds for the handshake, then thirty without a sign of life, with pings sent in
    // between.
    _stream.set_option(websocket::stream_base::timeout{10s, 30s, true});
    _stream.read_message_max(LargestMessage);
    co_await _stream.async_accept(request, use_awaitable);
    start(awaitSignIn());
    try {
      for (beast::flat_buffer buffer;; buffer.clear()) {
        co_await _stream.async_read(buffer, use_awaitable);
        if (buffer.size() == 0) {  // browsers cannot ping, so they ask like this whether we are still there
          // This comes before _heard is set, so such questions alone do not keep somebody who
          // never signs in.
          send("");
          continue;
        }
        _heard = true;
        if (_closing) continue;
        _seat = nullptr;
        Clock::App().readSystem();
        service.received(*this, {static_cast<const char*>(buffer.data().data()), buffer.size()});
      }
    } catch (const boost::system::system_error&) {
      // Gone, whichever way.
    } catch (const std::exception& e) {
      Log::Exception(std::string("Socket message: ") + e.what());
    }
    // Set before closed() is called, so that a send() from there does nothing.
    _closing = true;
    beast::get_lowest_layer(_stream).close();  // at once, although a timer may keep the rest alive
    _seat = nullptr;
    service.closed(*this);
  }

 private:
  void takeSeat() {
    if (!_seat) _seat = _silent.seat(beast::get_lowest_layer(_stream).socket());
  }

  // Keeps the connection alive until the step is done.
  void start(asio::awaitable<void> step) {
    // Errors are swallowed here; the read in serve() finds out for itself when the connection is
    // gone.
    asio::co_spawn(_stream.get_executor(), std::move(step), [self = shared_from_this()](std::exception_ptr) {});
  }

  asio::awaitable<void> write() {
    while (!_waiting.empty()) {
      _stream.text(true);
      // The text stays in the queue until it is written: the buffer points into it, and send()
      // sees by it that a write is running. Adding to the end of a deque does not move it.
      co_await _stream.async_write(asio::buffer(_waiting.front()), use_awaitable);
      _waitingBytes -= _waiting.front().size();
      _waiting.pop_front();
    }
    if (_closing) co_await sayGoodbye();
  }

  asio::awaitable<void> sayGoodbye() { co_await _stream.async_close(websocket::close_code::normal, use_awaitable); }

  asio::awaitable<void> awaitSignIn() {
    asio::steady_timer timer(_stream.get_executor(), 10s);
    co_await timer.async_wait(use_awaitable);
    if (!_heard) close();
  }

  const std::string _address;
  websocket::stream<beast::tcp_stream> _stream;
  WaitingRoom& _silent;
  WaitingRoom::Seat _seat;
  std::deque<std::string> _waiting;  // the first is being written
  size_t _waitingBytes = 0;
  bool _closing = false, _heard = false;
};
}  // namespace

struct Server::State {
  // Declared before io and so destroyed after it: coroutines that end with io can still give back
  // their seats.
  WaitingRoom silent, bulky{32};  // all without a finished request; those with much to send or to fetch
  asio::io_context io{1};
  asio::thread_pool disk{1};  // for what would keep the others waiting
  std::shared_ptr<tcp::acceptor> acceptor;  // for this machine
  std::map<asio::ip::address_v4, std::shared_ptr<tcp::acceptor>> atHome;
  asio::signal_set endings{io, SIGTERM, SIGINT};  // from the start, so that none is missed
  Services* services = nullptr;
  size_t connected = 0;

  bool listen(int port) {
    try {
      acceptor = std::make_shared<tcp::acceptor>(
          io, tcp::endpoint(asio::ip::address_v4::loopback(), static_cast<unsigned short>(port)));
      return true;
    } catch (const boost::system::system_error&) {
      return false;
    }
  }

  void listenOn(const std::set<asio::ip::address_v4>& addresses) {
    std::erase_if(atHome, [&](const auto& each) {
      if (addresses.contains(each.first)) return false;
      // accept() of this door sees that it is closed and ends; its own shared pointer keeps the
      // acceptor alive until then.
      each.second->close();
      return true;
    });
    for (const auto& address : addresses) {
      if (atHome.contains(address)) continue;
      try {
        auto door = std::make_shared<tcp::acceptor>(io, tcp::endpoint(address, acceptor->local_endpoint().port()));
        asio::co_spawn(io, accept(atHome[address] = door), asio::detached);
      } catch (const boost::system::system_error&) {
        // The network is only just coming or going, so the next second tells.
      }
    }
  }

  asio::awaitable<void> accept(std::shared_ptr<tcp::acceptor> door) {
    while (door->is_open()) {
      boost::system::error_code error;
      // The error is taken as a value, since an exception would end the loop for good.
      tcp::socket socket = co_await door->async_accept(asio::redirect_error(use_awaitable, error));
      if (error) {  // too many are connected
        co_await pause(100ms);
        continue;
      }
      // The newcomer is let in, and the one that has waited longest goes.
      if (++connected > mostConnections()) silent.closeLongest();
      // This runs however serve() ends, so each connection is counted down once.
      asio::co_spawn(io, serve(std::move(socket)), [this](std::exception_ptr) { --connected; });
    }
  }

  asio::awaitable<void> serve(tcp::socket socket) {
    const std::string address = addressOf(socket);
    socket.set_option(tcp::no_delay(true));
    beast::tcp_stream stream(std::move(socket));
    beast::flat_buffer buffer;
    for (bool open = true; open;) {
      http::request_parser<http::string_body> parser;
      parser.body_limit(LargestForm);
      // These sixty seconds cover the whole turn: head, body and answer.
      stream.expires_after(60s);
      WaitingRoom::Seat seat = silent.seat(stream.socket());
      co_await http::async_read_header(stream, buffer, parser, use_awaitable);
      // A chunked body does not tell its length beforehand, so it counts as large.
      if (parser.chunked() || parser.content_length().value_or(0) > LargestMessage) seat = bulky.seat(stream.socket());
      co_await http::async_read(stream, buffer, parser, use_awaitable);
      Request request = parser.release();
      if (websocket::is_upgrade(request)) {
        auto service = services->sockets.find(std::string(view(request.target())));
        if (service == services->sockets.end()) co_return;
        stream.expires_never();
        // The seat points to the socket of this stream, which moves away in the next line.
        seat = nullptr;
        auto connection = std::make_shared<Connection>(stream.release_socket(), address, silent);
        co_return co_await connection->serve(std::move(request), *service->second);
      }
      if (auto file = partOfPage(request)) {
        http::response<http::span_body<const char>> response{http::status::ok, request.version()};
        setPolicy(response, services->page.portals);
        describe(response, *file);
        // The body only points to the file's bytes, so file has to live until the write is done.
        response.body() = {file->bytes->data(), file->bytes->size()};
        response.keep_alive(open = request.keep_alive());
        response.prepare_payload();
        co_await http::async_write(stream, response, use_awaitable);
        continue;
      }
      Response response = answer(request, address);
      setPolicy(response, services->page.portals);
      response.keep_alive(open = request.keep_alive());
      response.prepare_payload();
      // A large answer may wait on a slow reader, so it takes one of the 32 seats as well.
      if (response.body().size() > LargestMessage) seat = bulky.seat(stream.socket());
      co_await http::async_write(stream, response, use_awaitable);
    }
    stream.socket().shutdown(tcp::socket::shutdown_send);
  }

  std::optional<Page::File> partOfPage(const Request& request) {
    if (request.method() != http::verb::get) return {};
    const std::string_view path = view(request.target());
    return services->page.get(path.substr(0, path.find('?')), view(request[http::field::accept_encoding]));
  }

  static void describe(http::fields& response, const Page::File& file) {
    response.set(http::field::content_type, file.type);
    response.set(http::field::vary, "Accept-Encoding");
    // 31536000 seconds are 365 days. With no-cache a browser may keep the file but has to ask
    // before using it again.
    response.set(http::field::cache_control, file.isForever ? "max-age=31536000, immutable" : "no-cache");
    if (!file.encoding.empty()) response.set(http::field::content_encoding, file.encoding);
  }

  // GET looks for a download, and POST to one of two paths goes to the gate; what falls through is
  // not found. An unreadable form gives 400, an empty reply of the gate 429 and an exception 500.
  Response answer(const Request& request, const std::string& address) {
    std::string_view path = view(request.target());
    path = path.substr(0, path.find('?'));
    Response response{http::status::ok, request.version()};
    Clock::App().readSystem();
    try {
      if (request.method() == http::verb::get) {
        if (auto file = services->world.downloads.get(path)) {
          response.set(http::field::content_type, file->type);
          response.set(http::field::cache_control, "max-age=86400");
          response.body() = std::move(file->bytes);
          return response;
        }
      } else if (request.method() == http::verb::post && (path == "/index.php" || path == "/authPE.php")) {
        auto form = Form::Read(view(request[http::field::content_type]), request.body());
        if (!form) return {http::status::bad_request, request.version()};
        form->id = view(request[Form::IdHeader]);
        // Taken from the connection, not from anything the client wrote.
        form->address = address;
        std::string reply = path == "/index.php" ? services->gate.command(*form) : services->gate.signIn(*form);
        if (reply.empty()) return {http::status::too_many_requests, request.version()};
        response.set(http::field::content_type, "application/json");
        response.body() = std::move(reply);
        return response;
      }
    } catch (const std::exception& e) {
      // The client tries again after an error status.
      Log::Exception(e.what());
      return {http::status::internal_server_error, request.version()};
    }
    return {http::status::not_found, request.version()};
  }

  asio::awaitable<void> repeat(const Services::Regular& regular) {
    // The pause begins when run() is done, so slow work makes the round longer. 0.25 seconds
    // become 250 milliseconds. An exception is logged and does not end the rounds.
    for (;; co_await pause(std::chrono::milliseconds(int64_t(regular.seconds * 1000)))) {
      try {
        Clock::App().readSystem();
        regular.run();
      } catch (const std::exception& e) {
        Log::Exception(e.what());
      }
    }
  }

  asio::awaitable<void> pause(std::chrono::milliseconds time) {
    asio::steady_timer timer(io, time);
    co_await timer.async_wait(use_awaitable);
  }
};

Server::Server(int port, int wanted) : _state(std::make_unique<State>()) {
  // A port that was asked for must be free. With port 0 the wanted one is only tried first, and
  // any free one will do.
  if (_state->listen(port ? port : wanted)) return;
  if (port || !_state->listen(0)) throw std::runtime_error("Cannot listen on port " + std::to_string(port));
}

// It stands here because the unique_ptr needs the whole State to delete it.
Server::~Server() = default;

std::string Server::address() const {
  return "http://127.0.0.1:" + std::to_string(_state->acceptor->local_endpoint().port());
}

std::set<asio::ip::address_v4> Server::HomeAddresses() {
  std::set<asio::ip::address_v4> found;
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return found;
  for (const ifaddrs* each = all; each; each = each->ifa_next) {
    if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET) continue;
    const uint32_t address = ntohl(reinterpret_cast<const sockaddr_in*>(each->ifa_addr)->sin_addr.s_addr);
    // The three private ranges of IPv4, in host byte order after ntohl(). An address that begins
    // with 0xAC14 has 0xAC1 as its top 12 bits and counts as private.
    const bool isPrivate = address >> 24 == 10 || address >> 20 == 0xAC1 || address >> 16 == 0xC0A8;
    if (isPrivate) found.emplace(address);
  }
  freeifaddrs(all);
  return found;
}

void Server::openToHome(bool open) {
  // An empty set closes the doors to the home network; the one for this machine is not among them.
  _state->listenOn(open ? HomeAddresses() : std::set<asio::ip::address_v4>());
}

void Server::run(Services& services) {
  _state->services = &services;
  _state->endings.async_wait([this](auto, int) { this->stop(); });
  services.rooms.aside = [state = _state.get()](const Action& work, const Action& then) {
    // Work runs on the disk thread, one piece after another, and then() back on the thread of io,
    // where it may touch what the coroutines use.
    asio::post(state->disk, [=] {
      work();
      asio::post(state->io, then);
    });
  };
  asio::co_spawn(_state->io, _state->accept(_state->acceptor), asio::detached);
  for (auto& regular : services.regulars) asio::co_spawn(_state->io, _state->repeat(regular), asio::detached);
  _state->io.run();
  // Waits for disk work that was already handed over; its then() no longer runs, because io has
  // stopped.
  _state->disk.join();
}

void Server::stop() { _state->io.stop(); }

bool Server::inUse() const { return _state->connected > 0; }
}  // namespace backend
