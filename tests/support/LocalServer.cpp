/*
 * Accepts connections on a loopback port with one thread, and runs each talk on another. The lock
 * guards the handles and threads that serve() adds and the destructor ends.
 */
#include "support/LocalServer.h"

#include <sys/socket.h>

#include <chrono>

using boost::asio::ip::tcp;

bool waitUntil(const std::function<bool()>& holds) {
  using Time = std::chrono::steady_clock;
  const auto end = Time::now() + std::chrono::seconds(20);
  while (!holds()) {
    if (Time::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}

// Port 0 lets the system pick a free port, which address() reads back.
LocalServer::LocalServer(std::function<void(Socket&)> talk)
    : _talk(std::move(talk)),
      _acceptor(_context, tcp::endpoint(boost::asio::ip::address_v4::loopback(), 0)),
      _accepting([this] { serve(); }) {}

LocalServer::~LocalServer() {
  {
    std::lock_guard hold(_lock);
    // Set before the shutdowns wake serve(), which then adds no more talks. The lock must be free
    // again before the join, since serve() takes it.
    _isOver = true;
    ::shutdown(_acceptor.native_handle(), SHUT_RDWR);
    for (int handle : _handles) ::shutdown(handle, SHUT_RDWR);
  }
  _accepting.join();
  for (auto& talk : _talks) talk.join();
  // Closed only after all joins, as a talk still shuts its handle down at its end.
  for (int handle : _handles) ::close(handle);
}

void LocalServer::serve() {
  while (true) {
    auto socket = std::make_shared<Socket>(_context);
    boost::system::error_code error;
    _acceptor.accept(*socket, error);
    std::lock_guard hold(_lock);
    if (_isOver || error) return;
    int handle = _handles.emplace_back(::dup(socket->native_handle()));
    _talks.emplace_back([this, socket, handle] {
      try {
        _talk(*socket);
      } catch (const std::exception&) {
        // the client went away, or the test is over
      }
      ::shutdown(handle, SHUT_RDWR);
    });
  }
}

std::string LocalServer::address(const std::string& scheme, const std::string& path) const {
  return scheme + "://127.0.0.1:" + std::to_string(_acceptor.local_endpoint().port()) + path;
}
