#include "backend/Services.h"

#include "backend/Presence.h"

namespace backend {
Services::Services(const std::string& address) : world(address) {
  sockets = {
      {"/socket", &channel},
      {"/rooms", &rooms},
  };
  regulars = {
      {60, [this] { Presence::MoveInhabitants(world); }},
      {1, [this] { channel.waveBack(); }},
      {60, [this] { rooms.dropExpiredRooms(); }},
  };
  world.keys.publish(address);
}
}  // namespace backend
