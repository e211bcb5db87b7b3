#pragma once
#include "base/Json.h"
#include "engine/net/WebSocket.h"
#include "support/RealGame.h"

// Another player on the real backend, without a screen: sends commands, and talks on a socket of
// his own.
class Neighbour {
 public:
  Neighbour(RealGame& game, const std::string& name)
      : _game(game), _client(game.backend.player(name)) {
    _game.backend.change([&](backend::Rows& rows) {
      rows.row(backend::player(id()), "users").set("name", name);
      rows.row(backend::player(id()), "currencies", "1").set("amount", 5000);
    });
  }

  int64_t id() const { return _client.user; }
  Map send(const std::string& command, Map fields = {}) {
    return _client.send(command, std::move(fields));
  }
  std::string found(const std::string& name, int joinRule = 0) {  // the club's id
    send("AllianceCreate", {{"name", name},
                            {"joinRules", std::to_string(joinRule)},
                            {"news", ""},
                            {"description", ""}});
    return *_game.backend.row(id(), "users")["alliance"].toText();
  }

  void connect() {  // to the rooms that he belongs to now
    send("ChatKeyReset");
    _socket = std::make_unique<WebSocket>(_game.backend.world().keys.socket());
    tell({{"c", "auth"},
          {"userId", std::to_string(id())},
          {"key", _game.backend.row(id(), "personal")["chat_key"]}});
  }
  void say(const std::string& room, const std::string& body, const std::string& kind = "User") {
    tell({{"c", "speak"}, {"room", room}, {"body", body}, {"send_type", kind}});
  }
  void tell(const Map& message) {
    _socket->send(Json::Write(message), Frame::Text);
    _game.frame(3);
  }
  Value last(std::string_view kind) {  // the latest message with this "c", or none
    while (auto event = _socket->next()) {
      Value message = Json::ReadOrNone(event->bytes);
      _heard.set(message["c"].text(), message);
    }
    return _heard[kind];
  }

 private:
  RealGame& _game;
  Client _client;
  std::unique_ptr<WebSocket> _socket;
  Map _heard;
};
