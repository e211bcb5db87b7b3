#pragma once
#include <utility>  // before the coroutines of this Boost, which forget it

#include <boost/asio/awaitable.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/websocket.hpp>
#include <deque>
#include <memory>
#include <string>

#include "backend/wire/Queue.h"
#include "backend/wire/Socket.h"
#include "backend/wire/WaitingRoom.h"

namespace backend {
// Waits until it is his turn.
boost::asio::awaitable<void> turnOf(Queue& queue, int64_t player, const std::string& address);

// An open websocket.
class Connection : public Socket, public std::enable_shared_from_this<Connection> {
 public:
  static constexpr size_t LargestMessage = 64 << 10;  // bytes
  using Request = boost::beast::http::request<boost::beast::http::string_body>;
  using Step = boost::asio::awaitable<void>;

  Connection(TcpSocket socket, const std::string& address, WaitingRoom& silent,
             WaitingRoom& luggage, Queue& queue);

  std::string address() const override { return _address; }
  TcpSocket& socket() { return boost::beast::get_lowest_layer(_stream).socket(); }
  void send(std::string text) override;
  void close() override;
  Step serve(Request request, SocketService& service);  // until it ends

 private:
  struct Message {
    std::string text;
    WaitingRoom::Seat seat;
    size_t size;
  };

  void awaitBriefly();
  void cut();
  Step read(boost::beast::flat_buffer& buffer);
  void start(Step step);
  Step write();
  Step sayGoodbye();

  const std::string _address;
  boost::beast::websocket::stream<boost::beast::tcp_stream> _stream;
  WaitingRoom &_silent, &_luggage;
  Queue& _queue;
  WaitingRoom::Seat _seat;  // while we only wait for it
  boost::asio::steady_timer _patience{_stream.get_executor()};
  std::deque<Message> _messages;  // the first is being written
  size_t _unsentBytes = 0;
  bool _closing = false;
};
}  // namespace backend
