#pragma once
#include <memory>
#include <string>

#include "base/Event.h"
#include "base/Value.h"
#include "engine/net/WebSocket.h"

// A websocket that speaks in commands: JSON objects whose "c" names the command. It can be
// connected again and again.
class WebSocketWrapper {
 public:
  explicit WebSocketWrapper(const std::string& address);  // throws for anything but ws and wss

  Event<> onOpen, onClose;
  Event<const std::string& /*command*/, const Map& /*fields*/> onMessage;
  Event<const std::string&> onError;

  void connect();  // anew; what the connection before would still say is not heard
  void close();    // onClose follows
  bool isOpen() const { return _client && _client->open(); }
  void send(const std::string& command, Map fields = {});

 private:
  void takeEvents();
  void read(const std::string& text);

  std::string _address;
  std::shared_ptr<WebSocket> _client;
  Subscription _eachFrame;
};
