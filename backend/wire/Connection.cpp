#include "backend/wire/Connection.h"

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <chrono>
#include <utility>

#include "backend/World.h"
#include "base/Log.h"

namespace backend {
namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using asio::use_awaitable;
using namespace std::chrono_literals;

asio::awaitable<void> turnOf(Queue& queue, int64_t player, const std::string& address) {
  auto wait = [&](auto goOn) {
    queue.enter({player, address}, [last = std::make_shared<decltype(goOn)>(std::move(goOn))] {
      std::move (*last)();
    });
  };
  co_await asio::async_initiate<const asio::use_awaitable_t<>, void()>(wait, use_awaitable);
}

Connection::Connection(TcpSocket socket, const std::string& address, WaitingRoom& silent,
                       WaitingRoom& luggage, Queue& queue)
    : _address(address),
      _stream(std::move(socket)),
      _silent(silent),
      _luggage(luggage),
      _queue(queue) {}

void Connection::send(std::string text) {
  constexpr size_t overhead = 300;        // of what keeps a message
  constexpr size_t mostUnsent = 2 << 20;  // for one that listens slowly
  if (_closing) return;
  const size_t size = text.size() + overhead;
  if (_unsentBytes + size > mostUnsent) return cut();  // it does not listen
  _unsentBytes += size;
  _messages.push_back({std::move(text), _luggage.seat(socket(), _address, size), size});
  if (_messages.size() == 1) start(write());
}

void Connection::close() {
  if (std::exchange(_closing, true)) return;
  awaitBriefly();  // it may never answer the goodbye, nor fetch what comes before
  if (_messages.empty()) start(sayGoodbye());
}

Connection::Step Connection::serve(Request request, SocketService& service) {
  awaitBriefly();
  _stream.set_option(websocket::stream_base::timeout{10s, 30s, true});
  _stream.read_message_max(LargestMessage);
  co_await _stream.async_accept(request, use_awaitable);
  try {
    for (;;) {
      beast::flat_buffer buffer;  // a new one each time: the next message may take hours to come
      co_await read(buffer);
      if (buffer.size() == 0) {  // how browsers, which cannot ping, ask whether we are there
        if (_messages.empty()) send("");
        continue;
      }
      if (_closing) continue;
      _seat = nullptr;
      co_await turnOf(_queue, player, _address);
      if (_closing) continue;
      World::ReadClock();
      service.received(*this, {static_cast<const char*>(buffer.data().data()), buffer.size()});
    }
  } catch (const boost::system::system_error&) {
    // Gone, whichever way.
  } catch (const std::exception& e) {
    Log::Exception(std::string("Socket message: ") + e.what());
  }
  _closing = true;
  cut();  // at once, although what is being sent may keep the rest alive
  _seat = nullptr;
  service.closed(*this);
}

// For its first message, or for its answer to the goodbye. It goes earlier when there are too many.
void Connection::awaitBriefly() {
  if (!_seat) _seat = _silent.seat(socket(), _address);
  _patience.expires_after(10s);
  _patience.async_wait([weak = weak_from_this()](boost::system::error_code cancelled) {
    const auto self = weak.lock();
    if (cancelled || !self || !self->_seat) return;
    self->_closing ? self->cut() : self->close();
  });
}

void Connection::cut() { beast::get_lowest_layer(_stream).close(); }

// Room for a whole message counts as taken from its first part on.
Connection::Step Connection::read(beast::flat_buffer& buffer) {
  for (WaitingRoom::Seat seat;;) {
    co_await _stream.async_read_some(buffer, 0, use_awaitable);
    if (_stream.is_message_done()) co_return;
    if (!seat) seat = _luggage.seat(socket(), _address, LargestMessage);
  }
}

// Keeps the connection alive until the step is done.
void Connection::start(Step step) {
  asio::co_spawn(_stream.get_executor(), std::move(step),
                 [self = shared_from_this()](std::exception_ptr) {});
}

Connection::Step Connection::write() {
  while (!_messages.empty()) {
    _stream.text(true);
    co_await _stream.async_write(asio::buffer(_messages.front().text), use_awaitable);
    _unsentBytes -= _messages.front().size;
    _messages.pop_front();
  }
  if (_closing) co_await sayGoodbye();
}

// Beast's own goodbye and a read get into each other's way. So serve() goes on reading, and finds
// the answer. A frame so short is never sent in two parts, between which another could come.
Connection::Step Connection::sayGoodbye() {
  static constexpr std::string_view frame("\x88\x02\x03\xE8", 4);  // "normal closure"
  co_await asio::async_write(socket(), asio::buffer(frame), use_awaitable);
}
}  // namespace backend
