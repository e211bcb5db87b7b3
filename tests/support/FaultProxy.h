#pragma once
#include <deque>
#include <mutex>
#include <string>

#include "support/LocalServer.h"

// Stands between the client and its server, and spoils what passes.
class FaultProxy {
 public:
  enum class Fault {
    None,
    NoConnection,
    LostAnswer,  // the server has done its work, but nobody hears of it
    HalfAnswer,  // the connection ends in the middle
    HalfText,    // all that was announced comes, but the JSON text stops half-way
    Silence      // until the client gives up
  };

  explicit FaultProxy(const std::string& server);  // "http://127.0.0.1:41705"
  std::string address() const;
  void next(std::deque<Fault> faults);  // of the next requests, one each; then all is well
  bool spent();                         // every fault has met its request

 private:
  void pass(LocalServer::Socket& client);
  Fault take();

  std::string _port;
  std::mutex _lock;
  std::deque<Fault> _faults;
  LocalServer _listener;
};
