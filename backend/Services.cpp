#include "backend/Services.h"

#include "backend/Presence.h"

namespace backend {
Services::Services(const std::string& address) : world(address) {
  sockets = {
      {"/socket", &channel},
  };
  regulars = {
      {60, [this] { Presence::MoveInhabitants(world); }},
      {1, [this] { channel.waveBack(); }},
  };
  world.keys.publish(address);
}
}  // namespace backend
