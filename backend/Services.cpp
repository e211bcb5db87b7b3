#include "backend/Services.h"

#include "backend/Presence.h"

namespace backend {
Services::Services(const std::string& address) : world(address) {
  channel.playsIn = [this](int64_t user, std::string_view match) { return rooms.seats(user, match); };
  sockets = {
      {"/socket", &channel},
      {"/rooms", &rooms},
  };
  regulars = {
      {60, [this] { Presence::MoveInhabitants(world); }},
      {1, [this] { channel.notePresence(); }},
      {1, [this] { channel.waveBack(); }},
      {60, [this] { rooms.dropExpiredRooms(); }},
      {60, [this] { Accounts(world).forgetReplies(); }},
      {1, [this] { copies.goOn(); }},
  };
  world.keys.publish(address);
}
}  // namespace backend
