/*
 * Relays one HTTP request and its response per connection, and spoils the exchange with the next
 * fault in the queue. pass() runs on the listener's threads while the test calls next() and
 * spent(), so a lock guards the queue.
 */
#include "support/FaultProxy.h"

#include <boost/asio/connect.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <utility>

namespace http = boost::beast::http;
using boost::asio::ip::tcp;

// The port is what follows the last colon, so no path may come after it. The listener is declared
// last because its threads use the lock and the queue from the start.
FaultProxy::FaultProxy(const std::string& server)
    : _port(server.substr(server.rfind(':') + 1)),
      _listener([this](auto& client) { pass(client); }) {}

std::string FaultProxy::address() const { return _listener.address("http", ""); }

void FaultProxy::next(std::deque<Fault> faults) {
  std::lock_guard hold(_lock);
  _faults = std::move(faults);
}

bool FaultProxy::spent() {
  std::lock_guard hold(_lock);
  return _faults.empty();
}

FaultProxy::Fault FaultProxy::take() {
  std::lock_guard hold(_lock);
  if (_faults.empty()) return Fault::None;
  Fault fault = _faults.front();
  _faults.pop_front();
  return fault;
}

void FaultProxy::pass(LocalServer::Socket& client) {
  boost::beast::flat_buffer buffer;
  http::request_parser<http::string_body> request;
  request.body_limit(64 << 20);
  http::read(client, buffer, request);
  const Fault fault = take();
  if (fault == Fault::NoConnection) return;
  if (fault == Fault::Silence) {
    char nothing;
    // Blocks until the client closes the connection or sends more.
    client.read_some(boost::asio::buffer(&nothing, 1));
    return;
  }

  boost::asio::io_context context;
  tcp::socket server(context);
  boost::asio::connect(server, tcp::resolver(context).resolve("127.0.0.1", _port));
  http::write(server, request.get());
  boost::beast::flat_buffer received;
  http::response_parser<http::string_body> response;
  response.body_limit(64 << 20);
  http::read(server, received, response);
  if (fault == Fault::LostAnswer) return;

  auto& answer = response.get();
  answer.keep_alive(false);
  if (fault == Fault::HalfText) {
    answer.body().resize(answer.body().size() / 2);
    // Sets the length anew: of 100 bytes, 50 are announced and sent. HalfAnswer leaves this out
    // and announces 100.
    answer.prepare_payload();
  }
  if (fault == Fault::HalfAnswer)
    answer.body().resize(answer.body().size() / 2);  // shorter than its header says
  http::write(client, answer);
}
