#pragma once
#include <atomic>
#include <deque>
#include <mutex>

#include "engine/net/WebSocket.h"

// What the thread of the connection and the main thread share.
class WebSocket::Connection {
 public:
  static std::shared_ptr<Connection> Make(const std::string& address, SocketOptions options);
  virtual ~Connection() = default;
  virtual void send(std::string bytes, Frame frame) = 0;
  virtual void close() = 0;
  virtual void drop() = 0;  // closes; nothing may be called afterwards

  void raise(SocketEvent::Kind kind, std::string bytes = {}) {
    std::lock_guard hold(_lock);
    _events.push_back({kind, std::move(bytes)});
  }

  std::optional<SocketEvent> next() {
    std::lock_guard hold(_lock);
    if (_events.empty()) return {};
    SocketEvent event = std::move(_events.front());
    _events.pop_front();
    return event;
  }

  std::atomic<bool> isOpen = false;

 private:
  std::mutex _lock;
  std::deque<SocketEvent> _events;
};
