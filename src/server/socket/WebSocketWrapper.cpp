/*
 * Wraps one websocket client at a time and turns its queued events into calls of the four public
 * events, once per frame. connect replaces the client, and send and read translate between
 * commands and JSON text.
 */
#include "server/socket/WebSocketWrapper.h"

#include <stdexcept>

#include "base/Json.h"
#include "base/Log.h"
#include "engine/scene/App.h"

WebSocketWrapper::WebSocketWrapper(const std::string& address) : _address(address) {
  // Without "://" the whole address counts as the scheme and is refused.
  std::string scheme = address.substr(0, address.find("://"));
  if (scheme != "ws" && scheme != "wss")
    throw std::runtime_error("Unsupported protocol: " + scheme);
}

void WebSocketWrapper::connect() {
  _client = std::make_shared<WebSocket>(_address);
  _eachFrame = App::EachFrame(FrameStage::Net).add([this] { takeEvents(); });
}

void WebSocketWrapper::close() {
  // The client is kept, since takeEvents still has to fetch its Closed event.
  if (_client) _client->close();
}

void WebSocketWrapper::send(const std::string& command, Map fields) {
  if (!_client) return;
  Log::Debug("tryign to send " + command);
  fields.set("c", command);
  _client->send(Json::Write(fields));
}

void WebSocketWrapper::takeEvents() {
  auto client = _client;  // a handler may connect anew
  // Once a handler has called connect, the old client's remaining events are dropped.
  while (client == _client) {
    auto event = client->next();
    if (!event) return;
    using Kind = SocketEvent::Kind;
    if (event->kind == Kind::Opened) onOpen();
    if (event->kind == Kind::Text) read(event->bytes);
    if (event->kind == Kind::Error) onError(event->bytes);
    if (event->kind == Kind::Closed) onClose();
  }
}

void WebSocketWrapper::read(const std::string& text) {
  Map message = Json::ReadOrNone(text).map();
  std::string command(message["c"].text());
  if (command.empty()) return Log::Warning("The socket server sent something unreadable");
  // Handlers get the fields without the command's name, as send took them.
  message.remove("c");
  onMessage(command, message);
}
