#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace backend {
// One open websocket, as the services behind the server see it.
class Socket {
 public:
  virtual ~Socket() = default;
  virtual void send(std::string text) = 0;            // a text frame
  virtual void close() = 0;                           // closed() follows later
  virtual std::string address() const { return ""; }  // of the device; empty for this machine

  int64_t player = 0;  // whom its service has let in; what he asks is charged to him
};

// What answers at one path: the social channel, and whatever else talks over websockets.
class SocketService {
 public:
  virtual ~SocketService() = default;
  virtual void received(Socket& socket, std::string_view message) = 0;
  virtual void closed(Socket& socket) = 0;  // the last call for it
  virtual void showOut(int64_t user) = 0;   // closes all of that player's
};
}  // namespace backend
