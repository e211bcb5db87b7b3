#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/Global.h"

enum class Frame { Binary, Text };

struct SocketEvent {
  enum class Kind { Opened, Text, Binary, Error, Closed } kind;
  std::string bytes;  // the message, or what went wrong
};

struct SocketOptions {  // in seconds
  float ping = 2;       // between two pings
  float silence = 8;    // without any sign of life, until the connection counts as lost
  float connect = 10;   // until an attempt has failed
};

// One attempt to connect, over wss, to this machine also over ws. It ends in Opened
// or Closed; after Closed nothing comes. A thread of its own does the work. Dropping
// the object closes the connection.
class WebSocket {
 public:
  explicit WebSocket(const std::string& address, SocketOptions options = {});
  ~WebSocket();

  // What has happened, in order; none when there is nothing new.
  std::optional<SocketEvent> next();

  bool open() const;
  // While the socket is not open, the message is lost and an Error comes.
  void send(std::string_view bytes, Frame frame = Frame::Binary);
  void close();  // after what was sent before

  class Connection;
  // When set, it connects in the network's place.
  static inline Global<std::function<std::shared_ptr<Connection>(const std::string& address)>> Dial;

 private:
  std::shared_ptr<Connection> _connection;
};
