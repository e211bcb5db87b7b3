#pragma once
#include <boost/asio/ip/tcp.hpp>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// The network takes real time. Asks again and again until it holds; false after 20 seconds in vain.
bool waitUntil(const std::function<bool()>& holds);

// A peer on this machine for tests of the network: runs `talk` for each connection, on a thread of
// its own. The connection closes when `talk` returns or throws, and with the server at the latest.
class LocalServer {
 public:
  using Socket = boost::asio::ip::tcp::socket;

  explicit LocalServer(std::function<void(Socket&)> talk);
  ~LocalServer();
  std::string address(const std::string& scheme = "http", const std::string& path = "/") const;

 private:
  void serve();

  std::function<void(Socket&)> _talk;
  boost::asio::io_context _context;
  boost::asio::ip::tcp::acceptor _acceptor;
  std::mutex _lock;
  bool _isOver = false;
  std::vector<int> _handles;  // of our own, since a talk may move or close its socket
  std::vector<std::thread> _talks;
  std::thread _accepting;
};
